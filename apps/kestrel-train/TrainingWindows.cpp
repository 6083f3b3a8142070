#include "TrainingWindows.h"

#include "CacheEditor.h"
#include "MessageBoxes.h"
#include "TeachCacheDialog.h"

#include <Kestrel/RecognizerSession.h>

#include <QCoreApplication>

namespace Kestrel {

CTrainingWindows::CTrainingWindows() : dialog_(std::make_unique<CTeachCacheDialog>()) {}

CTrainingWindows::~CTrainingWindows() = default;

void CTrainingWindows::Tell(TrainingMessage message)
{
    CMessageBoxes(*dialog_).Tell(message);
}

bool CTrainingWindows::Ask(TrainingQuestion question, const std::string& subject)
{
    return CMessageBoxes(*dialog_).Ask(question, subject);
}

void CTrainingWindows::OpenTrainingDialog()
{
    dialog_->show();
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
}

void CTrainingWindows::CloseTrainingDialog() noexcept
{
    dialog_->hide();
}

TrainingAnswer CTrainingWindows::RunStep(ITeacherInformation& teacher, bool canGoBack)
{
    return dialog_->RunStep(teacher, canGoBack);
}

void EditUserPatternsFile(const std::string& path)
{
    InitializeModule();
    const auto patterns = Vsk::CreateObject<IUserPattern>(IUserPattern::ClassName);
    const auto isModified = [&] { return (patterns->GetAttributes() & IUserPattern::Modified) != 0; };
    // What was learned while reading is not shown, but stays in the file.
    patterns->Load(path, PatternFileFlag::WithLearned);

    CCacheEditor editor(*patterns, QString::fromStdString(path));
    if (isModified() && !CMessageBoxes(editor).Ask(TrainingQuestion::SaveConverted, path))
        return;
    if (patterns->Edit([&] { return editor.exec() == QDialog::Accepted; }) && isModified())
        patterns->Save(path, PatternFileFlag::WithLearned);
}

} // namespace Kestrel
