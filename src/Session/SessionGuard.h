// What the host holds as its session. It wraps every operation of the working session in the same frame.
#pragma once

#include "Session/RecognizerSession.h"

namespace Kestrel {

class CRecognizerSessionGuard : public IRecognizerSession {
public:
    int RegisterParams(const CRecognizerParams& params) override;
    bool ReleaseParams(int paramsId, bool keep) override;
    CPageFlags RecognizePage(std::span<CPageBlock> blocks, IRecognizerCallback* callback,
                             const CTextLayer* textLayer) override;
    std::vector<CCharacterAnswer> RecognizeCharacters(const CCharacterCell& cell, int paramsId) override;
    void AddUserWords(int paramsId, std::span<const CUserWord> words) override;
    void ClearUserWords(int paramsId) override;
    void SetTrainingHost(ITrainingHost* host) override;
    void SaveUserPatterns() override;
    void PreloadPatterns() override;

private:
    template <class Operation>
    void Run(Operation operation);

    CRecognizerSession& Session() const;
    template <class Operation>
    void RunGuarded(Operation operation);
    void Leave();

    // Null after a processor fault.
    std::unique_ptr<CRecognizerSession> session_ = std::make_unique<CRecognizerSession>();
    bool isBusy_ = false;
    bool hasFaulted_ = false;
};

} // namespace Kestrel
