// The parameter set that is being recognized with, and what follows from it, as every layer may read it.
// The session keeps one current; a test does so with Vsk::CScopedCurrent<CActiveParams>.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Graphemes/Languages/LanguageIdSet.h"
#include "Platform/Vsk/Current.h"

#include <Kestrel/RecognizerParams.h>
#include <Kestrel/TextType.h>

namespace Kestrel {

// Whether the parameter set names a language that switches special processing on.
struct CLanguageSwitches {
    CLanguageSwitches() = default;
    explicit CLanguageSwitches(const CLanguageIdSet& languages);

    bool thai = false;
    bool arabic = false;
    bool cjk = false;
    bool chinese = false;
    bool chineseTaiwan = false;
    bool japanese = false;
    bool korean = false;
    bool vietnamese = false;

    bool HasStackedMarks() const { return thai || arabic || vietnamese; }
};

struct CActiveParams {
    CActiveParams() = default;
    explicit CActiveParams(CRecognizerParams params);

    CRecognizerParams params;
    CLanguageIdSet languageIds;
    CLanguageSwitches languages;
    // The graphemes that the recognizers may return for the languages that are active now.
    CGridSet alphabet;
    BlockKind blockKind = BlockKind::Text;
    TextTypes blockTextType;
    // These start as the flags of the parameters say; language detection overrides them.
    bool keepsCharacterVariants = false;
    bool keepsWordVariants = false;
    // A person is teaching user patterns, so doubtful letters must be shown and not guessed.
    bool isTraining = false;

    bool Has(ParamsFlag flag) const { return params.flags.Has(flag); }
    bool Has(ProcessingFlag flag) const { return params.processingFlags.Has(flag); }
};

inline const CActiveParams& CurrentParams()
{
    return Vsk::Current<CActiveParams>();
}

CLanguageIdSet GetLanguageIds(const CTextLanguage& textLanguage);

// The text-type word of a block. Handprinted text has none.
TextTypes GetTextStyleFlags(BlockKind kind, bool isCleanPaper, const CRecognizerParams& params);
// A host may cast any number.
bool IsTextStyle(TextStyle style);
std::string_view GetTextStyleName(TextStyle style);

} // namespace Kestrel
