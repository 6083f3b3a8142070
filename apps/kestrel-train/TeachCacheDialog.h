// The training dialog. It stays on the screen while a page is read, and takes input only during a step.
#pragma once

#include <Kestrel/Training.h>

#include <QDialog>
#include <QEventLoop>

#include <exception>
#include <functional>

class QLabel;

namespace Kestrel {

class CPatternNameControl;
class CStyleBoxes;
class CTrainingImageView;

class CTeachCacheDialog final : public QDialog {
public:
    CTeachCacheDialog();

    TrainingAnswer RunStep(ITeacherInformation& teacher, bool canGoBack);

    // Escape and the close box: asks whether to stop.
    void reject() override;

private:
    QLayout* CreateSelectionRow();
    QLayout* CreateAnswerRow();
    QPushButton* CreateButton(const QString& caption, const QString& tip, std::function<void()> action);

    void DuringStep(const std::function<void()>& action);
    void ShowSelection();
    void Train();
    void AskToStop();
    void Answer(TrainingAnswer answer) { step_.exit(static_cast<int>(answer)); }

    CTrainingImageView* view_;
    CPatternNameControl* name_;
    CStyleBoxes* styles_;
    QLabel* fileName_;
    QPushButton* previous_ = nullptr;
    QPushButton* next_ = nullptr;
    QPushButton* back_ = nullptr;

    // Null between steps.
    ITeacherInformation* teacher_ = nullptr;
    QEventLoop step_;
    std::exception_ptr failure_;
};

} // namespace Kestrel
