#include "SymbolGrid.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QScrollBar>

#include <algorithm>
#include <bit>

namespace Kestrel {

class CSymbolGrid::CModel final : public QAbstractTableModel {
public:
    CModel(Vsk::CUnicodeSet offered, QObject* parent) : QAbstractTableModel(parent), offered_(std::move(offered)) {}

    void SetColumnCount(int count)
    {
        beginResetModel();
        columnCount_ = count;
        rowStarts_.clear();
        for (const char16_t character : offered_)
            if (rowStarts_.empty() || rowStarts_.back() != RowStartOf(character))
                rowStarts_.push_back(RowStartOf(character));
        endResetModel();
    }

    char16_t CharacterAt(const QModelIndex& cell) const
    {
        return static_cast<char16_t>(rowStarts_[cell.row()] + cell.column());
    }

    // Invalid unless it is in a row.
    QModelIndex Find(char16_t character) const
    {
        const auto row = std::ranges::find(rowStarts_, RowStartOf(character));
        return index(static_cast<int>(row - rowStarts_.begin()), character % columnCount_);
    }

    int rowCount(const QModelIndex& = {}) const override { return static_cast<int>(rowStarts_.size()); }
    int columnCount(const QModelIndex& = {}) const override { return columnCount_; }

    Qt::ItemFlags flags(const QModelIndex& cell) const override
    {
        return Qt::ItemFlags(Qt::ItemIsEnabled).setFlag(Qt::ItemIsSelectable, IsOffered(cell));
    }

    QVariant data(const QModelIndex& cell, int role) const override
    {
        if (role == Qt::DisplayRole && IsOffered(cell))
            return QString(QChar(CharacterAt(cell)));
        return role == Qt::TextAlignmentRole ? QVariant(Qt::AlignCenter) : QVariant();
    }

    bool IsOffered(const QModelIndex& cell) const { return cell.isValid() && offered_.Has(CharacterAt(cell)); }

private:
    int RowStartOf(char16_t character) const { return character - character % columnCount_; }

    Vsk::CUnicodeSet offered_;
    int columnCount_ = 1;
    std::vector<int> rowStarts_;
};

CSymbolGrid::CSymbolGrid(Vsk::CUnicodeSet offered) : model_(new CModel(std::move(offered), this))
{
    constexpr int RowPadding = 3;
    QFont large = font();
    large.setPointSizeF(1.4 * large.pointSizeF());
    setFont(large);

    model_->SetColumnCount(16);
    setModel(model_);
    setSelectionMode(SingleSelection);
    setTabKeyNavigation(false);
    setTextElideMode(Qt::ElideNone);
    for (QHeaderView* const header : { horizontalHeader(), verticalHeader() }) {
        header->hide();
        header->setMinimumSectionSize(1);
    }
    horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + RowPadding);

    setMouseTracking(true);
    connect(this, &QTableView::entered, this, &CSymbolGrid::FocusCell);
}

std::optional<char16_t> CSymbolGrid::GetFocusChar() const
{
    return currentIndex().isValid() ? std::optional(model_->CharacterAt(currentIndex())) : std::nullopt;
}

std::optional<char16_t> CSymbolGrid::GetSelectedChar() const
{
    const QModelIndexList selected = selectedIndexes();
    return selected.empty() ? std::nullopt : std::optional(model_->CharacterAt(selected.front()));
}

void CSymbolGrid::SetFocusChar(char16_t character, ScrollHint hint)
{
    FocusCell(model_->Find(character));
    scrollTo(currentIndex(), hint);
}

void CSymbolGrid::SelectChar(char16_t character)
{
    SetFocusChar(character);
    selectionModel()->select(currentIndex(), QItemSelectionModel::ClearAndSelect);
}

void CSymbolGrid::FocusCell(const QModelIndex& cell)
{
    selectionModel()->setCurrentIndex(cell, QItemSelectionModel::NoUpdate);
}

void CSymbolGrid::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    if (key != Qt::Key_Space && key != Qt::Key_Insert && key != Qt::Key_Delete) {
        QTableView::keyPressEvent(event);
        return;
    }
    const bool selects = key == Qt::Key_Space ? !selectionModel()->isSelected(currentIndex()) : key == Qt::Key_Insert;
    selectionModel()->select(currentIndex(),
                             selects ? QItemSelectionModel::ClearAndSelect : QItemSelectionModel::Deselect);
    if (key != Qt::Key_Space)
        FocusCell(moveCursor(MoveRight, {}));
}

void CSymbolGrid::keyboardSearch(const QString& typed)
{
    if (typed.size() == 1 && model_->IsOffered(model_->Find(typed.front().unicode())))
        SelectChar(typed.front().unicode());
}

// The columns are a power of two, so that rows begin where Unicode blocks do.
void CSymbolGrid::resizeEvent(QResizeEvent* event)
{
    const int room = width() - 2 * frameWidth() - verticalScrollBar()->sizeHint().width();
    const int narrowestColumn = verticalHeader()->defaultSectionSize() * 4 / 3;
    const auto count = static_cast<int>(std::bit_floor<unsigned>(std::max(1, room / narrowestColumn)));
    if (count != model_->columnCount()) {
        const std::optional<char16_t> focus = GetFocusChar();
        const std::optional<char16_t> selected = GetSelectedChar();
        model_->SetColumnCount(count);
        if (selected)
            SelectChar(*selected);
        if (focus)
            FocusCell(model_->Find(*focus));
    }
    QTableView::resizeEvent(event);
}

void CSymbolGrid::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QTableView::currentChanged(current, previous);
    if (onFocusChanged)
        onFocusChanged();
}

// Left and Right go on in the next row, as in a text.
QModelIndex CSymbolGrid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers)
{
    return QTableView::moveCursor(action == MoveLeft    ? MovePrevious
                                  : action == MoveRight ? MoveNext
                                                        : action,
                                  modifiers);
}

} // namespace Kestrel
