/*
 * Edits one pattern or several and writes to them only on OK. The constructor loads the controls
 * from the items; accept writes the name first, so that a refused name keeps the dialog open
 * before any style has changed. Then it writes the styles that are decided, and leaves each
 * undecided one as every pattern has it.
 */
#include "PatternPropertiesDialog.h"

#include "MessageBoxes.h"
#include "PatternControls.h"
#include "Pictures.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QVBoxLayout>

namespace Kestrel {

CPatternPropertiesDialog::CPatternPropertiesDialog(std::vector<Vsk::CPtr<IUserPatternItem>> items, QWidget* parent)
    : QDialog(parent),
      items_(std::move(items)),
      name_(new CPatternNameControl(GetPatternNameCharacters)),
      styles_(new CStyleBoxes)
{
    setWindowTitle("Pattern properties");
    auto* const picture = new QLabel;
    picture->setAlignment(Qt::AlignCenter);
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* const column = new QVBoxLayout(this);
    column->addWidget(picture, 1);
    column->addWidget(name_);
    column->addWidget(styles_);
    column->addWidget(buttons);

    std::vector<CPatternStyles> styles;
    for (const Vsk::CPtr<IUserPatternItem>& item : items_)
        styles.push_back(item->GetStyleFlags());
    styles_->SetStyles(styles);
    if (items_.size() == 1) {
        picture->setPixmap(DrawPattern(*items_.front(), 8 * fontMetrics().height()));
        name_->SetName(items_.front()->GetName());
    } else {
        picture->setText(QString("%1 patterns are selected.").arg(items_.size()));
        // Several patterns have no common name to edit, and accept skips ApplyName for them.
        name_->setEnabled(false);
    }
}

void CPatternPropertiesDialog::accept()
{
    if (items_.size() == 1 && !ApplyName())
        return name_->Offer();
    const CPatternStyles checked = styles_->GetStyles(Qt::Checked);
    // An undecided box is in neither set and so drops out of the mask. With bold checked, italic
    // undecided and the rest unchecked, a pattern that is bold and italic already matches and is
    // not written to.
    const CPatternStyles decided = checked | styles_->GetStyles(Qt::Unchecked);
    for (const Vsk::CPtr<IUserPatternItem>& item : items_)
        if ((item->GetStyleFlags() & decided) != checked)
            item->SetStyleFlags(checked, decided);
    QDialog::accept();
}

bool CPatternPropertiesDialog::ApplyName()
{
    CMessageBoxes messages(*this);
    const std::u16string name = name_->GetName();
    // An unchanged name passes without SetName, so its questions are not asked again. An empty one
    // fails without a message.
    return name == items_.front()->GetName() || (!name.empty() && items_.front()->SetName(name, &messages));
}

} // namespace Kestrel
