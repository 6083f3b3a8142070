/*
 * Passes each operation of the host to the working session inside one frame. Run marks the guard
 * as busy, RunGuarded calls the session and notes a processor fault, and Leave deselects the
 * session or gives it up. A fault is final: nothing here clears hasFaulted_, so every later
 * operation fails with ERR_KS_SESSION_LOST. The interface's own defaults at the top just fail.
 */
#include "Session/SessionGuard.h"

#include "Platform/Vsk/ProcessorExceptions.h"

namespace Kestrel {

void IRecognizerSession::AddUserWords(int, std::span<const CUserWord>)
{
    VSK_FAIL();
}

void IRecognizerSession::ClearUserWords(int)
{
    VSK_FAIL();
}

void IRecognizerSession::PreloadPatterns()
{
    VSK_FAIL();
}

CRecognizerSession& CRecognizerSessionGuard::Session() const
{
    // Leave empties session_ after a fault, so this check has to come before the dereference.
    Vsk::Check(!hasFaulted_, ERR_KS_SESSION_LOST);
    return *session_;
}

template <class Operation>
void CRecognizerSessionGuard::RunGuarded(Operation operation)
{
    try {
        Vsk::RunGuarded([&] { operation(Session()); });
    } catch (const Vsk::CSehException&) {
        hasFaulted_ = true;
        throw;
    }
}

void CRecognizerSessionGuard::Leave()
{
    isBusy_ = false;
    // After a fault it may be half changed anywhere, so not even its destructor is safe.
    if (hasFaulted_)
        static_cast<void>(session_.release());
    else
        session_->Deselect();
}

template <class Operation>
void CRecognizerSessionGuard::Run(Operation operation)
{
    // A callback of the host must not call the session, except that a step of training may save the user patterns.
    VSK_ASSERT(!isBusy_);
    isBusy_ = true;
    try {
        RunGuarded(operation);
    } catch (...) {
        // Leaving before the rethrow clears isBusy_, so that the host can call again after an
        // ordinary exception.
        Leave();
        throw;
    }
    Leave();
}

int CRecognizerSessionGuard::RegisterParams(const CRecognizerParams& params)
{
    int id = 0;
    Run([&](CRecognizerSession& session) { id = session.RegisterParams(params); });
    return id;
}

bool CRecognizerSessionGuard::ReleaseParams(int paramsId, bool keep)
{
    bool isStillReferenced = false;
    Run([&](CRecognizerSession& session) { isStillReferenced = session.ReleaseParams(paramsId, keep); });
    return isStillReferenced;
}

CPageFlags CRecognizerSessionGuard::RecognizePage(std::span<CPageBlock> blocks, IRecognizerCallback* callback,
                                                  const CTextLayer* textLayer)
{
    CPageFlags flags;
    Run([&](CRecognizerSession& session) { flags = session.RecognizePage(blocks, callback, textLayer); });
    return flags;
}

std::vector<CCharacterAnswer> CRecognizerSessionGuard::RecognizeCharacters(const CCharacterCell& cell, int paramsId)
{
    std::vector<CCharacterAnswer> answers;
    Run([&](CRecognizerSession& session) { answers = session.RecognizeCharacters(cell, paramsId); });
    return answers;
}

void CRecognizerSessionGuard::AddUserWords(int paramsId, std::span<const CUserWord> words)
{
    Run([&](CRecognizerSession& session) { session.AddUserWords(paramsId, words); });
}

void CRecognizerSessionGuard::ClearUserWords(int paramsId)
{
    Run([&](CRecognizerSession& session) { session.ClearUserWords(paramsId); });
}

void CRecognizerSessionGuard::SetTrainingHost(ITrainingHost* host)
{
    Run([&](CRecognizerSession& session) { session.SetTrainingHost(host); });
}

void CRecognizerSessionGuard::SaveUserPatterns()
{
    const auto save = [](CRecognizerSession& session) { session.SaveUserPatterns(); };
    // Within a training step the outer Run has already set isBusy_, so a second Run would fail its
    // assertion, and its Leave would deselect the session under the running operation. RunGuarded
    // alone still sets hasFaulted_, which makes the outer Leave give the session up even if a
    // callback swallows the exception.
    if (Session().IsInTrainingStep())
        RunGuarded(save);
    else
        Run(save);
}

void CRecognizerSessionGuard::PreloadPatterns()
{
    Run([&](CRecognizerSession& session) { session.PreloadPatterns(); });
}

} // namespace Kestrel
