// Sets of taught letters outside recognition: a host loads one, adds pictures to it, edits and saves it.
// Call InitializeModule, then create each by its class name:
//     Vsk::CreateObject<IUserPattern>(IUserPattern::ClassName)
// Without ITrainingMessages nothing is said, and a new ligature is made unasked.
#pragma once

#include <Kestrel/Object.h>
#include <Kestrel/Training.h>

#include <functional>
#include <span>

namespace Kestrel {

inline constexpr Vsk::CError ERR_KS_BAD_TRAINING_IMAGE{ "ERR_KS_BAD_TRAINING_IMAGE", "wrong training image: %0" };

class IBinaryAttributes : public Vsk::IObject {
public:
    virtual uint32_t GetAttributes() const = 0;
    // Clears the bits of the mask, sets those of the value and returns the new word.
    virtual uint32_t SetAttributes(uint32_t mask, uint32_t value) = 0;
};

// The picture of one character. Its attributes are the host's own.
class ITrainingImage : public IBinaryAttributes {
public:
    static constexpr std::string_view ClassName = "TrainingImage";

    // A new size drops the rows.
    virtual void SetWidth(int width) = 0;
    virtual void SetHeight(int height) = 0;
    // Rows as ImageMode::RunLength has them, of which the columns from `left` on are taken.
    // Throws ERR_KS_BAD_TRAINING_IMAGE when there are too few, or their runs are out of order.
    virtual void SetRows(std::span<const int16_t> rows, int left) = 0;
    // The height of the small letters of its line, and the number of its rows above the base line.
    virtual void SetCharacterHeight(int height) = 0;
    virtual void SetBaseLine(int baseLine) = 0;

    virtual int GetWidth() const = 0;
    virtual int GetHeight() const = 0;
    virtual int GetCharacterHeight() const = 0;
    virtual int GetBaseLine() const = 0;
    // The rows must be set.
    virtual CBitmap CreateBitmap() const = 0;
};

using CTrainingImages = std::span<const Vsk::CPtr<ITrainingImage>>;

// Letters of dots are made solid first.
enum class TrainingImageMode { Normal = 0, DotMatrix = 2 };

class ISimilarImagesFinder : public Vsk::IObject {
public:
    static constexpr std::string_view ClassName = "SimilarImagesFinder";

    // The indices, highest first, of the candidates that look like the sample or like one that was found before.
    virtual std::vector<int> FindSimilarImages(const ITrainingImage& sample, CTrainingImages candidates,
                                               TrainingImageMode mode = TrainingImageMode::Normal) const = 0;
};

// One taught shape. A character that was taught from unlike pictures has several.
class IUserPatternItem : public Vsk::IObject {
public:
    virtual int GetId() const = 0;
    // False for one that was learned while reading.
    virtual bool IsTaught() const = 0;
    virtual std::u16string GetName() const = 0;
    // False when the name is refused.
    virtual bool SetName(std::u16string_view name, ITrainingMessages* messages = nullptr) = 0;
    virtual CPatternStyles GetStyleFlags() const = 0;
    // Changes the styles of the mask. Subscript and superscript displace each other.
    virtual void SetStyleFlags(CPatternStyles styles, CPatternStyles mask) = 0;
    virtual CBitmap CreateBitmap(int width, int height) const = 0;
    virtual std::u16string GetDescription() const { return {}; }
};

// Besides the taught patterns, a file may hold those that were learned while reading.
enum class PatternFileFlag : uint32_t {
    // These keep patterns of the set beside those that are loaded.
    KeepTaught = 0x1,
    KeepLearned = 0x2,
    // Loads or saves the learned patterns too.
    WithLearned = 0x4,
};
using CPatternFileFlags = Vsk::CFlags<PatternFileFlag>;

class IUserPattern : public IBinaryAttributes {
public:
    static constexpr std::string_view ClassName = "UserPattern";
    // The attribute of a set that differs from what was last loaded or saved.
    static constexpr uint32_t Modified = 0x1;

    // Runs the host's editor and returns its answer. Unless that is true, whatever it changed is undone.
    virtual bool Edit(const std::function<bool()>& runEditor) = 0;
    // False, with nothing added, when the name is refused.
    virtual bool AddPatterns(CTrainingImages images, std::u16string_view name, CPatternStyles styles = {},
                             TrainingImageMode mode = TrainingImageMode::Normal,
                             ITrainingMessages* messages = nullptr) = 0;
    virtual std::vector<Vsk::CPtr<IUserPatternItem>> GetItems() = 0;
    virtual void RemoveItem(const IUserPatternItem& item) = 0;

    // When it throws, the set is as it was. A file that had to be repaired leaves it modified.
    virtual void Load(const std::string& path, CPatternFileFlags flags = {}) = 0;
    virtual void Save(const std::string& path, CPatternFileFlags flags = {}) = 0;
};

// Those that can be printed and may stand in the name of a pattern.
Vsk::CUnicodeSet GetPatternNameCharacters();

} // namespace Kestrel
