/*
 * Turns the host's edits of a set of taught letters into calls on the pattern cache that the set
 * owns. An item holds just its owner and an id and goes to the cache for each question or change,
 * so the cache is the state that items and set share. Whether the set is modified follows from
 * comparing the cache's step with the one remembered at the last load or save. Changes that may
 * have to be withdrawn run through one helper that records the cache and rolls it back.
 */
#include "Training/UserPattern.h"

#include "Platform/Vsk/Files.h"
#include "Training/Bitmaps.h"
#include "Training/TrainingImage.h"
#include "Training/TrainingTools.h"

#include <algorithm>

namespace Kestrel {
namespace {

// A label takes one of these in place of the other: setting one clears the other even if the
// caller's mask does not name it.
constexpr CPatternStyles Positions{ PatternStyle::Subscript, PatternStyle::Superscript };
constexpr CPatternStyles AllStyles = Positions | CPatternStyles{ PatternStyle::Bold, PatternStyle::Italic };

// Load and Save both ask here, so that the same flags choose the same labels in either direction.
LabelOrigins GetOriginsInFile(CPatternFileFlags flags)
{
    return flags.Has(PatternFileFlag::WithLearned) ? AllLabelOrigins : LabelOrigin::User;
}

// Keeps what the change does to the cache only if it returns true.
bool ChangeOrUndo(CCache& cache, const std::function<bool()>& change)
{
    // The recording lives to the end of the function, so both roll-backs below run while it is
    // still there.
    const CUndoRecording recording(cache);
    const int start = cache.GetStep();
    try {
        if (change())
            return true;
    } catch (...) {
        // A change that throws is undone like one that returns false, and the caller still gets
        // the exception.
        cache.RollBack(start);
        throw;
    }
    cache.RollBack(start);
    return false;
}

} // namespace

// It reads the first label of its pattern that a person gave, or else the first, and writes one in place of them all.
class CUserPattern::CItem final : public IUserPatternItem {
public:
    // Entering itself here lets GetItems hand out the same object again while somebody holds it.
    // The destructor takes the entry out through owner_, so the set must still exist then.
    CItem(CUserPattern& owner, int id) : owner_(&owner), id_(id) { owner.items_[id] = this; }
    ~CItem() override { owner_->items_.erase(id_); }

    int GetId() const override { return id_; }
    // GetLabel prefers a label that a person gave, so this is true even if such a label is not the
    // pattern's first.
    bool IsTaught() const override { return GetLabel().isUser; }

    std::u16string GetName() const override
    {
        const CCachePatternLabel label = GetLabel();
        return label.text.empty() && label.grid != NoGrid ? GetLabelName(label, GetPatternNameCharacters())
                                                          : label.text;
    }

    bool SetName(std::u16string_view name, ITrainingMessages* messages) override
    {
        CCachePatternLabel label = GetLabel();
        // Works on a copy of the label, so a name that yields no grapheme leaves the cache as it
        // was.
        label.grid = GraphemeForName(name, label.style, IsUserGrid(label.grid), messages);
        if (label.grid == NoGrid)
            return false;
        label.text = name;
        label.letterCase = GetLetterCase(name);
        SetLabel(std::move(label));
        return true;
    }

    CPatternStyles GetStyleFlags() const override { return GetLabelStyles(GetLabel()); }

    void SetStyleFlags(CPatternStyles styles, CPatternStyles mask) override
    {
        VSK_ASSERT(AllStyles.HasAll(mask));
        styles &= mask;
        CCachePatternLabel label = GetLabel();
        // Example: mask and styles are both Superscript and the label is Subscript and Bold.
        // Positions joins the mask, Bold alone is kept, and the label ends as Bold and
        // Superscript.
        const CPatternStyles kept = GetLabelStyles(label).Without(styles.HasAny(Positions) ? mask | Positions : mask);
        // Must be taken before SetLabelStyles rewrites label.style. It is put back below unless
        // the mask speaks of bold.
        const LabelStyles weight = label.style.Without(LabelStyle::Italic);
        SetLabelStyles(label, kept | styles);
        // A pattern that was learned may be neither bold nor surely not bold.
        if (!mask.Has(PatternStyle::Bold))
            label.style = (label.style & LabelStyle::Italic) | weight;
        SetLabel(std::move(label));
    }

    CBitmap CreateBitmap(int width, int height) const override
    {
        // Unlike the label, which reads as empty once the pattern is gone, a picture needs the
        // pattern to be in the cache still.
        const CCachePattern* const pattern = owner_->cache_.FindPattern(id_);
        VSK_ASSERT(pattern);
        return ToBitmap(pattern->Draw(width, height));
    }

private:
    // A pattern that was removed has an empty one.
    CCachePatternLabel GetLabel() const
    {
        const CCachePatternLabels& labels = owner_->cache_.GetLabels(id_);
        const auto taught = std::ranges::find(labels, true, &CCachePatternLabel::isUser);
        return labels.empty() ? CCachePatternLabel() : taught != labels.end() ? *taught : labels.front();
    }

    // What a person has said of a pattern that was learned while reading is not to be unlearned.
    void SetLabel(CCachePatternLabel label)
    {
        label.isUser = true;
        label.reliability = LabelReliability::Full;
        owner_->cache_.SetLabel(id_, label);
    }

    Vsk::CPtr<CUserPattern> owner_;
    int id_;
};

uint32_t CUserPattern::SetAttributes(uint32_t mask, uint32_t value)
{
    // An empty savedStep_ equals no step, so the set stays modified until the attribute is
    // cleared, which remembers the present step.
    if (value & Modified)
        savedStep_.reset();
    else if (mask & Modified)
        savedStep_ = cache_.GetStep();
    return GetAttributes();
}

bool CUserPattern::Edit(const std::function<bool()>& runEditor)
{
    return ChangeOrUndo(cache_, runEditor);
}

bool CUserPattern::AddPatterns(CTrainingImages images, std::u16string_view name, CPatternStyles styles,
                               TrainingImageMode mode, ITrainingMessages* messages)
{
    // The images are converted and the name is resolved before the first Teach, so a refused name
    // leaves nothing half taught.
    std::vector<CMetricImage> cells;
    for (const Vsk::CPtr<ITrainingImage>& image : images)
        cells.push_back(CTrainingImage::From(*image).MakeMetricImage(mode));
    CCachePatternLabel label = MakeUserLabel(NoGrid, name, styles);
    label.grid = GraphemeForName(name, label.style, false, messages);
    if (label.grid == NoGrid)
        return false;
    for (const CMetricImage& cell : cells)
        cache_.Teach(cell, label);
    // The images name no resolution, and a set without any would seem to suit no page.
    cache_.AddResolution(CCache::AnyResolution);
    return true;
}

std::vector<Vsk::CPtr<IUserPatternItem>> CUserPattern::GetItems()
{
    // Patterns that are not italic come first. The map holds plain pointers and keeps no item
    // alive.
    std::vector<Vsk::CPtr<IUserPatternItem>> items;
    for (const bool isItalic : { false, true })
        for (const int id : cache_.GetPatternIds(isItalic))
            items.emplace_back(items_.contains(id) ? items_[id] : new CItem(*this, id));
    return items;
}

void CUserPattern::RemoveItem(const IUserPatternItem& item)
{
    const auto own = items_.find(item.GetId());
    // An id alone could also belong to an item of another set, so the object itself is compared.
    VSK_ASSERT(own != items_.end() && own->second == &item);
    cache_.ExplicitDelete(item.GetId());
}

void CUserPattern::Load(const std::string& path, CPatternFileFlags flags)
{
    // Opened before the change begins, so a file that cannot be mapped leaves the cache untouched.
    const Vsk::CMappedFile file(path);
    ChangeOrUndo(cache_, [&] {
        cache_.Purge(LabelOrigins()
                         .Set(LabelOrigin::User, !flags.Has(PatternFileFlag::KeepTaught))
                         .Set(LabelOrigin::Automatic, !flags.Has(PatternFileFlag::KeepLearned)));
        // If something was kept through the purge, the result is a mixture that equals no file,
        // and the set will count as modified.
        bool equalsFile = cache_.GetPatternIds(false).empty() && cache_.GetPatternIds(true).empty();
        if (Vsk::CArchive archive = file.Archive(); archive.Remaining() > 0) {
            const CacheLoadFlags repairs =
                cache_.Load(archive, GetOriginsInFile(flags), DamagedFile::KeepReadablePatterns);
            equalsFile = equalsFile && !repairs.HasAny(RepairsWorthSaving);
        }
        // Comes last, so that the step remembered is the one after loading, and a load that throws
        // leaves savedStep_ alone.
        SetAttributes(Modified, equalsFile ? 0 : Modified);
        return true;
    });
}

void CUserPattern::Save(const std::string& path, CPatternFileFlags flags)
{
    cache_.Save(path, GetOriginsInFile(flags));
    // Reached only if the cache was written, so a failed save leaves the set modified.
    SetAttributes(Modified, 0);
}

} // namespace Kestrel
