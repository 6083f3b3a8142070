/*
 * Builds the controls that describe a pattern: a name field with a symbol picker, and a row of
 * check boxes that can speak for several patterns at once. SetStyles folds the styles of all the
 * patterns into three-state boxes, and GetStyles returns the styles whose boxes are in a given
 * state. A caller can thus tell set, cleared and undecided styles apart and leave the last alone.
 */
#include "PatternControls.h"

#include "InsertSymbolDialog.h"

#include <QCheckBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

#include <algorithm>

namespace Kestrel {
namespace {

// Otherwise Alt and the letter of a button that is disabled would put that letter in place of the name.
class CNameField final : public QLineEdit {
    void keyPressEvent(QKeyEvent* event) override
    {
        // An ignored key event goes on to the parent widget and is not typed into the field.
        if (event->modifiers().testFlag(Qt::AltModifier))
            event->ignore();
        else
            QLineEdit::keyPressEvent(event);
    }
};

} // namespace

// The function is kept and called anew at each click on the symbol button, so the allowed
// characters may change while the control lives.
CPatternNameControl::CPatternNameControl(std::function<Vsk::CUnicodeSet()> getAllowedCharacters)
    : field_(new CNameField)
{
    QFont large = font();
    large.setPointSizeF(1.6 * large.pointSizeF());
    field_->setFont(large);
    auto* const label = new QLabel("&Reads as:");
    label->setBuddy(field_);
    auto* const symbol = new QPushButton("S&ymbol…");
    // The field keeps the focus, and with it the selection that the symbol is to replace.
    symbol->setFocusPolicy(Qt::TabFocus);
    symbol->setAutoDefault(false);
    connect(symbol, &QPushButton::clicked,
            [this, getAllowedCharacters] { InsertSymbol(getAllowedCharacters(), *field_); });

    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(label);
    row->addWidget(field_, 1);
    row->addWidget(symbol);
}

std::u16string CPatternNameControl::GetName() const
{
    return field_->text().toStdU16String();
}

void CPatternNameControl::SetName(const std::u16string& name)
{
    field_->setText(QString::fromStdU16String(name));
    Offer();
}

void CPatternNameControl::Offer()
{
    field_->setFocus();
    field_->selectAll();
}

CStyleBoxes::CStyleBoxes()
{
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins({});
    // Fills boxes_ in the order of StyleCaptions, which BoxOf relies on, so it must come before
    // the calls to exclude.
    for (size_t index = 0; index < boxes_.size(); ++index)
        row->addWidget(boxes_[index] = new QCheckBox(StyleCaptions[index].text));
    row->addStretch();

    const auto exclude = [](QCheckBox& one, QCheckBox& other) {
        // A pattern cannot be given both styles by clicking: deciding one box clears the other,
        // and taking one back to undecided does the same to both. Since clicked is not emitted by
        // setCheckState, the two connections do not set each other off.
        connect(&one, &QCheckBox::clicked, [&] {
            other.setCheckState(one.checkState() == Qt::PartiallyChecked ? Qt::PartiallyChecked : Qt::Unchecked);
        });
    };
    exclude(BoxOf(PatternStyle::Subscript), BoxOf(PatternStyle::Superscript));
    exclude(BoxOf(PatternStyle::Superscript), BoxOf(PatternStyle::Subscript));
}

QCheckBox& CStyleBoxes::BoxOf(PatternStyle style) const
{
    return *boxes_[std::ranges::find(StyleCaptions, style, &CStyleCaption::style) - StyleCaptions.begin()];
}

void CStyleBoxes::SetStyles(std::span<const CPatternStyles> patterns)
{
    for (const CStyleCaption& caption : StyleCaptions) {
        // A style that 2 of 3 patterns have gives a partly checked box. With no patterns the count
        // is 0 and equals the size as well; the test for 0 comes first, so the box is unchecked.
        const auto count = std::ranges::count_if(patterns, [&](CPatternStyles own) { return own.Has(caption.style); });
        BoxOf(caption.style)
            .setCheckState(count == 0                      ? Qt::Unchecked
                           : count == std::ssize(patterns) ? Qt::Checked
                                                           : Qt::PartiallyChecked);
    }
}

CPatternStyles CStyleBoxes::GetStyles(Qt::CheckState state) const
{
    CPatternStyles styles;
    for (const CStyleCaption& caption : StyleCaptions)
        styles.Set(caption.style, BoxOf(caption.style).checkState() == state);
    return styles;
}

} // namespace Kestrel
