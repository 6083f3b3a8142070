// The library's messages and questions in words, shown over a window.
#pragma once

#include <Kestrel/Training.h>

class QWidget;

namespace Kestrel {

class CMessageBoxes final : public ITrainingMessages {
public:
    explicit CMessageBoxes(QWidget& parent) : parent_(parent) {}

    void Tell(TrainingMessage message) override;
    bool Ask(TrainingQuestion question, const std::string& subject) override;

private:
    QWidget& parent_;
};

} // namespace Kestrel
