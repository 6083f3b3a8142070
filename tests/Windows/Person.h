// A scripted person at the real windows, which run on Qt's offscreen platform.
#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QTimer>
#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>

#include <deque>
#include <functional>
#include <gtest/gtest.h>

namespace Kestrel {

// Done to the dialog that is in front.
using CAction = std::function<void(QDialog&)>;

template <class Widget>
Widget& Find(
    QDialog& dialog, const std::function<bool(Widget&)>& isWanted = [](Widget&) { return true; })
{
    for (QWidget* const child : dialog.findChildren<QWidget*>())
        if (auto* const widget = dynamic_cast<Widget*>(child); widget && widget->isVisible() && isWanted(*widget))
            return *widget;
    throw std::logic_error("no such control in \"" + dialog.windowTitle().toStdString() + '"');
}

inline QAbstractButton& FindButton(QDialog& dialog, const QString& caption)
{
    return Find<QAbstractButton>(dialog, [&](auto& button) { return button.text().remove('&').contains(caption); });
}

inline CAction Click(const QString& caption)
{
    return [=](QDialog& dialog) { QTest::mouseClick(&FindButton(dialog, caption), Qt::LeftButton); };
}

inline CAction Press(Qt::Key key, Qt::KeyboardModifiers modifiers = {})
{
    return [=](QDialog& dialog) {
        QTest::keyClick(dialog.focusWidget() ? dialog.focusWidget() : &dialog, key, modifiers);
    };
}

// Types the text and presses Enter.
inline CAction Enter(const QString& text)
{
    return [=](QDialog& dialog) {
        QTest::keyClicks(dialog.focusWidget(), text);
        Press(Qt::Key_Return)(dialog);
    };
}

// While it lives it does the next action whenever a dialog waits for input, and `otherwise` when none is left.
class CPerson {
public:
    explicit CPerson(std::deque<CAction> script, CAction otherwise = GiveUp)
        : script_(std::move(script)), otherwise_(std::move(otherwise))
    {
        LookSoon();
    }
    ~CPerson() { EXPECT_EQ(script_.size(), 0u) << "actions were left undone"; }

private:
    // The program would wait for ever.
    static void GiveUp(QDialog& dialog)
    {
        throw std::logic_error("nothing more was to be done in \"" + dialog.windowTitle().toStdString() + '"');
    }

    static QDialog* FindFrontDialog()
    {
        if (QWidget* const modal = QApplication::activeModalWidget())
            return qobject_cast<QDialog*>(modal);
        for (QWidget* const window : QApplication::topLevelWidgets())
            if (window->isVisible() && window->isEnabled())
                return qobject_cast<QDialog*>(window);
        return nullptr;
    }

    void LookSoon()
    {
        QTimer::singleShot(1, &lifetime_, [this] { Look(); });
    }

    void Look()
    {
        // An action that opens a dialog does not return until the next ones have closed it.
        LookSoon();
        if (QDialog* const dialog = FindFrontDialog()) {
            const CAction action = script_.empty() ? otherwise_ : script_.front();
            if (!script_.empty())
                script_.pop_front();
            action(*dialog);
        }
    }

    QObject lifetime_;
    std::deque<CAction> script_;
    CAction otherwise_;
};

} // namespace Kestrel
