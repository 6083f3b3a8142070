// One character cell as the recognizers see it. Many of them look at the same cell, each in another form, so every form
// is built on its first request and kept until the cell is edited.
#pragma once

#include "Images/Cell/GraphemeImage.h"
#include "Images/Cell/MetricImage.h"
#include "Images/Cell/StretchedImage.h"
#include "Images/Geometry/ImageRect.h"
#include "Images/Raster/RasterImage.h"
#include <Kestrel/Object.h>

#include <forward_list>

namespace Kestrel {

// The references that its getters return last until the next edit. To keep a form longer, copy it: images and counted
// pointers are cheap to copy.
class CRecognizerImage : public Vsk::IObject {
public:
    static constexpr int UnknownMetric = -1;

    explicit CRecognizerImage(CMetricImage metricImage);
    // For a caller that has stretched the cell already.
    CRecognizerImage(CMetricImage metricImage, CRLEImage stretchedImage, const CStretchKey& key);
    // Its grapheme image is made in the given mode.
    CRecognizerImage(CMetricImage metricImage, GraphemeImageMode mode);
    // An empty cell.
    CRecognizerImage(int baseLine, int xHeight);

    // Writable, whatever this one is.
    Vsk::CPtr<CRecognizerImage> Clone() const;
    Vsk::CPtr<CRecognizerImage> CreateEmptyCopy() const;

    bool IsEmpty() const { return metricImage_.IsEmpty(); }
    const CMetricImage& GetMetricImage() const { return metricImage_; }
    const CRLEImage& GetImage() const { return metricImage_.image; }
    // In line coordinates, right and bottom exclusive.
    const CRect& Rect() const { return metricImage_.rect; }
    // The same with all four sides included; undefined for an empty cell.
    CImageRect GetImageRect() const;
    // One pixel larger all round: where the contours run.
    CImageRect GetContourRect() const;
    bool IsPointOutsideImage(CImagePoint point) const { return !GetContourRect().Contains(point); }
    CImagePoint ToLocalCoordinates(CImagePoint point) const { return { point.x - Rect().left, point.y - Rect().top }; }
    // Neither changes when the cell is edited.
    int BaseLine() const { return baseLine_; }
    int XHeight() const { return xHeight_; }

    // Derived forms. Those of an empty cell are empty.

    const CRasterImage& GetRasterImage() const;
    const CGraphemeImage& GetGraphemeImage() const;
    const CRLEImage& GetTransposedImage() const;
    const CRLEImage& GetStretchedImage(const CStretchKey& key) const;

    // The cell's one value of a type that a later stage computes, such as a feature vector; `build()` runs on first
    // use:
    //     return cell.Cached<CFeatures>([&] { return CalculateFeatures(cell.GetGraphemeImage()); });
    template <class T, class Build>
    T& Cached(Build&& build) const
    {
        if (CSlotBase* slot = FindSlot(&SlotTag<T>))
            return static_cast<CSlot<T>*>(slot)->value;
        auto slot = std::make_unique<CSlot<T>>(build);
        T& value = slot->value;
        slots_.push_back({ &SlotTag<T>, std::move(slot) });
        return value;
    }
    // The same for a value that starts empty and is filled piece by piece, such as a keyed cache.
    template <class T>
    T& Slot() const
    {
        return Cached<T>([] { return T(); });
    }

    // Shear

    // The sum of the angles, in degrees, by which the cell was sheared.
    int SlantAngle() const { return slantAngle_; }
    void AddSlant(int degrees);
    // Whether a shear moves rows sideways or columns up and down.
    bool ShearsRows() const { return shearsRows_; }
    void SetShearsRows(bool shearsRows) { shearsRows_ = shearsRows; }
    // Where the shears so far have moved a point.
    CImagePoint ShearPoint(CImagePoint point) const;

    // Editing. Every edit drops the derived forms. It needs a writable cell with a known x-height.

    bool IsReadOnly() const { return isReadOnly_; }
    void MakeReadOnly() { isReadOnly_ = true; }
    // Replaces the content by an image that lies at `rect`. An empty rectangle or an image without black empties the
    // cell.
    void SetImage(const CRect& rect, CRLEImage image);
    // The content with white margins that make it cover `rect` as well: the canvas for an edit that ends in SetImage.
    struct CCanvas {
        CRect rect;
        CRLEImage image;
    };
    CCanvas ExpandToRect(const CRect& rect) const;

private:
    struct CSlotBase {
        virtual ~CSlotBase() = default;
    };
    template <class T>
    struct CSlot final : CSlotBase {
        template <class Build>
        explicit CSlot(Build& build) : value(build())
        {
        }
        T value;
    };
    struct CSlotEntry {
        const void* tag;
        std::unique_ptr<CSlotBase> slot;
    };
    // Only the address matters: it is different for every type.
    template <class T>
    static inline char SlotTag = 0;

    struct CStretchedEntry {
        CStretchKey key;
        CRLEImage image;
    };

    CSlotBase* FindSlot(const void* tag) const
    {
        for (const CSlotEntry& entry : slots_)
            if (entry.tag == tag)
                return entry.slot.get();
        return nullptr;
    }
    void PrepareChange();

    CMetricImage metricImage_;
    int baseLine_ = UnknownMetric;
    int xHeight_ = UnknownMetric;
    int slantAngle_ = 0;
    bool shearsRows_ = true;
    bool isReadOnly_ = false;

    mutable std::optional<CRasterImage> rasterImage_;
    mutable std::optional<CGraphemeImage> graphemeImage_;
    mutable CRLEImage transposedImage_;
    mutable std::forward_list<CStretchedEntry> stretchedImages_;
    mutable std::vector<CSlotEntry> slots_;
};

} // namespace Kestrel
