// Makes the fragment of a piece, with the kind of cut that suits its text type and the pass.
#pragma once

#include "Lines/Graph/LineFragment.h"

namespace Kestrel {

struct CFragmentRequest {
    const CFragmentOwner& owner;
    CFragmentImageInfo piece;
    FragmentFlags flags{};
    const CLineFragment* reference = nullptr;
};

class CRasterLineFragment : public CLineFragment {
public:
    explicit CRasterLineFragment(CFragmentRequest request);

protected:
    std::unique_ptr<CImageSplitter> CreateFirstSplitter() override;
    void BuildGraph() override;
    virtual std::unique_ptr<CImageSplitter> CreateSplitter(CLineBoundsIterator cut);

private:
    void AddDropCapitals();
    void AddSpaceArcs();
    void AddSpaceArc(CImageSplitter& cut);
};

// The fragment is not split yet. `reference`, an earlier fragment of the same piece, must last until it is.
std::unique_ptr<CLineFragment> CreateFragment(const CFragmentOwner& owner, CFragmentImageInfo piece,
                                              FragmentFlags flags, const CLineFragment* reference = nullptr);
// The same, whatever the line's own kind of fragment.
std::unique_ptr<CLineFragment> CreateRasterFragment(CFragmentRequest request);

} // namespace Kestrel
