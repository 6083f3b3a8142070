/*
 * Reads every letter of a sample set twice, without the structural patterns and with them, and
 * prints what they change. Both readings see the same cell, and their stores differ only in the
 * structural selection, so a difference in errors comes from the patterns. Errors are counted over
 * all letters and also for listed pairs of look-alikes. If the grapheme read has a first-level
 * pattern, that pattern is run once more by itself, and its verdicts are counted apart for right
 * and wrong readings.
 */
#include "Structure/CheckStructure.h"

#include "Patterns/Structural/StructPatternsSelection.h"
#include "Recognizers/SingleCharRecognizer.h"
#include "Samples/SampleSource.h"

#include <cstdio>

namespace Kestrel {
namespace {

// The graphemes of one side all read as the same character, or may.
struct CLookAlikes {
    const char* title;
    CGridSet one;
    CGridSet other;

    bool IsMistake(GridId shown, GridId read) const
    {
        // Counts both directions, but a misreading that stays on one side of the pair is no
        // mistake here.
        return (one.Has(shown) && other.Has(read)) || (other.Has(shown) && one.Has(read));
    }
};

// A zero has a grapheme of its own only when it is slashed or dotted.
std::vector<CLookAlikes> ListLookAlikes()
{
    return { { "1 and l", "1"_grids, "l l1 |"_grids }, { "1 and I", "1"_grids, "I"_grids },
             { "l and I", "l l1"_grids, "I"_grids },   { "t and l", "t"_grids, "l l1 |"_grids },
             { "$ and S", "$"_grids, "S"_grids },      { "G and C", "G"_grids, "C"_grids },
             { "0 and O", "01"_grids, "O"_grids },     { "c and e", "C"_grids, "e"_grids },
             { "h and b", "h"_grids, "b"_grids },      { "n and u", "n"_grids, "u1"_grids },
             { ". and ,", "."_grids, ","_grids } };
}

struct CErrors {
    int without = 0;
    int with = 0;

    void Print(const char* title) const { std::printf("%s: %d errors without, %d with\n", title, without, with); }
};

// Indexed by StructuralVerdict.
using CVerdicts = std::array<int, 3>;

struct CFirstLevelScore {
    // Element 0 counts rejections and element 2 approvals; element 1, neither of them, is printed
    // only as part of the sum.
    CVerdicts ofOwn{};
    // Of the cells that were wrongly read as its grapheme.
    CVerdicts ofOthers{};
};

GridId Read(const CMetricImage& cell, const CRecognizerStores& stores, const CGridSet& alphabet)
{
    const CGridSet none;
    const std::vector<CCharacterAnswer> answers = RecognizeCharacterTask(
        PrepareCharacterTask(cell.image, cell.baseLineOffset, cell.xHeight, CharacterRequestFlag::Thorough), stores,
        alphabet, { none, none, none, none, alphabet });
    // A cell without any answer reads as UnknownGrid and so counts as an error among all letters.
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
    // Only the copy is changed. It points to the local selection, which must live as long as
    // plainStores is used.
    plainStores.structural = &noPatterns;

    const std::vector<CLookAlikes> pairs = ListLookAlikes();
    std::vector<CErrors> errors(pairs.size());
    CErrors allLetters;
    std::map<GridId, CFirstLevelScore> firstLevel;
    for (size_t number = 0; number < source.GetLetterCount(); ++number) {
        const CLabelledCell cell = source.MakeCell(number);
        const GridId without = Read(cell.image, plainStores, alphabet);
        const GridId with = Read(cell.image, stores, alphabet);
        allLetters.without += without != cell.grid;
        allLetters.with += with != cell.grid;
        for (size_t i = 0; i < pairs.size(); ++i) {
            errors[i].without += pairs[i].IsMistake(cell.grid, without);
            errors[i].with += pairs[i].IsMistake(cell.grid, with);
        }
        if (stores.structural->FindPattern(with) != StructuralPatternKind::None) {
            // A new variant that is given just the grapheme, so that the verdict counted is the
            // one this pattern gives.
            CRecVariant variant(with);
            stores.structural->ApplyPattern(variant, stores.Subject(CRecognizerImage(cell.image)));
            // Raises a single count: a right reading that the pattern rejects adds one to
            // ofOwn[0].
            ++(with == cell.grid ? firstLevel[with].ofOwn
                                 : firstLevel[with].ofOthers)[static_cast<int>(variant.verdict)];
        }
    }

    PrintFirstLevel(firstLevel);
    CErrors total;
    for (size_t i = 0; i < pairs.size(); ++i) {
        errors[i].Print(pairs[i].title);
        // Sums the listed pairs only; a confusion that belongs to no pair shows up in allLetters
        // alone.
        total = { total.without + errors[i].without, total.with + errors[i].with };
    }
    total.Print("these look-alikes");
    allLetters.Print("all letters");
}

} // namespace Kestrel
