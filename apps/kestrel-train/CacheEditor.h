// The editor of a set of taught letters. It changes the set at once, so run it inside IUserPattern::Edit.
#pragma once

#include "PatternsList.h"

#include <QDialog>

class QAbstractItemView;
class QListView;
class QStackedWidget;
class QTreeView;

namespace Kestrel {

class CCacheEditor final : public QDialog {
public:
    CCacheEditor(IUserPattern& patterns, const QString& fileName);

    void accept() override;

private:
    void keyPressEvent(QKeyEvent* event) override;

    void SetUpViews();
    QLayout* CreateToolRow();
    QAbstractItemView& CurrentView() const;
    // In descending order.
    std::vector<int> GetSelectedRows() const;

    void ShowView(QAbstractItemView& view);
    void Rename(int row, const QString& name);
    void DeleteSelection();
    void EditProperties();

    CPatternsList list_;
    QStackedWidget* views_;
    QListView* icons_;
    QTreeView* report_;
};

} // namespace Kestrel
