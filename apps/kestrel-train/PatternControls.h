// The controls that name a pattern, which the training dialog and the properties dialog share.
#pragma once

#include <Kestrel/Training.h>

#include <QWidget>

#include <array>
#include <functional>
#include <span>

class QCheckBox;
class QLineEdit;

namespace Kestrel {

struct CStyleCaption {
    PatternStyle style;
    const char* text;
};

inline constexpr std::array<CStyleCaption, 4> StyleCaptions{ { { PatternStyle::Bold, "B&old" },
                                                               { PatternStyle::Italic, "&Italic" },
                                                               { PatternStyle::Subscript, "S&ubscript" },
                                                               { PatternStyle::Superscript, "Su&perscript" } } };

// The field for the name, and a button for the characters that are hard to type.
class CPatternNameControl final : public QWidget {
public:
    explicit CPatternNameControl(std::function<Vsk::CUnicodeSet()> getAllowedCharacters);

    std::u16string GetName() const;
    void SetName(const std::u16string& name);
    // Whatever is typed next replaces the name.
    void Offer();

private:
    QLineEdit* field_;
};

// A check box for each style. Where patterns differ in one, its box starts undecided.
class CStyleBoxes final : public QWidget {
public:
    CStyleBoxes();

    void SetStyles(std::span<const CPatternStyles> patterns);
    CPatternStyles GetStyles(Qt::CheckState state) const;

private:
    QCheckBox& BoxOf(PatternStyle style) const;

    std::array<QCheckBox*, StyleCaptions.size()> boxes_;
};

} // namespace Kestrel
