// The name and the styles of one pattern, or the styles of several. OK writes them to the patterns.
#pragma once

#include <Kestrel/UserPattern.h>

#include <QDialog>

namespace Kestrel {

class CPatternNameControl;
class CStyleBoxes;

class CPatternPropertiesDialog final : public QDialog {
public:
    // There must be an item.
    CPatternPropertiesDialog(std::vector<Vsk::CPtr<IUserPatternItem>> items, QWidget* parent);

    void accept() override;

private:
    bool ApplyName();

    std::vector<Vsk::CPtr<IUserPatternItem>> items_;
    CPatternNameControl* name_;
    CStyleBoxes* styles_;
};

} // namespace Kestrel
