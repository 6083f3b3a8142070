// Which family of recognizers a pattern or a comparator belongs to, and lists of graphemes that they pass around.
#pragma once

#include "Graphemes/Containers/GraphemeEncoding.h"

#include <optional>

namespace Kestrel {

enum class RecognitionSystem : uint8_t { AnySystem, CjkSystem, TypographicCjk, FontCjk, SimpleCjk, EuroInCjk, Euro };

// The wider family; none for AnySystem.
std::optional<RecognitionSystem> GetParentSystem(RecognitionSystem system);

struct CRecognitionSystemRange {
    RecognitionSystem first = RecognitionSystem::AnySystem;
    RecognitionSystem last = RecognitionSystem::AnySystem;

    bool IsValid() const { return first <= last && last <= RecognitionSystem::Euro; }
    // Whether its recognizers look at a cell through the CJK image inspector rather than the omnifont one.
    bool UsesCjkImage() const;
    bool operator==(const CRecognitionSystemRange&) const = default;

    // Stored as two names.
    static CRecognitionSystemRange Read(Vsk::CArchive& archive);
    void Write(Vsk::CArchive& archive) const;
};

// Graphemes in an order, as the 16-bit codes of an encoding. Copies share the codes.
class CRecognitionSequence {
public:
    explicit CRecognitionSequence(CGraphemeEncoding encoding = GetDefaultGraphemeEncoding(),
                                  std::vector<uint16_t> codes = {});

    const CGraphemeEncoding& Encoding() const { return encoding_; }
    std::span<const uint16_t> Codes() const { return codes_ ? *codes_ : std::span<const uint16_t>(); }
    CGridSet GetGraphemes() const;

private:
    CGraphemeEncoding encoding_;
    std::shared_ptr<const std::vector<uint16_t>> codes_; // null when there are none
};

} // namespace Kestrel
