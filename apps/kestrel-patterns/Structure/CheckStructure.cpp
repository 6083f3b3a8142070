#include "Structure/CheckStructure.h"

#include "Patterns/Structural/StructPatternsSelection.h"
#include "Recognizers/SingleCharRecognizer.h"
#include "Samples/SampleSource.h"

#include <cstdio>

namespace Kestrel {
namespace {

// Zero and the letter O are one grapheme, which only the context tells apart.
constexpr const char* LookAlikes[] = { "1 l l1 I |", "$ S", "G C", "C e", "h b", "n u1", "t l l1 |", ". ," };

struct CErrors {
    int without = 0;
    int with = 0;

    void Print(const char* title) const { std::printf("%s: %d errors without, %d with\n", title, without, with); }
};

// Indexed by StructuralVerdict.
using CVerdicts = std::array<int, 3>;

struct CFirstLevelScore {
    CVerdicts ofOwn{};
    // Of the cells that were wrongly read as its grapheme.
    CVerdicts ofOthers{};
};

GridId Read(const CMetricImage& cell, const CRecognizerStores& stores, const CGridSet& alphabet)
{
    const CGridSet none;
    const std::vector<CCharacterAnswer> answers = RecognizeCharacterTask(
        PrepareCharacterTask(cell.image, cell.baseLineOffset, cell.lineHeight, CharacterRequestFlag::Thorough), stores,
        alphabet, { none, none, none, none, alphabet });
    return answers.empty() ? UnknownGrid : answers.front().grid;
}

void PrintFirstLevel(const std::map<GridId, CFirstLevelScore>& scores)
{
    for (const auto& [grid, score] : scores) {
        const auto& [own, others] = score;
        std::printf("first level %-2s: of %d right readings %d approved, %d rejected; of %d wrong ones %d and %d\n",
                    GetGridNameUtf8(grid).c_str(), own[0] + own[1] + own[2], own[2], own[0],
                    others[0] + others[1] + others[2], others[2], others[0]);
    }
}

} // namespace

void CheckStructuralPatterns(const CSampleSet& set)
{
    const CSampleSource source(set);
    const CGridSet alphabet = source.ListGraphemes();
    const CRecognizerStores stores = CRecognizerStores::ForTextType({});
    const CStructPatternsSelection noPatterns(set.name);
    CRecognizerStores plainStores = stores;
    plainStores.structural = &noPatterns;

    const std::vector<CGridSet> groups(std::begin(LookAlikes), std::end(LookAlikes));
    std::vector<CErrors> errors(groups.size());
    CErrors allLetters;
    std::map<GridId, CFirstLevelScore> firstLevel;
    for (size_t number = 0; number < source.GetLetterCount(); ++number) {
        const CLabelledCell cell = source.MakeCell(number);
        const GridId without = Read(cell.image, plainStores, alphabet);
        const GridId with = Read(cell.image, stores, alphabet);
        allLetters.without += without != cell.grid;
        allLetters.with += with != cell.grid;
        for (size_t i = 0; i < groups.size(); ++i) {
            errors[i].without += groups[i].Has(cell.grid) && groups[i].Has(without) && without != cell.grid;
            errors[i].with += groups[i].Has(cell.grid) && groups[i].Has(with) && with != cell.grid;
        }
        if (stores.structural->FindPattern(with) != StructuralPatternKind::None) {
            CRecVariant variant(with);
            stores.structural->ApplyPattern(variant, stores.Subject(CRecognizerImage(cell.image)));
            ++(with == cell.grid ? firstLevel[with].ofOwn
                                 : firstLevel[with].ofOthers)[static_cast<int>(variant.verdict)];
        }
    }

    PrintFirstLevel(firstLevel);
    CErrors total;
    for (size_t i = 0; i < groups.size(); ++i) {
        errors[i].Print(LookAlikes[i]);
        total = { total.without + errors[i].without, total.with + errors[i].with };
    }
    total.Print("these look-alikes");
    allLetters.Print("all letters");
}

} // namespace Kestrel
