#include "TeachCacheDialog.h"

#include "PatternControls.h"
#include "Pictures.h"
#include "TrainingImageView.h"

#include <QBoxLayout>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QScopeGuard>

namespace Kestrel {

CTeachCacheDialog::CTeachCacheDialog()
    : view_(new CTrainingImageView),
      name_(new CPatternNameControl([this] { return teacher_->GetAllowedCharacters(); })),
      styles_(new CStyleBoxes),
      fileName_(new QLabel)
{
    setWindowTitle("Teach letters");
    fileName_->setTextFormat(Qt::PlainText);
    fileName_->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    view_->onSelectionChanged = [this](const CRect& rect) {
        DuringStep([&] {
            teacher_->SetSelectionRect(rect);
            ShowSelection();
        });
    };

    auto* const column = new QVBoxLayout(this);
    column->addWidget(view_, 1);
    column->addLayout(CreateSelectionRow());
    column->addWidget(name_);
    column->addWidget(styles_);
    column->addLayout(CreateAnswerRow());
    setEnabled(false);
}

QLayout* CTeachCacheDialog::CreateSelectionRow()
{
    previous_ = CreateButton("◀ &Narrower", "Take less of the word into the frame", [this] {
        teacher_->SelectPrevious();
        ShowSelection();
    });
    next_ = CreateButton("&Wider ▶", "Take more of the word into the frame", [this] {
        teacher_->SelectNext();
        ShowSelection();
    });
    auto* const row = new QHBoxLayout;
    row->addWidget(new QLabel("Fit the frame to one letter, or to several that touch. Type it and press Enter."), 1);
    row->addWidget(previous_);
    row->addWidget(next_);
    return row;
}

QLayout* CTeachCacheDialog::CreateAnswerRow()
{
    back_ = CreateButton(
        "&Back", "Take back the last answer in this word", [this] { Answer(TrainingAnswer::Back); });
    QPushButton* const train = CreateButton("&Teach", "Read this shape so from now on", [this] { Train(); });
    train->setDefault(true);

    auto* const row = new QHBoxLayout;
    row->addWidget(fileName_, 1);
    row->addWidget(back_);
    row->addWidget(CreateButton("&Skip", "The frame holds one character, but learn nothing from it",
                                [this] { Answer(TrainingAnswer::Skip); }));
    row->addWidget(train);
    row->addWidget(CreateButton("Stop", "Read the rest without asking", [this] { AskToStop(); }));
    return row;
}

QPushButton* CTeachCacheDialog::CreateButton(const QString& caption, const QString& tip, std::function<void()> action)
{
    auto* const button = new QPushButton(caption);
    button->setToolTip(tip);
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, [this, action = std::move(action)] { DuringStep(action); });
    return button;
}

TrainingAnswer CTeachCacheDialog::RunStep(ITeacherInformation& teacher, bool canGoBack)
{
    VSK_ASSERT(!teacher_);
    const auto endStep = qScopeGuard([this] {
        teacher_ = nullptr;
        view_->Clear();
        name_->SetName({});
        fileName_->clear();
        setEnabled(false);
    });
    teacher_ = &teacher;
    setEnabled(true);
    back_->setEnabled(canGoBack);
    fileName_->setText("Patterns: " + QString::fromStdString(teacher.GetPatternSetName()));
    ShowSelection();

    const int answer = step_.exec();
    if (failure_)
        std::rethrow_exception(std::exchange(failure_, nullptr));
    // The loop also ends when the program is told to end.
    return answer < 0 ? TrainingAnswer::StopAndSave : static_cast<TrainingAnswer>(answer);
}

// An exception must not pass through Qt, so it ends the step and is thrown from there.
void CTeachCacheDialog::DuringStep(const std::function<void()>& action)
{
    try {
        if (teacher_)
            action();
    } catch (...) {
        failure_ = std::current_exception();
        step_.exit();
    }
}

void CTeachCacheDialog::ShowSelection()
{
    const CPatternStyles styles = teacher_->GetStyleFlags();
    view_->SetImage(ToImage(teacher_->CreateImageBitmap()), teacher_->GetSelectionRect(), teacher_->GetAllowedRect());
    previous_->setEnabled(teacher_->HasPrevious());
    next_->setEnabled(teacher_->HasNext());
    styles_->SetStyles({ &styles, 1 });
    name_->SetName(teacher_->GetName());
}

void CTeachCacheDialog::Train()
{
    teacher_->SetStyleFlags(styles_->GetStyles(Qt::Checked));
    if (teacher_->SetName(name_->GetName()))
        Answer(TrainingAnswer::Train);
    else
        name_->Offer();
}

void CTeachCacheDialog::reject()
{
    if (!view_->CancelDrag())
        DuringStep([this] { AskToStop(); });
}

void CTeachCacheDialog::AskToStop()
{
    const auto choice =
        QMessageBox::question(this, windowTitle(), "The rest will be read without asking. Save what you have taught?",
                              QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::Yes);
    if (choice != QMessageBox::Cancel)
        Answer(choice == QMessageBox::No ? TrainingAnswer::StopAndDiscard : TrainingAnswer::StopAndSave);
}

} // namespace Kestrel
