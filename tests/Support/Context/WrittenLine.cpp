/*
 * Turns a short notation of what a recognizer might have answered into a line that the context
 * stage can read, with no recognition of images. CWrittenLine makes a bare line, has
 * CWrittenFragment turn the notation into cuts and cells, and lays a word graph over the cuts.
 * Read then builds the words from left to right, agrees and corrects them as a line and joins
 * their letters. Words and cuts are passed about as plain pointers into the graph, which therefore
 * has to live as long as they are used.
 */
#include "Support/Context/WrittenLine.h"

#include "Context/Agreement/LineAgreementTree.h"
#include "Context/Corrections/LinePostCorrections.h"
#include "Graphemes/Accents/LetterAccentTable.h"
#include "Graphemes/Languages/CharacterTools.h"
#include "Lines/Graph/LineFragment.h"
#include "Support/Images/Picture.h"

#include <Kestrel/Utf8.h>

namespace Kestrel {

namespace {

constexpr int SmallHeight = CWrittenLine::XHeight;
constexpr int BaseRow = 40;
constexpr int LetterGap = 2;
constexpr int NarrowGap = 6;
constexpr int WordGap = 17;
// Of the line's image, which is only there to be measured and cut.
constexpr int InkColumn = 3;

// Where a character is printed, counted from its left edge on the base line.
CRect ShapeOf(char16_t c)
{
    constexpr int Tall = 29;
    constexpr int Deep = 8;
    const std::pair<std::u16string_view, CRect> shapes[] = {
        { u".", { 0, -4, 4, 0 } },
        { u",", { 0, -4, 4, 5 } },
        { u":", { 0, -SmallHeight, 4, 0 } },
        { u";", { 0, -SmallHeight, 4, 5 } },
        { u"'\"*", { 0, -Tall, 5, -SmallHeight } },
        { u"-—=<>", { 0, -12, 10, -9 } },
        { u"()[]{}/\\$j", { 0, -Tall, 8, 5 } },
        { u"|lI1i!", { 0, -Tall, 7, 0 } },
        { u"t", { 0, -25, 10, 0 } },
        { u"gpqyру", { 0, -SmallHeight, 18, Deep } },
        { u"mwшщ", { 0, -SmallHeight, 30, 0 } },
        { u"0123456789bdfhkßб", { 0, -Tall, 17, 0 } },
    };
    // The first list that has the character wins. One that is in none is sized by case: a plain
    // small letter gets 18 columns at small height, while capitals and accented small letters get
    // 26 at full height.
    for (const auto& [characters, shape] : shapes) {
        if (characters.find(c) != characters.npos)
            return shape;
    }
    const bool isSmall = LettersSets::LowercaseLetters().Has(c) && !GetLetterAccentTable().IsAccented(c);
    return isSmall ? CRect(0, -SmallHeight, 18, 0) : CRect(0, -Tall, 26, 0);
}

// Just enough of a line for cuts to lie on: 8 columns by 80 rows, with one black bar from column 2
// to 4 that stands on the base row.
class CBareLine : public CLine {
public:
    explicit CBareLine(TextTypes textType)
        : CLine(PictureOfRects(8, 2 * BaseRow, { CRect(2, BaseRow - SmallHeight, 4, BaseRow) }),
                { .baseLine = BaseRow, .xHeight = SmallHeight, .textType = textType }, nullptr)
    {
    }

    bool Initialize() override
    {
        gapFinder_.FindGaps();
        // The limits are 13 and 5, so a narrow gap of 6 lies between them, a letter gap of 2 below
        // both and a word gap of 17 above both.
        SetSpaceThresholds({ WordGap - 4, NarrowGap - 1 }, WordGap);
        CLinePiece& piece = pieces_.emplace_back(CLinePiece{ .left = 2, .right = 4, .lastGap = LastGap() });
        piece.startBound = piece.endBound = GetEdgeBound();
        piece.endBound.SetRange(Gaps().back().start, Gaps().back().end);
        return true;
    }
};

// A cell whose answers are given from outside. Recognize and CompleteResult do nothing, so what
// MakeCell assigned to its result stands.
class CWrittenCell : public CImageRecognizer {
public:
    CWrittenCell(CMetricImage image, int gapCount, CLineFragment& fragment)
        : CImageRecognizer(std::move(image), fragment), gapCount_(gapCount)
    {
    }

    StructuralVerdict GetStructuralVerdict(CRecVariant& variant) override
    {
        return variant.Has(VariantFlag::Structural) ? variant.verdict : StructuralVerdict::Undecided;
    }
    BoundOrder CompareWithCut(const CImageSplitter&) const override { return BoundOrder::Same; }
    int GetInnerGapCount() const override { return gapCount_; }
    CutLocation GetStartCutClass() const override { return GetLocation(StartCut()); }
    CutLocation GetEndCutClass() const override { return GetLocation(EndCut()); }
    CVerticalMismatch CompareVerticalExtent(const CImageRecognizer&) const override { return {}; }
    bool IsReliableLetter() const override { return false; }
    void CompleteResult() override {}
    void Recognize() override {}
    void TrainUserPattern(GridId, int, ScriptPosition, std::optional<int>, std::u16string_view) override {}
    std::unique_ptr<CImageRecognizer> CloneFor(CLineFragment&) const override { return nullptr; }
    bool IsTopVariantTypical() const override { return false; }

private:
    static CutLocation GetLocation(const CImageSplitter& cut)
    {
        return cut.CrossesInk() ? CutLocation::Middle : CutLocation::Clean;
    }

    int gapCount_;
};

CLineBoundsIterator MakeCut(const CLineFragment& fragment, bool isThroughInk)
{
    CLineBoundsIterator cut(fragment.Line(), fragment.Piece());
    // Column 3 lies within the bar from 2 to 4, so this cut crosses ink and its cells report
    // CutLocation::Middle. Without the step it stays where the piece begins.
    if (isThroughInk)
        cut.SeekNext(InkColumn);
    return cut;
}

class CWrittenCut : public CImageSplitter {
public:
    CWrittenCut(CLineFragment& fragment, bool isThroughInk)
        : CImageSplitter(MakeCut(fragment, isThroughInk), BaseRow, fragment)
    {
    }

    std::unique_ptr<CImageRecognizer> CreateArc(const CImageSplitter&, CellCheck) override { return nullptr; }
    std::unique_ptr<CImageRecognizer> CreateArcWithImage(CMetricImage) override { return nullptr; }
    std::unique_ptr<CImageRecognizer> CreateSpanningArc(const CImageRecognizer&, const CImageRecognizer&) override
    {
        return nullptr;
    }
};

struct CCellText {
    char16_t printed = 0;
    bool isRaised = false;
    std::vector<CRecVariant> variants;
    bool isTrimmed = false;
    bool endsInInk = false;
};

// Takes "a" or "[a:50 o:45s]" from the front of the notation.
CCellText ParseCell(std::u16string_view& notation)
{
    const bool isList = notation.front() == u'[';
    // The search starts at 2, so a bracket right after the opening one is an answer and not the
    // end. For [a:50 o:45s] the length is 12 and the answers are a:50 o:45s.
    const size_t length = isList ? notation.find(u']', 2) + 1 : 1;
    std::u16string_view answers = isList ? notation.substr(1, length - 2) : notation.substr(0, 1);
    notation.remove_prefix(length);

    // A caret raises the sign that follows it, as in ^a; alone or before a colon, as in ^:50, it
    // is the answer itself.
    const auto isRaised = [](std::u16string_view answer) {
        return answer.size() > 1 && answer[0] == u'^' && answer[1] != u':';
    };
    CCellText cell{ .isRaised = isRaised(answers) };
    cell.printed = answers[cell.isRaised];
    while (!answers.empty()) {
        std::u16string_view answer = answers.substr(0, answers.find(u' '));
        const VariantFlags position = isRaised(answer) ? VariantFlag::Superscript : VariantFlags();
        answers.remove_prefix(std::min(answer.size() + 1, answers.size()));
        answer.remove_prefix(isRaised(answer));
        // Searched from 1, so that a colon can be an answer itself, as in ::50.
        const size_t colon = answer.find(u':', 1);
        // Without a colon the quality is 55. Otherwise stoi stops at the first sign that is no
        // digit, so o:45s gives 45 and the s remains to mark the variant as Substituted.
        const int quality = colon == answer.npos ? 55 : std::stoi(Vsk::ToUtf8(answer.substr(colon + 1)));
        const bool isMarked = colon != answer.npos;
        cell.isTrimmed |= isMarked && answer.ends_with(u't');
        // A quality of 0 adds no variant, so in [m:0 r:40] an m is printed and r is the single
        // answer.
        if (quality > 0) {
            const GridId grapheme = answer == u"\n" ? "NewLine"_grid : GetGridByUnicodeName(answer.substr(0, colon));
            cell.variants.emplace_back(grapheme, quality, position)
                .flags.Set(VariantFlag::Substituted, isMarked && answer.ends_with(u's'));
        }
    }
    return cell;
}

// Takes one cell, or "{m|rn}", from the front of the notation.
std::vector<std::vector<CCellText>> ParseRivals(std::u16string_view& notation)
{
    if (notation.front() != u'{')
        return { { ParseCell(notation) } };
    std::vector<std::vector<CCellText>> rivals;
    while (notation.front() != u'}') {
        // The opening brace and each bar start a new reading and are taken off alike: {m|rn} gives
        // one with m and one with r and n. A ~ after a cell, as in {m|r~n}, puts the cut behind it
        // in ink.
        if (rivals.empty() || notation.front() == u'|') {
            rivals.emplace_back();
            notation.remove_prefix(1);
        }
        rivals.back().push_back(ParseCell(notation));
        if (notation.front() == u'~') {
            rivals.back().back().endsInInk = true;
            notation.remove_prefix(1);
        }
    }
    notation.remove_prefix(1);
    return rivals;
}

class CWrittenFragment : public CLineFragment {
public:
    CWrittenFragment(const CLeftContext& context, Vsk::CPtr<CLine> line, std::u16string_view notation)
        : CLineFragment(context, { std::move(line), 0 }, {}, nullptr)
    {
        AddCut();
        while (!notation.empty()) {
            if (notation.front() == u' ' || notation.front() == u'_') {
                const bool isSure = notation.front() == u' ';
                cuts.back()->space = { .isPossible = true, .isSure = isSure };
                // x_ already stands one LetterGap past the last letter, so that much is taken off:
                // a sure space adds 15 for a gap of 17.
                x_ += (isSure ? WordGap : NarrowGap) - LetterGap;
                notation.remove_prefix(1);
            } else {
                AddStretch(ParseRivals(notation));
            }
        }
        cuts.back()->SetFinal();
        for (CImageSplitter* cut : cuts) {
            for (CImageRecognizer& cell : cut->Cells())
                cell.FinishRecognition();
        }
    }

    // Not owned: Insert takes the cuts over, and a cut's number is its index here.
    std::vector<CImageSplitter*> cuts;

private:
    int x_ = 0;

    std::unique_ptr<CImageSplitter> CreateFirstSplitter() override { return nullptr; }

    CImageSplitter& AddCut(bool isThroughInk = false)
    {
        CImageSplitter& cut = Insert(std::make_unique<CWrittenCut>(*this, isThroughInk), nullptr);
        cut.number = std::ssize(cuts);
        return *cuts.emplace_back(&cut);
    }

    std::unique_ptr<CImageRecognizer> MakeCell(const CCellText& text, int gapCount, int& x)
    {
        CRect box = ShapeOf(text.printed).Shifted(x, BaseRow);
        // Half the width and half the height are cut off, from the right and from below: a 17 by
        // 29 digit becomes 9 by 15 with its top where it was.
        if (text.isRaised) {
            box.right -= box.Width() / 2;
            box.bottom -= box.Height() / 2;
        }
        CMetricImage image;
        if (text.printed != u'\n') {
            const CRect ink(0, 0, box.Width(), box.Height());
            image = CMetricImage(PictureOfRects(ink.right, ink.bottom, { ink }), box, BaseRow - box.top, SmallHeight);
            x = box.right + LetterGap;
        }
        auto cell = std::make_unique<CWrittenCell>(std::move(image), gapCount, *this);
        cell->result.Assign(text.variants);
        cell->state.isReshaped = text.isTrimmed;
        return cell;
    }

    // Puts rival readings between the same two cuts, each with inner cuts of its own. With {m|rn}
    // at cut 0, m runs from 0 to 2, r from 0 to 1 and n from 1 to 2.
    void AddStretch(const std::vector<std::vector<CCellText>>& rivals)
    {
        CImageSplitter& start = *cuts.back();
        const int left = x_;
        // The number of inner cuts that miss the ink, from the reading with the most: 1 for
        // {m|rn}, 0 for {m|r~n}. A reading of a single cell reports it as its inner gaps.
        int cleanCuts = 0;
        for (const std::vector<CCellText>& cells : rivals)
            cleanCuts = std::max<int>(cleanCuts, std::ranges::count(cells, false, &CCellText::endsInInk) - 1);
        // The last cells wait here because the end cut is made after the inner cuts of each
        // reading, which gives it the highest number.
        std::vector<std::pair<CImageSplitter*, std::unique_ptr<CImageRecognizer>>> lastCells;
        for (const std::vector<CCellText>& cells : rivals) {
            int x = left;
            CImageSplitter* from = &start;
            for (const CCellText& cell : std::span(cells).first(cells.size() - 1))
                from = &from->AddArc(MakeCell(cell, 0, x), AddCut(cell.endsInInk)).EndCut();
            lastCells.emplace_back(from, MakeCell(cells.back(), cells.size() == 1 ? cleanCuts : 0, x));
            // The widest reading says where the next letter goes: from 0, m leads to 32 and rn to
            // 40, so x_ becomes 40.
            x_ = std::max(x_, x);
        }
        CImageSplitter& end = AddCut();
        for (auto& [from, cell] : lastCells)
            from->AddArc(std::move(cell), end);
    }
};

class CWrittenVertex : public CWordVertex {
public:
    explicit CWrittenVertex(const CImageSplitter& cut) : CWordVertex(cut.number, false)
    {
        // A cut with no space on it becomes a vertex only at either end of the line, and there it
        // counts as a sure space; a narrow gap does not.
        isSpace = isSureSpace = cut.space.isSure || !cut.space.isPossible;
    }

private:
    void BuildArcs() override {}
    bool AcceptArc(CGLDArc&) override { return true; }
};

CActiveParams ParamsFor(const CTextLanguage& language)
{
    return CActiveParams(
        { .textLanguage = language,
          .processingFlags = { ProcessingFlag::NoItalicDetection, ProcessingFlag::NoStructuralPatterns } });
}

} // namespace

CContextStage::CContextStage(const CTextLanguage& language) : params(ParamsFor(language)), analyzer(language)
{
    analyzer.SetRecognitionOptions(params.params, BlockKind::Text);
    params.alphabet = analyzer.ActiveGraphemes();
}

std::string CContextStage::Read(std::string_view notation)
{
    return CWrittenLine(*this, notation).Read();
}

class CWrittenLine::CGraph : public CWordGraph {
public:
    CGraph(CContextAnalyzer& analyzer, const CLeftContext& context, Vsk::CPtr<CLine> line, std::u16string_view notation)
        : analyzer_(analyzer), fragment_(context, std::move(line), notation)
    {
    }

    CContextAnalyzer& Analyzer() const override { return analyzer_; }
    std::span<CImageSplitter* const> Cuts() const override { return fragment_.cuts; }
    const CLineFragment& FirstFragment() const override { return fragment_; }
    const CLineFragment& LastFragment() const override { return fragment_; }
    Vsk::rational LineSlant() const override { return 0; }
    int SpaceThreshold() const override { return 0; }
    const CImageSplitter* FindNextWordStart(const CImageSplitter&) const override { return nullptr; }

private:
    CContextAnalyzer& analyzer_;
    CWrittenFragment fragment_;
};

CWrittenLine::CWrittenLine(CContextStage& stage, std::string_view notation, TextTypes textType)
{
    const Vsk::CPtr<CLine> line = Vsk::MakeObject<CBareLine>(textType);
    // The line needs its gaps and its one piece before the left context and the cuts are set upon
    // it.
    line->Initialize();
    leftContext_.StartLine(*line, stage.analyzer);
    graph_ = std::make_unique<CGraph>(stage.analyzer, leftContext_, line, Vsk::FromUtf8(notation));
    leftContext_.position = graph_->FirstFragment().Position();

    CWordVertex* start = nullptr;
    for (const CImageSplitter* cut : graph_->Cuts()) {
        // Cuts between letters get no vertex. In "ab cd" the cuts run from 0 to 4 and the vertices
        // are 0, 2 and 4, which gives the words 0 to 2 and 2 to 4; an underscore splits in the
        // same way.
        if (start != nullptr && !cut->space.isPossible && !cut->IsFinal())
            continue;
        CWordVertex& end = graph_->Insert(std::make_unique<CWrittenVertex>(*cut), nullptr);
        if (start != nullptr)
            start->AddArc(std::make_unique<CContextFragment>(leftContext_, leftContext_, std::nullopt, start->cutIndex,
                                                             end.cutIndex),
                          end);
        start = &end;
    }
    start->SetFinal();
    for (const CGLDVertex& vertex : graph_->VerticesAs()) {
        for (CContextFragment& word : vertex.ArcsAs<CContextFragment>())
            words_.push_back(&word);
    }
}

// Defined here, where CGraph is complete and can be deleted.
CWrittenLine::~CWrittenLine() = default;

const CWordGraph& CWrittenLine::Graph() const
{
    return *graph_;
}

void CWrittenLine::BuildWords()
{
    // The order matters: each word is added to the left context before the next one is built.
    for (CContextFragment* word : words_) {
        word->Build();
        leftContext_.AddWord(*word);
    }
}

std::string CWrittenLine::Read()
{
    BuildWords();
    AgreeLine(words_, std::nullopt, true);
    Vsk::rational pitch = -1;
    PostCorrectLine(words_, pitch);

    std::u16string text;
    for (const CContextFragment* word : words_) {
        for (const CLetter& letter : word->Best().letters) {
            if (letter.flags.Has(LetterFlag::SpaceBefore))
                text += u' ';
            // Line breaks and the hyphens of divided words are left out of the text.
            if (!letter.Offers("CARRY NewLine"_symbols) && !letter.flags.Has(LetterFlag::Hyphenation))
                text += letter.Character();
        }
        // The last word and one glued to the next get no space after them, so a narrow gap can
        // vanish from the text.
        if (word != words_.back() && !word->IsGluedToNext())
            text += u' ';
    }
    return Vsk::ToUtf8(text);
}

} // namespace Kestrel
