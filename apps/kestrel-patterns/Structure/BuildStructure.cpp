/*
 * Trains the structural patterns of a recipe's sets and writes them out. The scripts are compiled
 * once; one builder for each code name then takes in the sets that share the code, in the recipe's
 * order. For a set with samples, contests between two graphemes are gathered, pairs with too few
 * mistakes are left out, and procedures are tried on the rest in parallel. The procedure chosen
 * for a pair binds the later sets, and saving waits until all sets have been added.
 */
#include "Structure/BuildStructure.h"

#include "Parallel.h"
#include "Patterns/Contour/ContourPatterns.h"
#include "Patterns/Omnifont/OmnifontPatterns.h"
#include "Patterns/Stores/PatternsManager.h"
#include "Patterns/Structural/StructPatternsSelection.h"
#include "Platform/Languages/NameList.h"
#include "Platform/Vsk/Files.h"
#include "Scripts/Compiler.h"
#include "Structure/ProcedureTrial.h"
#include <Kestrel/Utf8.h>

#include <cstdio>

namespace Kestrel {
namespace {

constexpr size_t MaxContests = 6000;
// A pair needs so many mistakes, and contests of either grapheme, to be tried.
constexpr int MinMistakes = 12;
constexpr int MinContestsOfEach = 40;
// It gets a pattern that leaves at most this share of the mistakes.
constexpr double MaxRemainingMistakes = 0.9;

using CWeightsByPair = std::map<CCompactPatIdPair, CStructDiffWeights>;

// The patterns point to modules of the assembly, which must outlive them. A row without exactly
// three cells, or whose module is missing or cannot run as such a pattern, ends the build with an
// exception.
std::vector<CStructPattern> ReadFirstLevelPatterns(const Qel::CAssembly& assembly)
{
    const Vsk::CMappedFile file(KESTREL_SCRIPTS "/first-level.txt");
    const std::string table(file.Bytes().begin(), file.Bytes().end());
    std::vector<CStructPattern> patterns;
    for (Languages::CTableReader reader(table); reader.NextRow();) {
        const std::vector<std::string_view>& row = reader.Cells();
        const Qel::CModule* const module = row.size() == 3 ? assembly.FindModule(Vsk::FromUtf8(row[1])) : nullptr;
        if (module == nullptr || !CStructPattern::CanRun(*module))
            throw std::runtime_error("first-level.txt: the row of \"" + std::string(row[0]) + "\" names no pattern");
        patterns.push_back({ { static_cast<int16_t>(GetGridByName(row[0])) }, row[2] == "rejects", module });
    }
    std::ranges::sort(patterns, {}, &CStructPattern::id);
    return patterns;
}

int CountMistakes(std::span<const CContest> contests)
{
    // A lead of exactly 0 counts as a mistake too.
    return std::ranges::count_if(
        contests, [](const CContest& contest) { return contest.GetLead() <= 0; });
}

bool IsWorthTrying(std::span<const CContest> contests)
{
    // If the first grapheme is right in 170 of 200 contests, the other has only 30, and the pair
    // is not tried however many mistakes it has.
    const auto ofFirst = std::ranges::count(contests, true, &CContest::isFirstRight);
    return CountMistakes(contests) >= MinMistakes
           && std::min(ofFirst, std::ssize(contests) - ofFirst) >= MinContestsOfEach;
}

// Makes one file of code, and the files of weights of all the pattern sets that share it. The first set that gets a
// pattern for a pair chooses its procedure.
class CCodeBuilder {
public:
    CCodeBuilder(std::string name, std::shared_ptr<Qel::CAssembly> assembly, const std::string& folder);

    void AddSet(const std::string& name, const CSampleSet* samples);
    void Save() const;

private:
    std::string name_;
    std::string folder_;
    CStructCodeData code_;
    std::vector<const Qel::CModule*> procedures_;
    std::map<CCompactPatIdPair, const Qel::CModule*> chosen_;
    std::map<std::string, CWeightsByPair> sets_;

    void Train(const std::string& name, const CSampleSource& source);
};

CCodeBuilder::CCodeBuilder(std::string name, std::shared_ptr<Qel::CAssembly> assembly, const std::string& folder)
    : name_(std::move(name)), folder_(folder), code_{ .assembly = std::move(assembly) }
{
    // Modules fall into three groups: candidates for difference patterns, which Save adds only for
    // a chosen pair; first-level patterns, which come in through their table; and the others,
    // which the code lists as they are.
    for (const Qel::CModule& module : code_.assembly->GetModules())
        if (CStructDiffPatternCode::CanRun(module))
            procedures_.push_back(&module);
        else if (!CStructPattern::CanRun(module))
            code_.modules.push_back(&module);
    // The first-level patterns describe the letters of ordinary type.
    if (name_ == "Normal")
        code_.patterns = ReadFirstLevelPatterns(*code_.assembly);
}

void CCodeBuilder::AddSet(const std::string& name, const CSampleSet* samples)
{
    // Makes the entry even without samples, so that Save writes a file without pairs for the set.
    sets_[name];
    if (samples != nullptr)
        Train(name, CSampleSource(*samples));
}

void CCodeBuilder::Train(const std::string& name, const CSampleSource& source)
{
    CPatternsManager files(folder_);
    const CPatList graphemes(source.ListGraphemes());
    CRecognizerStores stores = CRecognizerStores::FromOmnifont(*files.Share<COmnifontPatterns>(name, &graphemes));
    stores.contour = files.Share<CContourPatterns>(name, &graphemes).get();
    const TextTypes textType = TextTypes()
                                   .Set(TextType::Italic, name == "Italic")
                                   .Set(TextType::Underline, name == "Underline")
                                   .Set(TextType::Gothic, name == "Gothic");

    CContestsByPair byPair = FindContests(source, stores, textType);
    // This moves over only the pairs that byPair lacks; a pair found both ways keeps the contests
    // of FindContests.
    byPair.merge(MakeDivisionContests(source));
    std::vector<CContestsByPair::value_type*> pairs;
    CRandom random(source.Set().seed);
    for (auto& entry : byPair) {
        // Shuffled before the cut, so that the kept contests are a random choice from all cells
        // and not the first ones. The set's own seed makes the choice repeatable.
        random.Shuffle(entry.second);
        entry.second.resize(std::min(entry.second.size(), MaxContests));
        if (IsWorthTrying(entry.second))
            pairs.push_back(&entry);
    }

    std::vector<CProcedureTrial> trials(pairs.size());
    // Each task writes its own element of trials and only reads chosen_, which changes after the
    // loop. For a pair that an earlier set has settled, that procedure is the one candidate, since
    // the sets share the code and differ only in weights.
    ParallelFor(pairs.size(), 1, [&](size_t i) {
        const auto known = chosen_.find(pairs[i]->first);
        trials[i] = TryProcedures(known == chosen_.end() ? std::span(procedures_) : std::span(&known->second, 1),
                                  pairs[i]->second, stores, name);
    });
    for (size_t i = 0; i < pairs.size(); ++i) {
        const auto& [pair, contests] = *pairs[i];
        // With 50 mistakes the limit is 45, so a pattern with 44 errors is kept and one with 46 is
        // dropped.
        const bool isKept = trials[i].errors <= MaxRemainingMistakes * CountMistakes(contests);
        std::printf("%s: %s against %s: %d mistakes in %zu, %d with %s%s\n", name.c_str(),
                    GetGridNameUtf8(pair.first.grid).c_str(), GetGridNameUtf8(pair.second.grid).c_str(),
                    CountMistakes(contests), contests.size(), trials[i].errors,
                    Vsk::ToUtf8(trials[i].module->GetName()).c_str(), isKept ? "" : ", dropped");
        // A pair dropped here is not entered in chosen_, so unless an earlier set settled it, a
        // later one may still try every procedure.
        if (isKept) {
            chosen_[pair] = trials[i].module;
            sets_[name][pair] = std::move(trials[i].weights);
        }
    }
    std::fprintf(stderr, "%s: %zu structural difference patterns for %zu confused pairs\n", name.c_str(),
                 sets_[name].size(), pairs.size());
}

void CCodeBuilder::Save() const
{
    // Works on a copy, so that code_ itself does not gain the pairs. The code covers the pairs of
    // all sets, while each set gets weights only for its own.
    CStructCodeData data = code_;
    for (const auto& [pair, module] : chosen_)
        data.differenceCodes.push_back({ pair, module });
    const auto code = std::make_shared<CStructCode>(name_, std::move(data));
    const CPatternsManager files(folder_);
    files.Save(*code);
    for (const auto& [name, weightsByPair] : sets_) {
        CStructPatternSet patterns(code);
        for (const auto& [pair, weights] : weightsByPair)
            patterns.Add(pair, weights);
        files.Save(CStructPatternsSelection(name, std::move(patterns)));
    }
}

} // namespace

void BuildStructuralPatterns(const CRecipe& recipe, const std::string& folder)
{
    const std::shared_ptr<Qel::CAssembly> assembly = Qel::CompileScripts(Qel::ReadScripts(KESTREL_SCRIPTS));
    std::map<std::string, CCodeBuilder> builders;
    for (const CSampleSet& set : recipe.patternSets) {
        const std::optional<std::string_view> codeName = MapPatternsDataName(PatternsKind::StructCode, set.name);
        if (!codeName || !set.addition.empty())
            continue;
        const auto samples = std::ranges::find(recipe.sampleSets, "structure-" + set.name, &CSampleSet::name);
        const std::string name(*codeName);
        // The first set of a code name makes the builder; later ones join it and find its choices,
        // so the order of the recipe matters.
        builders.try_emplace(name, name, assembly, folder)
            .first->second.AddSet(set.name, samples == recipe.sampleSets.end() ? nullptr : &*samples);
    }
    for (const auto& [name, builder] : builders)
        builder.Save();
}

} // namespace Kestrel
