// The taught patterns of a set as rows for Qt's views: the picture and the name, then a check box for each style.
#pragma once

#include <Kestrel/UserPattern.h>

#include <QAbstractTableModel>
#include <QCache>
#include <QIcon>

namespace Kestrel {

class CPatternsList final : public QAbstractTableModel {
public:
    static constexpr int NameColumn = 0;
    static constexpr int PictureSide = 64;

    explicit CPatternsList(IUserPattern& patterns);

    // Called when a name was typed into a row. The model does not take it by itself.
    std::function<void(int row, const QString& name)> onNameEdited;

    const Vsk::CPtr<IUserPatternItem>& ItemAt(int row) const { return items_[row]; }
    void Remove(int row);
    // After the items have changed. The selection stays with its items.
    void Refresh() { sort(sortColumn_, sortOrder_); }

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant headerData(int column, Qt::Orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& cell) const override;
    QVariant data(const QModelIndex& cell, int role) const override;
    bool setData(const QModelIndex& cell, const QVariant& value, int role) override;
    void sort(int column, Qt::SortOrder order) override;

private:
    bool IsBefore(const IUserPatternItem& first, const IUserPatternItem& second) const;
    QIcon GetPicture(const IUserPatternItem& item) const;

    IUserPattern& patterns_;
    std::vector<Vsk::CPtr<IUserPatternItem>> items_;
    int sortColumn_ = NameColumn;
    Qt::SortOrder sortOrder_ = Qt::AscendingOrder;
    // By item id. They are drawn as they are needed, and only the latest are kept.
    mutable QCache<int, QIcon> pictures_{ 64 };
};

} // namespace Kestrel
