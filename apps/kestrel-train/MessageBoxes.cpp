/*
 * Puts the training library's messages and questions into words and shows them in modal boxes that
 * carry the parent window's title. Ask returns true for Yes alone.
 */
#include "MessageBoxes.h"

#include <Kestrel/Errors.h>

#include <QMessageBox>

namespace Kestrel {
namespace {

QString Describe(TrainingMessage message)
{
    switch (message) {
    case TrainingMessage::CharacterIsNotInLanguage:
        return "The languages that -l names do not have all of these characters.";
    case TrainingMessage::CharacterIsNotAllowed:
        return "A name cannot hold spaces or line breaks.";
    case TrainingMessage::LigatureIsTooLong:
        return QString("A name can have at most %1 characters.").arg(MaxLigatureLength);
    case TrainingMessage::GraphemesLimitExceeded:
        return "There is no room for another name. Delete the patterns of one that you no longer need.";
    }
    // Reached only by a value that has no case above. As the switch has no default, compilers can
    // warn when an enumerator lacks its text.
    VSK_FAIL();
}

// The texts keep their %1, which Ask fills with the subject.
QString Describe(TrainingQuestion question)
{
    switch (question) {
    case TrainingQuestion::CreateNewLigature:
        return "Should this one shape be read as the letters “%1” together?";
    case TrainingQuestion::SaveConverted:
        return "%1 is damaged, and only part of it could be read. Keep that part in place of the file?";
    }
    VSK_FAIL();
}

} // namespace

void CMessageBoxes::Tell(TrainingMessage message)
{
    QMessageBox::warning(&parent_, parent_.windowTitle(), Describe(message));
}

bool CMessageBoxes::Ask(TrainingQuestion question, const std::string& subject)
{
    QMessageBox box(QMessageBox::Question, parent_.windowTitle(),
                    Describe(question).arg(QString::fromStdString(subject)), QMessageBox::Yes | QMessageBox::No,
                    &parent_);
    // The subject may hold characters such as < that Qt could otherwise take for markup.
    box.setTextFormat(Qt::PlainText);
    // A hasty Enter may create a ligature, but it must not replace a damaged file with the part
    // that could be read.
    box.setDefaultButton(question == TrainingQuestion::CreateNewLigature ? QMessageBox::Yes : QMessageBox::No);
    return box.exec() == QMessageBox::Yes;
}

} // namespace Kestrel
