/*
 * Tracks the state of training and keeps the host's dialog in line with it: open for Training and
 * Idle, closed for Closed and Stopped. Train hands control to the host for one step; changes of
 * state that arrive meanwhile are only noted, and LeaveStep applies the last of them. Once
 * Stopped, only Closed is accepted, so a new parameter set cannot resume the teaching before that.
 */
#include "Training/TrainingManager.h"

#include "Graphemes/Languages/ActiveParams.h"
#include "Training/TeacherInformation.h"
#include "Training/WindowSettings.h" // registers them

namespace Kestrel {

using enum TrainingState;

void CTrainingManager::SetHost(ITrainingHost* host)
{
    VSK_ASSERT(state_ != InStep);
    // Comes before the new host is stored, so that the dialog is closed by the host that opened
    // it.
    SetState(Closed);
    host_ = host;
}

void CTrainingManager::PrepareTraining(const CRecognizerParams& params, bool hasUserPatternCache)
{
    if (host_ && hasUserPatternCache && params.flags.Has(ParamsFlag::TrainUserPatterns)
        && !params.userPatternsFile.empty())
        SetState(Training);
    else if (state_ != Closed)
        SetState(Idle);
}

void CTrainingManager::SetState(TrainingState state)
{
    VSK_ASSERT(state != InStep);
    if (state_ == InStep) {
        pendingState_ = state;
    } else if (state_ != Stopped || state == Closed) {
        if (state == Training || state == Idle)
            OpenTrainingDialog();
        else
            CloseTrainingDialog();
        state_ = state;
    }
}

TrainingAnswer CTrainingManager::Train(CTeacherInformation& teacher, bool canGoBack)
{
    VSK_ASSERT(IsTraining());
    state_ = InStep;
    pendingState_ = Training;
    TrainingAnswer answer;
    try {
        answer = host_->RunStep(teacher, canGoBack);
    } catch (...) {
        // Without this, an exception would leave the state at InStep, and later changes would only
        // be noted.
        LeaveStep();
        throw;
    }
    if (answer == TrainingAnswer::StopAndSave || answer == TrainingAnswer::StopAndDiscard) {
        savesPatterns_ = answer == TrainingAnswer::StopAndSave;
        SetState(Stopped);
    }
    lastStyles_ = teacher.GetStyleFlags();
    LeaveStep();
    return answer;
}

void CTrainingManager::LeaveStep()
{
    // SetState would merely note the change again if the state were still InStep.
    state_ = Training;
    SetState(pendingState_);
    Vsk::Current<CActiveParams>().isTraining = IsTraining();
}

std::unique_ptr<CImageSplitter> CTrainingManager::CreateSplitter(CLineBoundsIterator cut, int baseRow,
                                                                 CLineFragment& fragment)
{
    return std::make_unique<CTeachImageSplitter>(std::move(cut), baseRow, fragment, *this);
}

void CTrainingManager::OpenTrainingDialog()
{
    VSK_ASSERT(host_);
    if (!isDialogOpen_)
        host_->OpenTrainingDialog();
    isDialogOpen_ = true;
}

void CTrainingManager::CloseTrainingDialog()
{
    // The flag is cleared before the call, so a nested call does not close the dialog twice.
    if (std::exchange(isDialogOpen_, false))
        host_->CloseTrainingDialog();
}

} // namespace Kestrel
