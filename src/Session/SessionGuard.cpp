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

template <class Operation>
void CRecognizerSessionGuard::Run(Operation operation)
{
    // A callback of the host must not call the session, except that a step of training may save the user patterns.
    VSK_ASSERT(!isBusy_);
    isBusy_ = true;
    const auto leave = [this] {
        session_.Deselect();
        isBusy_ = false;
    };
    try {
        Vsk::RunGuarded(operation);
    } catch (...) {
        leave();
        throw;
    }
    leave();
}

int CRecognizerSessionGuard::RegisterParams(const CRecognizerParams& params)
{
    int id = 0;
    Run([&] { id = session_.RegisterParams(params); });
    return id;
}

bool CRecognizerSessionGuard::ReleaseParams(int paramsId, bool keep)
{
    bool isStillReferenced = false;
    Run([&] { isStillReferenced = session_.ReleaseParams(paramsId, keep); });
    return isStillReferenced;
}

CPageFlags CRecognizerSessionGuard::RecognizePage(std::span<CPageBlock> blocks, IRecognizerCallback* callback,
                                                  const CTextLayer* textLayer)
{
    CPageFlags flags;
    Run([&] { flags = session_.RecognizePage(blocks, callback, textLayer); });
    return flags;
}

std::vector<CCharacterAnswer> CRecognizerSessionGuard::RecognizeCharacters(const CCharacterCell& cell, int paramsId)
{
    std::vector<CCharacterAnswer> answers;
    Run([&] { answers = session_.RecognizeCharacters(cell, paramsId); });
    return answers;
}

void CRecognizerSessionGuard::AddUserWords(int paramsId, std::span<const CUserWord> words)
{
    Run([&] { session_.AddUserWords(paramsId, words); });
}

void CRecognizerSessionGuard::ClearUserWords(int paramsId)
{
    Run([&] { session_.ClearUserWords(paramsId); });
}

void CRecognizerSessionGuard::SetTrainingHost(ITrainingHost* host)
{
    Run([&] { session_.SetTrainingHost(host); });
}

void CRecognizerSessionGuard::SaveUserPatterns()
{
    if (session_.IsInTrainingStep())
        Vsk::RunGuarded([&] { session_.SaveUserPatterns(); });
    else
        Run([&] { session_.SaveUserPatterns(); });
}

void CRecognizerSessionGuard::PreloadPatterns()
{
    Run([&] { session_.PreloadPatterns(); });
}

} // namespace Kestrel
