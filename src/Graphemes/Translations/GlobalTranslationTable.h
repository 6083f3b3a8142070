// The table of all readings of all graphemes (data/tables/Translations.txt), and the graphemes that users add to it by
// training a pattern for a text that no grapheme has.
#pragma once

#include "Graphemes/Translations/TranslationTable.h"

namespace Kestrel {

// Built on first use.
const CTranslationTable& GetGlobalTranslationTable();

// An ideograph or Hangul character is read as itself. There are 32,000 of them, which would be most of the time that
// a run takes to start, so they enter the table only when an alphabet asks for them. So do the Thai stacks.
void AddCharacterGraphemes(const Vsk::CUnicodeSet& characters);
// The readings of any grapheme, whether or not an alphabet has asked for it. Good until the table changes.
std::span<const CTranslation> GetAllReadings(GridId grid);

// The lowest free id of the user range, or NoGrid when all are taken.
GridId AddUserGrapheme(std::u16string_view text);
// Frees the user graphemes that no callback claims.
void RemoveUnusedUserGraphemes();

// A base for what depends on the set of user graphemes. An object is registered for as long as it lives.
class CUserGraphemesCallback {
public:
    CUserGraphemesCallback(const CUserGraphemesCallback&) = delete;
    CUserGraphemesCallback& operator=(const CUserGraphemesCallback&) = delete;

    virtual void OnUserGraphemesChanged() {}
    virtual CGridSet GetUsedUserGraphemes() const { return {}; }

protected:
    CUserGraphemesCallback();
    ~CUserGraphemesCallback();
};

// While one of these lives the callbacks hear nothing, so that a batch of changes costs one notification.
class CUserGraphemesUpdate {
public:
    CUserGraphemesUpdate();
    CUserGraphemesUpdate(const CUserGraphemesUpdate&) = delete;
    CUserGraphemesUpdate& operator=(const CUserGraphemesUpdate&) = delete;
    // When an exception ends the batch, the notification waits for the next change.
    ~CUserGraphemesUpdate() noexcept(false);

private:
    int exceptionsAtStart_;
};

} // namespace Kestrel
