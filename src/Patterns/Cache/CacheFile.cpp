// What of a cache goes into the user patterns file, and how the labels of a file find their graphemes again.
#include "Patterns/Cache/Cache.h"

#include "Graphemes/Languages/CharacterTools.h"
#include "Patterns/Cache/UserPatternsFormat.h"
#include "Platform/Vsk/Files.h"

#include <algorithm>

namespace Kestrel {

namespace {

bool IsReadAs(GridId grid, std::u16string_view text)
{
    return std::ranges::any_of(
        GetAllReadings(grid),
        [text](const CTranslation& translation) { return translation.IsProper() && translation.text == text; });
}

// Looks for a user grapheme that already reads as this text before adding one, so that labels with
// the same text share a grapheme and the limited range is not used up by duplicates.
GridId FindOrAddUserGrapheme(std::u16string_view text)
{
    for (GridId grid = FirstUserGrid; grid <= LastUserGrid; ++grid)
        if (IsReadAs(grid, text))
            return grid;
    return AddUserGrapheme(text);
}

// Decides which grapheme a loaded label means here. A standard grapheme is kept if the text is
// empty or one of its readings; otherwise the text decides, so a user grapheme's number in the
// file carries no weight. The label is changed in place, and the flags tell what had to be
// replaced.
CacheLoadFlags ResolveLabelGrapheme(CCachePatternLabel& label)
{
    CacheLoadFlags repairs;
    // Clearing the text first lets a label with a standard grapheme survive on that grapheme
    // alone, though the repair is still reported.
    if (std::ranges::any_of(label.text, [](char16_t symbol) { return SpecialCharacters().Has(symbol); })) {
        repairs |= CacheLoadFlag::InvalidCharacters;
        label.text.clear();
    }
    const bool isStandard = label.grid != NoGrid && IsValidGrid(label.grid) && !IsUserGrid(label.grid)
                            && !"UNKNOWN NewLine"_grids.Has(label.grid);
    if (isStandard && (label.text.empty() || IsReadAs(label.grid, label.text)))
        return repairs;

    // Neither a usable grapheme nor a text is left, so such labels all end up sharing one visible
    // placeholder.
    if (label.text.empty()) {
        repairs |= CacheLoadFlag::InvalidCharacters;
        label.text = u"???";
    }
    label.grid = FindOrAddUserGrapheme(label.text);
    // With no user grapheme to be had, the label falls back to the standard question mark, and its
    // text goes since it would not match that grapheme.
    if (label.grid == NoGrid) {
        repairs |= CacheLoadFlag::OutOfUserGraphemes;
        label.grid = "?"_grid;
        label.text.clear();
    }
    return repairs;
}

} // namespace

void CCache::Save(Vsk::CArchive& archive, LabelOrigins origins) const
{
    CCacheContents::CList entries = contents_.GetAll();
    // Origins are judged for the pattern as a whole: one with a user label and an automatic label
    // is written with both when only User is asked for. Load filters label by label, and would
    // then keep just the first of them.
    std::erase_if(entries, [origins](const CCacheEntry* entry) {
        return entry->labels.empty()
               || !origins.Has(entry->HasUserLabel() ? LabelOrigin::User : LabelOrigin::Automatic);
    });
    WriteUserPatterns(archive, entries, contents_.GetResolutions());
}

void CCache::Save(const std::string& path, LabelOrigins origins) const
{
    // The archive is completed in memory first, so a failure while writing the patterns leaves the
    // file on disk untouched.
    Vsk::CArchive archive;
    Save(archive, origins);
    Vsk::SaveFile(path, archive.Bytes());
}

CacheLoadFlags CCache::Load(Vsk::CArchive& archive, LabelOrigins origins, DamagedFile onDamage)
{
    // The file is read in full before the cache is touched, so a refused file changes nothing.
    CUserPatternsFile file = ReadUserPatterns(archive, onDamage == DamagedFile::KeepReadablePatterns);

    const CUserGraphemesUpdate update;
    CacheLoadFlags repairs = CacheLoadFlags().Set(CacheLoadFlag::PartlyRead, file.isPartlyRead);
    newPatternCount_ = 0;
    for (auto& [labels, pattern] : file.patterns) {
        std::erase_if(labels, [origins](const CCachePatternLabel& label) { return !origins.Has(label.GetOrigin()); });
        if (labels.empty())
            continue;
        // A pattern can be in only one of the two lists, so the first label left after the origin
        // filter decides the slant, and labels of the other slant are dropped.
        const bool isItalic = labels.front().IsItalic();
        std::erase_if(labels, [isItalic](const CCachePatternLabel& label) { return label.IsItalic() != isItalic; });
        for (CCachePatternLabel& label : labels) {
            repairs |= ResolveLabelGrapheme(label);
            // The stamp from the file is replaced by this cache's own count, taken after the
            // grapheme is settled because the count depends on what the label says.
            label.stamp = CountConfirmations(label);
        }
        // Appending and labelling are two steps, so three patterns advance the step by six. They
        // are placed behind the patterns already in the list, in file order.
        contents_.EditLabels(contents_.Append(isItalic, std::move(pattern))) = std::move(labels);
    }
    // A file that lists no resolutions is entered under AnyResolution.
    if (file.resolutions)
        contents_.EditResolutions() = std::move(*file.resolutions);
    else
        AddResolution(AnyResolution);
    return repairs;
}

CacheLoadFlags CCache::Load(const std::string& path, LabelOrigins origins, DamagedFile onDamage)
{
    const Vsk::CMappedFile file(path);
    Vsk::CArchive archive = file.Archive();
    return Load(archive, origins, onDamage);
}

} // namespace Kestrel
