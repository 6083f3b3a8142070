/*
 * Runs the language processors of a word with one class of models and turns the readings into text
 * that tests can compare. DescribeReadings builds the line, CollectReadings gathers the readings
 * and Describe writes each of them.
 */
#include "ModelReadings.h"

#include "Context/Models/Processors/LanguageProcessor.h"
#include "Lines/Graph/ImageSplitter.h"

#include <Kestrel/Utf8.h>

#include <set>

namespace Kestrel {

namespace {

std::string Describe(const CContextVariant& variant)
{
    const bool hasPunctuation = variant.WordLength() < variant.LetterCount();
    std::u16string text;
    for (int i = 0; i < variant.LetterCount(); ++i) {
        const CLetter& letter = variant.letters[i];
        if (hasPunctuation && i == variant.wordStart)
            text += u'‹';
        std::u16string characters = letter.alternatives;
        std::ranges::sort(characters);
        text += letter.IsAmbiguous() ? u'[' + characters + u']' : characters;
        if (hasPunctuation && i == variant.wordEnd - 1)
            text += u'›';
    }
    return Vsk::ToUtf8(text);
}

} // namespace

CVariantList CollectReadings(const CWrittenLine& line, ModelClass modelClass)
{
    CContextFragment& word = *line.Words().front();
    CVariantList readings;
    for (CLanguageProcessor* processor : word.Analyzer().ActiveProcessors()) {
        if (processor->ActivateModelsOfClass(modelClass) > 0) {
            // Set anew for each processor, so a limit raised for one cannot hide readings of the
            // next.
            int floor = -1000;
            processor->AttachFragment(word);
            processor->ProcessFragment(readings, floor);
            processor->DetachFragment();
        }
        // Done even if nothing was activated, since the processors belong to the analyzer and are
        // used again.
        processor->ActivateAllModels();
    }
    return readings;
}

std::string DescribeReadings(CContextStage& stage, ModelClass modelClass, std::string notation, TextTypes textType)
{
    // The position of the mark serves as the index of a cut, so what precedes it must be plain
    // characters with one cut each: ab^2 raises from cut 2 on. Without a mark it is npos and
    // nothing is raised.
    const size_t firstRaised = notation.find('^');
    std::erase(notation, '^');
    const CWrittenLine line(stage, notation, textType);
    for (size_t i = firstRaised; i < line.Graph().Cuts().size(); ++i) {
        for (CImageRecognizer& cell : line.Graph().Cuts()[i]->Cells())
            cell.result.front().SetScriptPosition(ScriptPosition::Superscript);
    }

    std::set<std::string> readings;
    for (const CContextVariant& variant : CollectReadings(line, modelClass)) {
        if (!variant.IsSmallCaps() && variant.unknownCount == 0)
            readings.insert(Describe(variant));
    }
    std::string text;
    for (const std::string& reading : readings)
        text += (text.empty() ? "" : " ") + reading;
    return text;
}

} // namespace Kestrel
