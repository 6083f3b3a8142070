// Knows whether a person is teaching, keeps the host's dialog open while one is, and runs the steps in it.
#pragma once

#include "Lines/Splitters/LineTeacher.h"

#include <Kestrel/RecognizerParams.h>
#include <Kestrel/Training.h>

namespace Kestrel {

class CTeacherInformation;

enum class TrainingState {
    Closed,
    // The person has had enough. The dialog is closed, and stays so until the page ends.
    Stopped,
    Training,
    // The host is running a step. A change of state waits for its end.
    InStep,
    // The dialog is open, but the current parameter set is not one to be taught.
    Idle,
};

class CTrainingManager final : public ILineTeacher {
public:
    CTrainingManager() = default;
    ~CTrainingManager() { CloseTrainingDialog(); }
    CTrainingManager(const CTrainingManager&) = delete;

    // Without a host nothing is ever asked.
    void SetHost(ITrainingHost* host);
    ITrainingHost* Host() const { return host_; }

    TrainingState State() const { return state_; }
    bool IsTraining() const { return state_ == TrainingState::Training; }
    // The person has stopped, and does not want to keep what was taught.
    bool IsDiscarded() const { return state_ == TrainingState::Stopped && !savesPatterns_; }

    // A parameter set has become current.
    void PrepareTraining(const CRecognizerParams& params, bool hasUserPatternCache);
    void SetState(TrainingState state);
    // One step. The person's choice is left in `teacher`.
    TrainingAnswer Train(CTeacherInformation& teacher, bool canGoBack);
    // Those of the last step, which the next one starts with.
    CPatternStyles LastStyles() const { return lastStyles_; }

    std::unique_ptr<CImageSplitter> CreateSplitter(CLineBoundsIterator cut, int baseRow,
                                                   CLineFragment& fragment) override;

private:
    void OpenTrainingDialog();
    void CloseTrainingDialog();
    void LeaveStep();

    ITrainingHost* host_ = nullptr;
    TrainingState state_ = TrainingState::Closed;
    TrainingState pendingState_ = TrainingState::Closed;
    bool isDialogOpen_ = false;
    bool savesPatterns_ = true;
    CPatternStyles lastStyles_;
};

} // namespace Kestrel
