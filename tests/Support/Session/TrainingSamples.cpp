/*
 * Prepares what the tests of teaching need: parameters that train into a file, scanned letters as
 * training images, and sets of user patterns with their names. ScanLetters and OpenUserPatterns
 * initialize the module before they create objects by class name, so a test need not do so first.
 */
#include "Support/Session/TrainingSamples.h"

#include <Kestrel/Utf8.h>

#include <set>

namespace Kestrel {

CRecognizerParams TeachingParams(const std::string& file)
{
    CRecognizerParams params = ParamsFor("English");
    params.flags = ParamsFlag::TrainUserPatterns;
    params.userPatternsFile = file;
    return params;
}

std::vector<Vsk::CPtr<ITrainingImage>> ScanLetters(std::u32string_view letters, float pointSize)
{
    InitializeModule();
    std::vector<Vsk::CPtr<ITrainingImage>> images;
    for (const char32_t letter : letters) {
        // The number of images made so far selects the scan, so a repeated letter is scanned under
        // another number.
        const CMetricImage cell = RenderCell(CTypeface("PTF55F.ttf"), { &letter, 1 }, { .pointSize = pointSize },
                                             TypicalScan(static_cast<int>(images.size())));
        std::vector<int16_t> rows;
        // Flattens the runs into pairs: 3 to 7 and 9 to 12 become 3, 7, 9, 12.
        for (const CRLERun run : std::span(cell.image.Runs(), cell.image.GetDataLength()))
            rows.insert(rows.end(), { run.start, run.end });

        const auto image = Vsk::CreateObject<ITrainingImage>(ITrainingImage::ClassName);
        image->SetWidth(cell.Width());
        image->SetHeight(cell.Height());
        image->SetRows(rows, 0);
        image->SetCharacterHeight(cell.xHeight);
        image->SetBaseLine(cell.baseLineOffset);
        images.push_back(image);
    }
    return images;
}

Vsk::CPtr<IUserPattern> OpenUserPatterns(const std::string& file)
{
    InitializeModule();
    const auto patterns = Vsk::CreateObject<IUserPattern>(IUserPattern::ClassName);
    if (!file.empty())
        patterns->Load(file);
    return patterns;
}

std::vector<std::string> NamesIn(IUserPattern& patterns)
{
    // The set does both the sorting and the removal of duplicates.
    std::set<std::string> names;
    for (const Vsk::CPtr<IUserPatternItem>& item : patterns.GetItems())
        names.insert(Vsk::ToUtf8(item->GetName()));
    return { names.begin(), names.end() };
}

} // namespace Kestrel
