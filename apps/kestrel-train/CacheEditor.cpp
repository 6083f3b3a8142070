/*
 * Shows the taught patterns as pictures or as a table, two views over one model and one selection
 * model, so a selection made in one holds in the other. Buttons, keys and double clicks turn that
 * selection into rows of list_ and act on the patterns behind them. A name typed in a view takes a
 * longer way: the model hands it to onNameEdited, and Rename sets it once the view is done. The
 * views must be set up before the tool row, whose buttons listen to the shared selection model.
 */
#include "CacheEditor.h"

#include "MessageBoxes.h"
#include "PatternPropertiesDialog.h"
#include "Training/WindowSettings.h"

#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QKeyEvent>
#include <QListView>
#include <QMessageBox>
#include <QPushButton>
#include <QRadioButton>
#include <QStackedWidget>
#include <QTimer>
#include <QTreeView>

#include <set>

namespace Kestrel {

CCacheEditor::CCacheEditor(IUserPattern& patterns, const QString& fileName)
    : list_(patterns), views_(new QStackedWidget), icons_(new QListView), report_(new QTreeView)
{
    setWindowTitle("Taught letters in " + fileName);
    SetUpViews();
    // A refusal shows a message, which must wait until the view has closed its field.
    list_.onNameEdited = [this](int row, const QString& name) {
        // The lambda copies the row and the name, because the caller's string may be gone when it
        // runs. With this as the context, the call is dropped if the dialog is destroyed first.
        QTimer::singleShot(0, this, [=, this] { Rename(row, name); });
    };
    // The pattern that has the focus stays in sight when the rows are sorted.
    connect(&list_, &QAbstractItemModel::layoutChanged, this,
            [this] { CurrentView().scrollTo(CurrentView().currentIndex()); });
    auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);

    auto* const column = new QVBoxLayout(this);
    column->addLayout(CreateToolRow());
    column->addWidget(views_, 1);
    column->addWidget(buttons);
    // The same setting decides which radio button CreateToolRow checks, so the button and the
    // shown view agree from the start.
    ShowView(PatternsIsReportView.Get() ? static_cast<QAbstractItemView&>(*report_) : *icons_);
    resize(QSize(42, 28) * fontMetrics().height());
}

void CCacheEditor::SetUpViews()
{
    for (QAbstractItemView* const view : std::initializer_list<QAbstractItemView*>{ icons_, report_ }) {
        views_->addWidget(view);
        view->setModel(&list_);
        view->setSelectionMode(QAbstractItemView::ExtendedSelection);
        view->setSelectionBehavior(QAbstractItemView::SelectRows);
        // Double clicks are left out of the triggers because they open the properties instead.
        view->setEditTriggers(QAbstractItemView::EditKeyPressed | QAbstractItemView::SelectedClicked);
        connect(view, &QAbstractItemView::doubleClicked, [this] { EditProperties(); });
    }
    // Must follow setModel, which gives each view a selection model of its own. From here on the
    // one of the pictures serves both, so GetSelectedRows need not know which view is shown.
    report_->setSelectionModel(icons_->selectionModel());
    // NoUpdate moves the focus without selecting anything, which fits the commands that start out
    // disabled. In an empty list the index is invalid and no pattern gets the focus.
    icons_->selectionModel()->setCurrentIndex(list_.index(0, 0), QItemSelectionModel::NoUpdate);

    const int lineHeight = fontMetrics().height();
    const QSize picture(CPatternsList::PictureSide, CPatternsList::PictureSide);
    icons_->setViewMode(QListView::IconMode);
    icons_->setMovement(QListView::Static);
    icons_->setResizeMode(QListView::Adjust);
    icons_->setIconSize(picture);
    // One line height of extra width keeps the pictures apart, and two of extra height leave room
    // for the name below.
    icons_->setGridSize(picture + QSize(1, 2) * lineHeight);

    report_->setRootIsDecorated(false);
    report_->setUniformRowHeights(true);
    report_->setIconSize(QSize(2, 2) * lineHeight);
    report_->header()->setSectionResizeMode(QHeaderView::Stretch);
    // Turning sorting on sorts at once by the header's indicator, so the indicator is put on
    // ascending names first.
    report_->sortByColumn(CPatternsList::NameColumn, Qt::AscendingOrder);
    report_->setSortingEnabled(true);
}

QLayout* CCacheEditor::CreateToolRow()
{
    auto* const row = new QHBoxLayout;
    const auto addViewButton = [&](const char* caption, QAbstractItemView* view, bool isShown) {
        auto* const button = new QRadioButton(caption);
        button->setChecked(isShown);
        // Only a click by the person emits clicked, so setChecked above does not call ShowView
        // while the dialog is still being built.
        connect(
            button, &QRadioButton::clicked, [this, view] { ShowView(*view); });
        row->addWidget(button);
    };
    const auto addCommand = [&](const char* caption, void (CCacheEditor::*command)()) {
        auto* const button = new QPushButton(caption);
        // Push buttons in a dialog are auto-default unless told otherwise, and Enter would then
        // press the one that has the focus.
        button->setAutoDefault(false);
        button->setEnabled(false);
        connect(button, &QPushButton::clicked, this, command);
        connect(icons_->selectionModel(), &QItemSelectionModel::selectionChanged, button,
                [this, button] { button->setEnabled(!GetSelectedRows().empty()); });
        row->addWidget(button);
    };
    addViewButton("P&ictures", icons_, !PatternsIsReportView.Get());
    addViewButton("&Table", report_, PatternsIsReportView.Get());
    row->addStretch();
    addCommand("&Properties…", &CCacheEditor::EditProperties);
    addCommand("&Delete", &CCacheEditor::DeleteSelection);
    return row;
}

QAbstractItemView& CCacheEditor::CurrentView() const
{
    // The cast holds because SetUpViews puts nothing but item views in the stack.
    return static_cast<QAbstractItemView&>(*views_->currentWidget());
}

std::vector<int> CCacheEditor::GetSelectedRows() const
{
    // Whole rows are selected, so each one yields a cell per column, and the set folds these into
    // one number. Selected cells in rows 2 and 5 come out as { 5, 2 }.
    std::set<int> rows;
    for (const QModelIndex& cell : icons_->selectionModel()->selectedIndexes())
        rows.insert(cell.row());
    return { rows.rbegin(), rows.rend() };
}

void CCacheEditor::ShowView(QAbstractItemView& view)
{
    views_->setCurrentWidget(&view);
    // The pictures show only the first column, which must therefore have the focus.
    view.selectionModel()->setCurrentIndex(view.currentIndex().siblingAtColumn(CPatternsList::NameColumn),
                                           QItemSelectionModel::NoUpdate);
    view.setFocus();
}

void CCacheEditor::keyPressEvent(QKeyEvent* event)
{
    // While a name is being typed the focus is in its field and not in the view, so Delete and
    // Enter there do not touch the patterns. Keys that are not handled here go to QDialog, which
    // keeps Enter for its default button and Esc for Cancel.
    const bool isOnSelection = focusWidget() == &CurrentView() && !GetSelectedRows().empty();
    if (isOnSelection && event->key() == Qt::Key_Delete)
        DeleteSelection();
    else if (isOnSelection && (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter))
        EditProperties();
    else
        QDialog::keyPressEvent(event);
}

void CCacheEditor::Rename(int row, const QString& name)
{
    IUserPatternItem& item = *list_.ItemAt(row);
    CMessageBoxes messages(*this);
    // A name that was left as it was ends here, before SetName can raise a message or a question
    // about it.
    if (name.toStdU16String() == item.GetName())
        return;
    // An empty name is turned down without a message, a refused one after whatever SetName had to
    // say. Both open the field again on the same row.
    if (!name.isEmpty() && item.SetName(name.toStdU16String(), &messages))
        list_.Refresh();
    else
        CurrentView().edit(list_.index(row, CPatternsList::NameColumn));
}

void CCacheEditor::DeleteSelection()
{
    const std::vector<int> rows = GetSelectedRows();
    const QString question =
        rows.size() == 1 ? QString("Delete this pattern?") : QString("Delete these %1 patterns?").arg(rows.size());
    // The rows run from last to first, so a removal does not shift those still to come. With { 5,
    // 2 }, removing 5 leaves 2 in place; the other way round, row 5 would have become row 4.
    if (QMessageBox::question(this, windowTitle(), question) == QMessageBox::Yes)
        for (const int row : rows)
            list_.Remove(row);
    // A click on the button took the focus from the view, and keyPressEvent serves the selection
    // only while the view has it.
    CurrentView().setFocus();
}

void CCacheEditor::EditProperties()
{
    std::vector<Vsk::CPtr<IUserPatternItem>> items;
    for (const int row : GetSelectedRows())
        items.push_back(list_.ItemAt(row));
    // The dialog must be given at least one item. Names and styles are also what the rows are
    // sorted by, so the list is refreshed after OK.
    if (!items.empty() && CPatternPropertiesDialog(std::move(items), this).exec() == Accepted)
        list_.Refresh();
}

void CCacheEditor::accept()
{
    // Only OK stores the choice of view; after Cancel the next editor opens in the view stored
    // before.
    PatternsIsReportView.Set(&CurrentView() == report_);
    QDialog::accept();
}

} // namespace Kestrel
