// A table of characters. Each row is an aligned run of code points, and runs without any that is offered are left out.
#pragma once

#include <Kestrel/UnicodeSet.h>

#include <QTableView>

#include <functional>
#include <optional>

namespace Kestrel {

class CSymbolGrid final : public QTableView {
public:
    explicit CSymbolGrid(Vsk::CUnicodeSet offered);

    // Called when the focus moves to another cell.
    std::function<void()> onFocusChanged;

    // Empty when no cell has the focus. The character need not be one that is offered.
    std::optional<char16_t> GetFocusChar() const;
    std::optional<char16_t> GetSelectedChar() const;
    // Leaves the selection as it is.
    void SetFocusChar(char16_t character, ScrollHint hint = EnsureVisible);
    // Also moves the focus there.
    void SelectChar(char16_t character);

    void keyboardSearch(const QString& typed) override;

private:
    class CModel;

    // Leaves the selection as it is.
    void FocusCell(const QModelIndex& cell);
    void keyPressEvent(QKeyEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void currentChanged(const QModelIndex& current, const QModelIndex& previous) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;

    CModel* model_;
};

} // namespace Kestrel
