// kestrel-patterns: makes the pattern files from fonts, and checks them.

#include "Build.h"
#include "Check.h"
#include "Cjk/CjkBuild.h"
#include "Cjk/CjkCheck.h"
#include "Confusions.h"
#include "General/SimpleStore.h"
#include "Platform/Vsk/DataFolder.h"
#include "Script/Runtime/InterpreterError.h"
#include "Structure/BuildStructure.h"

#include <CLI/CLI.hpp>

#include <algorithm>
#include <iostream>

namespace {

// Both handlers below main return this, so a script can tell a run that broke off from a command
// line that was wrong.
constexpr int Failure = 1;
constexpr int WrongUsage = 2;
constexpr std::string_view ArabicStore = "ArabicStore";

// The name can be a set's title or an addition alone. An addition such as Greek stands in the
// recipe once for each set it is made to, under titles like Italic+Greek, so its bare name matches
// no title and selects all of those sets. If no set has such an addition, GetSet looks for the
// title and throws when there is none.
void Build(const Kestrel::CRecipe& recipe, const std::string& name, const std::string& folder)
{
    const auto isOfAddition = [&](const Kestrel::CSampleSet& set) { return set.addition == name; };
    if (std::ranges::none_of(recipe.patternSets, isOfAddition))
        Kestrel::BuildPatterns(recipe, recipe.GetSet(name), folder);
    for (const Kestrel::CSampleSet& set : recipe.patternSets)
        if (isOfAddition(set))
            Kestrel::BuildPatterns(recipe, set, folder);
}

// The CJK recipe is asked first, so a name that both recipes have is taken from there.
void Build(const Kestrel::CRecipe& recipe, const Kestrel::CRecipe& cjkRecipe, const std::vector<std::string>& names,
           const std::string& folder)
{
    for (const std::string& name : names)
        if (std::ranges::count(cjkRecipe.patternSets, name, &Kestrel::CSampleSet::name) > 0)
            Kestrel::BuildCjkPatterns(cjkRecipe.GetSet(name), folder);
        else if (name == ArabicStore)
            Kestrel::BuildArabicPatterns(Kestrel::CSampleSource(recipe.GetSet(ArabicStore)), folder);
        else
            Build(recipe, name, folder);
    // Without names, all pattern sets of the main recipe are made, additions included. The sets of
    // the CJK recipe are made only when they are named.
    if (names.empty())
        for (const Kestrel::CSampleSet& set : recipe.patternSets)
            Kestrel::BuildPatterns(recipe, set, folder);
}

} // namespace

int main(int argc, char** argv)
try {
    std::string folder = Vsk::GetSharedFilesFolder("StandardPatterns", "patterns");
    // Both recipe paths are fixed before the options are parsed, so --folder alone does not move
    // them.
    std::string recipePath = folder + "/recipe.txt";
    std::string cjkRecipePath = folder + "/cjk-recipe.txt";
    std::vector<std::string> names;
    std::string language;

    CLI::App app("Makes Kestrel's pattern files from fonts, and checks them.");
    app.add_option("--recipe", recipePath, "The recipe")->capture_default_str();
    app.add_option("--cjk-recipe", cjkRecipePath, "That of Chinese, Japanese and Korean")->capture_default_str();
    app.add_option("--folder", folder, "Where the pattern files are")->capture_default_str();
    // Falling through lets --folder and the recipe options stand after the subcommand as well.
    // Subcommands inherit this when they are added, so it has to come before them.
    app.require_subcommand(1)->fallthrough();
    CLI::App* build = app.add_subcommand("build", "Make the pattern files of the recipe");
    build->add_option("sets", names, "Only these sets or additions, such as Italic, Greek, Italic+Greek or Korean");
    CLI::App* structure = app.add_subcommand("structure", "Make only the structural files, from the scripts");
    app.add_subcommand("check", "Read cells from faces that the patterns were not made from")
        ->add_option("language", language, "A CJK language in place of the European ones")
        ->check(CLI::IsMember({ "zh", "zh_Hant", "ja", "ko" }));
    CLI::App* confusions = app.add_subcommand("confusions", "Print the table of what the raster patterns confuse");
    try {
        app.parse(argc, argv);
    } catch (const CLI::ParseError& error) {
        // A request for help also arrives as a ParseError; exit prints its text and returns 0 for
        // it. The library's other codes are folded into one.
        return app.exit(error) == 0 ? 0 : WrongUsage;
    }

    // Read for each subcommand, so a mistake in this recipe also stops a CJK check.
    const Kestrel::CRecipe recipe = Kestrel::ReadRecipe(recipePath);
    if (build->parsed())
        Build(recipe, Kestrel::ReadRecipe(cjkRecipePath), names, folder);
    else if (structure->parsed())
        Kestrel::BuildStructuralPatterns(recipe, folder);
    else if (confusions->parsed())
        Kestrel::PrintConfusionTable(recipe, folder);
    else if (!language.empty())
        Kestrel::CheckCjkPatterns(Kestrel::ReadRecipe(cjkRecipePath), language, folder);
    else
        Kestrel::CheckPatterns(recipe, folder);
    return 0;
} catch (const Kestrel::CInterpreterError& error) {
    // Has its own handler because this error also knows its place, which goes before the message.
    std::cerr << "kestrel-patterns: " << error.GetLocationText() << ": " << error.what() << '\n';
    return Failure;
} catch (const std::exception& error) {
    std::cerr << "kestrel-patterns: " << error.what() << '\n';
    return Failure;
}
