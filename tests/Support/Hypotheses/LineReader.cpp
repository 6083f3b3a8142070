/*
 * Turns rendered text into lines and runs the recognizer on them, from cutting alone up to a full
 * reading. A CTestLine keeps the measures of the rendering beside the line made from its image. In
 * Read, the recognizer hands its readings to a writer that stores them as numbered pieces. The
 * second stage may still rewrite pieces by number, so they are joined into one text only after it.
 * Reader and writer share the number of the current block.
 */
#include "Support/Hypotheses/LineReader.h"

#include "Hypotheses/Driver/FragmentRecognition.h"
#include "Hypotheses/MainTextRecognizer.h"
#include "Hypotheses/Normal/NormalHypothesis.h"
#include "Lines/LineFactory.h"
#include "Lines/Splitters/RasterLineFragment.h"

#include <Kestrel/Utf8.h>

namespace Kestrel {

namespace {

class CPlainWriter final : public ITextWriter {
public:
    explicit CPlainWriter(const int& currentBlock) : currentBlock_(currentBlock) {}

    std::optional<WrittenWordsId> WriteLine(const CNormalHypothesis& reading) override
    {
        // An empty reading gets no id and leaves lineNumber_ alone, so it cannot change the
        // separator of the next piece.
        if (reading.Words().empty()) {
            return {};
        }
        const int lineNumber = reading.LeftContext().currentLine;
        const char* separator = std::exchange(lineNumber_, lineNumber) == lineNumber ? " " : "\n";
        pieces_.push_back({ pieces_.empty() ? "" : separator, TextOf(reading.CollectWords()) });
        return static_cast<int>(pieces_.size()) - 1;
    }

    void RewriteLines(const CReadingList& readings, std::span<const WrittenWordsId> oldWords) override
    {
        VSK_ASSERT(readings.front()->FirstFragment().Line().Params().block == currentBlock_);
        std::vector<const CContextFragment*> words;
        for (const auto& reading : readings) {
            words.insert(words.end(), reading->Words().begin(), reading->Words().end());
        }
        pieces_[oldWords.front()].text = TextOf(words);
        // Ids are indexes into pieces_, so joined pieces are emptied rather than erased. With old
        // ids 3, 4 and 5, the whole text goes to 3, while 4 and 5 lose their separators too.
        for (const WrittenWordsId joined : oldWords.subspan(1)) {
            pieces_[joined] = {};
        }
    }

    void SaveInsertPosition() override {}
    void RestartAtLine(int /*lineNumber*/) override {}
    void RestoreInsertPosition() override {}

    std::string Text() const
    {
        std::string text;
        for (const CPiece& piece : pieces_) {
            text += piece.separator + piece.text;
        }
        return text;
    }

private:
    struct CPiece {
        std::string separator;
        std::string text;
    };

    // A reference, because SetupBlock changes the number while the writer is in use; a copy would
    // go stale and break the check in RewriteLines.
    const int& currentBlock_;
    std::vector<CPiece> pieces_;
    int lineNumber_ = 0;
};

CRecognizerParams ParamsOf(std::string_view languages)
{
    CRecognizerParams params;
    params.textLanguage = CTextLanguage::FromNames(languages);
    return params;
}

} // namespace

CTestLine::CTestLine(std::u32string_view text, const std::string& face, const CTypesetting& typesetting,
                     const CDegradation& degradation, int number)
    : CTestLine(RenderText(CTypeface(face), text, typesetting, degradation), number)
{
}

// Only the first rendered line gives the measures, and at() throws if there is none.
CTestLine::CTestLine(const CRenderedText& text, int number, int block) : truth(text.lines.at(0))
{
    const CLineParams params{ .lineNumber = number,
                              .previousLineNumber = number - 1,
                              .block = block,
                              .baseLine = truth.baseLine,
                              .xHeight = truth.xHeight,
                              .bodyBottom = text.image.Height(),
                              .flags = LineFlag::WholeLine };
    line = CreateLine(params, text.image);
}

CLineReader::CLineReader(std::string_view languages)
    : params_(ParamsOf(languages)), analyzer_(params_.params.textLanguage)
{
    // The alphabet comes from the analyzer, which itself is built from the language in params_, so
    // it can be filled in only here.
    params_.alphabet = analyzer_.ActiveGraphemes();
    patterns_.CleanUp(analyzer_.Alphabets().allGraphemes);
}

std::vector<std::unique_ptr<CLineFragment>> CLineReader::Split(const Vsk::CPtr<CLine>& line, FragmentFlags flags)
{
    const CBlockLanguagesScope languages(*line);
    CFragmentOwner owner;
    std::vector<std::unique_ptr<CLineFragment>> fragments;
    for (int index = 0; index < std::ssize(line->Pieces()); ++index) {
        CLineFragment& fragment =
            *fragments.emplace_back(CreateFragment(owner, { line, index }, flags | FragmentFlag::UseStructure));
        fragment.Split();
        // The next fragment is created with the position that this one has after its split, so the
        // pieces must go in order.
        owner.position = fragment.Position();
    }
    return fragments;
}

std::unique_ptr<CFragmentHypothesis> CLineReader::ReadFirstPiece(const Vsk::CPtr<CLine>& line,
                                                                 const CLeftContext& context)
{
    const CBlockLanguagesScope languages(*line);
    CFragmentImageInfo pieces[] = { { line, 0 } };
    return CFragmentRecognition(pieces, context, {}, { RecognizerFlag::FullReading, RecognizerFlag::TopLevel })
        .Recognize();
}

bool CLineReader::IsWonBy(HypothesisKind kind, const Vsk::CPtr<CLine>& line, std::u32string_view text)
{
    const std::unique_ptr<CFragmentHypothesis> winner = ReadFirstPiece(line);
    return winner->Kind() == kind && std::ranges::equal(TextOf(winner->CollectWords()), text);
}

bool CLineReader::WinsSomeWord(HypothesisKind kind, const Printer& print)
{
    constexpr const char32_t* Words[] = {
        U"departed", U"assemblage", U"mournful", U"Kingdom", U"awkward", U"BESIDE",
        U"HARBOUR",  U"NEEDLE",     U"PREFACE",  U"BEADED",  U"GREBE",   U"4178206593"
    };
    // All twelve words are tried at strength 1 before the fault is varied. The first win ends the
    // search; a failure costs 48 readings.
    for (const float fault : { 1.F, 0.85F, 1.15F, 1.3F }) {
        for (const char32_t* word : Words) {
            if (IsWonBy(kind, print(word, fault), word)) {
                return true;
            }
        }
    }
    return false;
}

std::string CLineReader::Read(std::span<const CTestLine> lines)
{
    CPlainWriter writer(currentBlock_);
    CMainTextRecognizer recognizer(writer);
    for (const CTestLine& test : lines) {
        // The first flag is true for the last line alone, which is found by its address. An empty
        // span never gets here, so back() is not called on it.
        recognizer.Recognize(test.line, { &test == &lines.back(), true, true });
    }
    recognizer.RunSecondStage();
    return writer.Text();
}

std::string TextOf(std::span<const CContextFragment* const> words)
{
    std::u16string text;
    for (const CContextFragment* word : words) {
        text += word->Best().Text();
        // A glued word is followed directly by the next: "a", glued "b" and "c" give "a bc".
        if (word != words.back() && !word->IsGluedToNext()) {
            text += u' ';
        }
    }
    return Vsk::ToUtf8(text);
}

} // namespace Kestrel
