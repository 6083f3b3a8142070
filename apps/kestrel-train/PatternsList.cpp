/*
 * Offers the taught patterns to Qt's views as a table, with the name and picture in the first
 * column and a check box for each style after it. The order of items_ is the order of the rows,
 * and whatever changes it tells the views before and after, so that selection and focus follow the
 * patterns. A style is written to its pattern at once, but a new name is only passed to
 * onNameEdited, whose owner decides on it.
 */
#include "PatternsList.h"

#include "PatternControls.h"
#include "Pictures.h"

#include <algorithm>

namespace Kestrel {
namespace {

const CStyleCaption& StyleOfColumn(int column)
{
    // Column 1 is the first caption and column 4 the last. The name column has no style, and at()
    // throws for it.
    return StyleCaptions.at(column - 1);
}

} // namespace

CPatternsList::CPatternsList(IUserPattern& patterns) : patterns_(patterns), items_(patterns.GetItems())
{
    // Patterns that were not taught are only left out of the rows; they stay in patterns_.
    std::erase_if(items_, [](const auto& item) { return !item->IsTaught(); });
    Refresh();
}

void CPatternsList::Remove(int row)
{
    beginRemoveRows({}, row, row);
    // The item is reached through items_, so its row is erased only after the set has let it go.
    patterns_.RemoveItem(*items_[row]);
    items_.erase(items_.begin() + row);
    endRemoveRows();
}

int CPatternsList::rowCount(const QModelIndex& parent) const
{
    // Rows have no children. Without this the tree view would find the whole list again under each
    // row.
    return parent.isValid() ? 0 : static_cast<int>(items_.size());
}

int CPatternsList::columnCount(const QModelIndex&) const
{
    return 1 + StyleCaptions.size();
}

QVariant CPatternsList::headerData(int column, Qt::Orientation, int role) const
{
    if (role != Qt::DisplayRole)
        return {};
    return column == NameColumn ? QString("Name") : QString(StyleOfColumn(column).text).remove('&');
}

Qt::ItemFlags CPatternsList::flags(const QModelIndex& cell) const
{
    return QAbstractTableModel::flags(cell)
           | (cell.column() == NameColumn ? Qt::ItemIsEditable : Qt::ItemIsUserCheckable);
}

QVariant CPatternsList::data(const QModelIndex& cell, int role) const
{
    const IUserPatternItem& item = *items_.at(cell.row());
    if (cell.column() != NameColumn) {
        const bool isSet = item.GetStyleFlags().Has(StyleOfColumn(cell.column()).style);
        return role == Qt::CheckStateRole ? QVariant(isSet ? Qt::Checked : Qt::Unchecked) : QVariant();
    }
    if (role == Qt::DisplayRole || role == Qt::EditRole)
        return QString::fromStdU16String(item.GetName());
    return role == Qt::DecorationRole ? QVariant(GetPicture(item)) : QVariant();
}

QIcon CPatternsList::GetPicture(const IUserPatternItem& item) const
{
    // Drawn when a view first asks for it. The key is the id and not the row, since sorting and
    // removal shift the rows.
    if (!pictures_.contains(item.GetId()))
        pictures_.insert(item.GetId(), new QIcon(DrawPattern(item, PictureSide)));
    return *pictures_[item.GetId()];
}

bool CPatternsList::setData(const QModelIndex& cell, const QVariant& value, int)
{
    if (cell.column() == NameColumn) {
        onNameEdited(cell.row(), value.toString());
        // False tells the view that nothing has changed yet, as the rename is still to be decided.
        // onNameEdited must be set before a name can be edited.
        return false;
    }
    const PatternStyle style = StyleOfColumn(cell.column()).style;
    // The second argument limits the change to this one style.
    items_[cell.row()]->SetStyleFlags(CPatternStyles().Set(style, value.toInt() == Qt::Checked), style);
    emit dataChanged(cell.siblingAtColumn(NameColumn), cell.siblingAtColumn(columnCount() - 1));
    return true;
}

bool CPatternsList::IsBefore(const IUserPatternItem& first, const IUserPatternItem& second) const
{
    const auto byName = first.GetName() <=> second.GetName();
    auto byColumn = byName;
    if (sortColumn_ != NameColumn) {
        const PatternStyle style = StyleOfColumn(sortColumn_).style;
        // The operands are swapped so that patterns with the style come first in ascending order.
        byColumn = second.GetStyleFlags().Has(style) <=> first.GetStyleFlags().Has(style);
    }
    if (byColumn != 0)
        return (byColumn < 0) == (sortOrder_ == Qt::AscendingOrder);
    return byName != 0 ? byName < 0 : first.GetId() > second.GetId();
}

void CPatternsList::sort(int column, Qt::SortOrder order)
{
    sortColumn_ = column;
    sortOrder_ = order;
    // Must come before the rows move, as selection models take note of their cells on this signal.
    emit layoutAboutToBeChanged();
    const std::vector<Vsk::CPtr<IUserPatternItem>> before = items_;
    std::ranges::sort(items_, [this](const auto& first, const auto& second) { return IsBefore(*first, *second); });

    const QModelIndexList held = persistentIndexList();
    QModelIndexList moved;
    for (const QModelIndex& cell : held) {
        // The copy made before sorting tells which pattern an old row held. If that of row 0 is
        // now in row 2, the persistent index moves from 0 to 2, and selection and focus stay with
        // the pattern.
        const auto row = std::ranges::find(items_, before[cell.row()]) - items_.begin();
        moved.push_back(index(static_cast<int>(row), cell.column()));
    }
    changePersistentIndexList(held, moved);
    emit layoutChanged();
}

} // namespace Kestrel
