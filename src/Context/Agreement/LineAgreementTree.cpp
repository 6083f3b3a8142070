/*
 * Works through a line in two passes. Backwards, a word resolves its readings anew for one record
 * after another of the word that follows, which supplies the context and the starting score, and
 * ranks what comes out. Forwards, the best record of the first word is committed, and its link
 * names the record to commit in the next word. The links are plain pointers into the next word's
 * records, so those must keep their order and place once they are linked.
 */
#include "Context/Agreement/LineAgreementTree.h"

#include "Context/Agreement/VariantResolution.h"
#include "Context/Analyzer/BaseLanguage.h"
#include "Context/Comparison/RasterFragmentComparator.h"
#include "Context/Models/Model.h"

namespace Kestrel {

namespace {

// A word of which little can be read may be any of hundreds, and each is tried with every reading of the next word.
constexpr size_t MaxRecords = 2000;

// A word with its readings ranked together with the rest of the line.
class CLineAgreementWord {
public:
    explicit CLineAgreementWord(CContextFragment& fragment) : fragment_(fragment) {}

    void ReadBefore(const CLineAgreementWord& next)
    {
        // The limit is tested before a link and not within one, so 1999 records and a link with
        // five readings end as 2004.
        for (const CComparisonRecord& link : next.records_) {
            // The best links come first.
            if (records_.size() >= MaxRecords)
                break;
            CWordContext context = *link.context;
            // Without a single language the context carries 0.
            const CBaseLanguage* language = link.variant->model->SingleLanguage();
            context.language = language != nullptr ? language->id : 0;
            context.isNextItalic = next.fragment_.LineFlags().Has(TextType::Italic);
            AddReadings(context, &link);
        }
        // AddReadings has ranked the readings of each link among themselves; only several links
        // need a common ranking.
        if (next.records_.size() > 1)
            Compare(records_);
    }

    void ReadLast(std::span<const CWordContext> contexts)
    {
        for (const CWordContext& context : contexts)
            AddReadings(context, nullptr);
        if (contexts.size() > 1)
            Compare(records_);
    }

    const CComparisonRecord& Best() const { return records_.front(); }

    // Returns the record of the next word that the chosen one goes with.
    const CComparisonRecord* Commit(const CComparisonRecord& chosen, bool keepAlternatives)
    {
        // Variants are moved out of the records here, so a word can be committed only once.
        CVariantList rivals;
        for (const CComparisonRecord& record : records_)
            if (keepAlternatives && &record != &chosen)
                rivals.push_back(std::move(*record.variant));
        fragment_.TakeAnalysisResult(std::move(*chosen.variant), std::move(rivals), *chosen.context);
        return chosen.link;
    }

private:
    CContextFragment& fragment_;
    CVariantList readings_;
    std::vector<CComparisonRecord> records_;

    void AddReadings(const CWordContext& context, const CComparisonRecord* link)
    {
        CVariantList readings = ResolveFragmentVariants(fragment_, context.xHeight);
        std::vector<CComparisonRecord> table;
        for (CContextVariant& reading : readings)
            table.push_back({ &reading, context, link, link != nullptr ? link->score : 0 });
        Compare(table);
        // Splicing moves the list nodes without copying them, so the pointers in the table stay
        // good.
        readings_.splice(readings_.end(), readings);
        records_.insert(records_.end(), table.begin(), table.end());
    }

    void Compare(std::vector<CComparisonRecord>& table) const
    {
        CRasterFragmentComparator(fragment_).CompareLineVariants(table);
    }
};

} // namespace

void AgreeLine(std::span<CContextFragment* const> words, const std::optional<CWordContext>& lineContext,
               bool keepAlternatives)
{
    if (words.empty())
        return;
    std::vector<CLineAgreementWord> tree;
    tree.reserve(words.size());
    for (CContextFragment* word : words)
        tree.emplace_back(*word);

    tree.back().ReadLast(lineContext ? std::vector{ *lineContext } : GetHeightHints(*words.back()));
    // For a line of one word the index starts at -1 and the loop is skipped, which needs a signed
    // type.
    for (int i = std::ssize(tree) - 2; i >= 0; --i)
        tree[i].ReadBefore(tree[i + 1]);
    const CComparisonRecord* chosen = &tree.front().Best();
    for (CLineAgreementWord& word : tree)
        chosen = word.Commit(*chosen, keepAlternatives);
}

} // namespace Kestrel
