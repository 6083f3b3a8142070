/*
 * Gathers the dictionaries that suit one kind of word and puts requests to them. The factories
 * fill a processor with runs, a run being the word lists asked in one lookup, and give null if
 * nothing was gathered. A request then puts each of its words to the runs and to the dictionaries
 * of the host, and the request itself decides which answers become results. Prefix lookup and the
 * letter-by-letter machine work only on a processor built for a single language. The cache is held
 * by a bare pointer, so it must outlive the processor.
 */
#include "Context/Dictionaries/DictionaryRequestProcessor.h"

#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Dictionaries/ExternalDictionaryMachine.h"
#include "Platform/Morphology/DictionaryMachine.h"

#include <Kestrel/ExternalDictionary.h>

namespace Kestrel {

using Owner = CDictionaryRequestProcessor::Owner;

// The cache does not count as a dictionary here: with both run lists empty the processor is
// dropped even if a cache was set.
Owner CDictionaryRequestProcessor::KeepIfUseful(CDictionaryRequestProcessor processor)
{
    if (processor.runs_.empty() && processor.externalRuns_.empty())
        return nullptr;
    return std::make_unique<CDictionaryRequestProcessor>(std::move(processor));
}

// Each list gets a run of its own, so that it keeps its own weight and its answers can be traced
// to one language.
void CDictionaryRequestProcessor::AddWordLists(const CBaseLanguage& language)
{
    for (const CDictionaryDescription& description : language.dictionaries)
        if (description.type == DictionaryType::Standard || description.type == DictionaryType::User)
            runs_.push_back({ { { description, language.name } }, language.ignorableLetters, description.weight });
}

Owner CDictionaryRequestProcessor::ForLanguage(const CBaseLanguage& language, const Cache& cache,
                                               bool allowsNumbersInCompounds)
{
    CDictionaryRequestProcessor processor;
    processor.cache_ = &cache;
    // Without this flag FindPrefixLengths and CreateMachine give nothing.
    processor.servesOneLanguage_ = true;
    processor.isRightToLeft_ = language.isRightToLeft;
    processor.allowsNumbersInCompounds_ = allowsNumbersInCompounds;
    processor.AddWordLists(language);
    for (const CDictionaryDescription& description : language.dictionaries) {
        if (description.type == DictionaryType::External) {
            VSK_ASSERT(description.external && description.weight >= 0);
            processor.externalRuns_.push_back({ description.external, description.weight });
        }
    }
    return KeepIfUseful(std::move(processor));
}

Owner CDictionaryRequestProcessor::ForLanguagePair(const CBaseLanguage& first, const CBaseLanguage& second,
                                                   const Cache& cache, bool allowsNumbersInCompounds)
{
    CDictionaryRequestProcessor processor;
    processor.cache_ = &cache;
    processor.allowsNumbersInCompounds_ = allowsNumbersInCompounds;
    // Each standard list of the first language is paired with each of the second, so 2 lists and 3
    // lists make 6 runs. The lower weight counts: 100 with 60 gives 60. User lists and
    // dictionaries of the host take no part in such compounds.
    for (const CDictionaryDescription& a : first.dictionaries) {
        for (const CDictionaryDescription& b : second.dictionaries) {
            if (a.type == DictionaryType::Standard && b.type == DictionaryType::Standard) {
                processor.runs_.push_back({ { { a, first.name }, { b, second.name } },
                                            first.ignorableLetters | second.ignorableLetters,
                                            std::min(a.weight, b.weight) });
            }
        }
    }
    return KeepIfUseful(std::move(processor));
}

Owner CDictionaryRequestProcessor::ForMixedWords(const CTextLanguages& text, const Cache& cache)
{
    CDictionaryRequestProcessor processor;
    processor.cache_ = &cache;
    // ProcessRequest does not test this flag; it is for callers to ask AllowsExactCheck before
    // they request a check.
    processor.allowsExactCheck_ = false;
    for (const CBaseLanguage& language : text.languages)
        processor.AddWordLists(language);
    return KeepIfUseful(std::move(processor));
}

// Leaves cache_ null, so no cache takes part in the lookup. Regular expressions among the
// prohibited dictionaries are passed over here, because CProhibitedWords compiles and matches
// those itself.
Owner CDictionaryRequestProcessor::ForProhibitedWords(const CTextLanguages& text)
{
    Vsk::CUnicodeSet ignorable;
    for (const CBaseLanguage& language : text.languages)
        ignorable |= language.ignorableLetters;
    CDictionaryRequestProcessor processor;
    for (const CDictionaryDescription& description : text.prohibitedDictionaries)
        if (description.type == DictionaryType::User)
            processor.runs_.push_back({ { { description, u"Prohibiting" } }, ignorable, Morphology::FullWeight });
    return KeepIfUseful(std::move(processor));
}

// One dictionary of the host that cannot search is enough for a no. With none at all the answer is
// yes.
bool CDictionaryRequestProcessor::AllowsSearch() const
{
    return std::ranges::all_of(
        externalRuns_, [](const CExternalRun& run) { return run.dictionary->AllowsSearch(); });
}

std::vector<Morphology::CAnswer> CDictionaryRequestProcessor::Ask(const CRun& run, Morphology::CFuzzyWord word,
                                                                  bool search) const
{
    // A run holds one or two dictionaries. With one, front and back are the same entry and the
    // length passed on is 1, so the second pointer stays out of the lookup. An empty run would
    // break this, and a third entry would need a longer array.
    const Morphology::CDictionary* const dictionaries[] = { run.dictionaries.front().dictionary.get(),
                                                            run.dictionaries.back().dictionary.get() };
    return Morphology::FindWords({ .dictionaries = { dictionaries, run.dictionaries.size() },
                                   .cache = cache_,
                                   .ignorable = &run.ignorable,
                                   .isSearch = search,
                                   .allowsNumbersInCompounds = allowsNumbersInCompounds_ },
                                 word);
}

// The search flag reaches only the word lists; a dictionary of the host gets the same Check call
// either way. Results follow the order of the words, then of the runs, and are not merged, so a
// word known to two runs can appear twice.
std::vector<CDictionaryResult> CDictionaryRequestProcessor::ProcessRequest(const CDictionaryRequest& request,
                                                                           bool search) const
{
    std::vector<CDictionaryResult> results;
    const auto add = [&](Morphology::CAnswer answer, int weight, LanguageId language) {
        if (std::optional<CDictionaryResult> result = request.MakeResult(std::move(answer), weight, language))
            results.push_back(std::move(*result));
    };
    for (const Morphology::CFuzzyWord word : request.Words()) {
        for (const CRun& run : runs_) {
            // A compound of two languages belongs to neither, so its answers carry 0, as do those
            // of the host's dictionaries below.
            const LanguageId language =
                run.dictionaries.size() == 1 ? run.dictionaries.front().dictionary->GetLanguage() : 0;
            for (Morphology::CAnswer& answer : Ask(run, word, search))
                add(std::move(answer), run.weight, language);
        }
        for (const CExternalRun& run : externalRuns_)
            for (IExternalDictionary::CWord& answer : run.dictionary->Check(word))
                add({ .text = std::move(answer.text), .weight = answer.weight }, run.weight, 0);
    }
    return results;
}

std::vector<int> CDictionaryRequestProcessor::FindPrefixLengths(Morphology::CFuzzyWord text) const
{
    // An entry that needs a hyphen or a full stop beside it does not make a word of the bare
    // prefix.
    const auto standsAlone = [](const Morphology::CAnswer& word) { return word.kind == Morphology::MatchKind::Plain; };
    std::vector<int> lengths;
    // A text of 5 letters is tried at lengths 1 to 5, which keeps the result ascending. The flag
    // in the condition ends the loop at once for a processor of several languages. Dictionaries of
    // the host are not asked.
    for (int length = 1; servesOneLanguage_ && length <= std::ssize(text); ++length) {
        const auto knowsPrefix = [&](const CRun& run) {
            return std::ranges::any_of(Ask(run, text.first(length), true), standsAlone);
        };
        if (std::ranges::any_of(runs_, knowsPrefix))
            lengths.push_back(length);
    }
    return lengths;
}

// All or nothing: if one dictionary cannot be read letter by letter the result is null, since a
// machine without it would reject its words.
Machines::MachinePtr CDictionaryRequestProcessor::CreateMachine() const
{
    if (!servesOneLanguage_)
        return nullptr;
    std::vector<Machines::MachinePtr> machines;
    for (const CRun& run : runs_) {
        std::shared_ptr<const Morphology::CDictionary> dictionary = run.dictionaries.front().dictionary;
        // A right-to-left list has to be opened in the order of print before a machine can be made
        // of it. If that fails, the null check below gives up the whole machine.
        if (isRightToLeft_)
            dictionary = Morphology::OpenInPrintOrder(*dictionary);
        if (!dictionary)
            return nullptr;
        machines.push_back(Morphology::CreateMachine(std::move(dictionary)));
    }
    for (const CExternalRun& run : externalRuns_) {
        if (isRightToLeft_ || !run.dictionary->KnowsPrefixes())
            return nullptr;
        machines.push_back(CreateExternalDictionaryMachine(run.dictionary));
    }
    // KeepIfUseful lets no processor through without a run, so there is at least one machine here,
    // and a single one needs no alternation around it.
    return machines.size() == 1 ? machines.front() : Machines::CreateAlternationMachine(std::move(machines));
}

} // namespace Kestrel
