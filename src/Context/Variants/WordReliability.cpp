/*
 * Grades a finished word as Reliable, Likely, Doubtful or Garbage. ClassifyWordReliability takes
 * the measures of the variant and chooses a function by the number of letters: one, two, three or
 * more. That function applies rules that cut across the kinds of word, and falls back on a second
 * one that grades by WordKind. The limits in the second therefore presuppose that the rules of the
 * first did not hold. The functions read nothing but the measures and keep no state, so a grade
 * depends on the order of the rules alone.
 */
#include "Context/Variants/WordReliability.h"

#include "Context/Variants/WordMeasures.h"
#include "Graphemes/Results/CellQuality.h"

namespace Kestrel {

namespace {

using enum WordReliability;

// The numbers in the rules of this file come from their original tuning. Change them together.

// The first rule that holds gives the grade.
struct CRule {
    // The conditions of a whole list are computed before the search starts, so a condition must be
    // valid to evaluate even when an earlier rule holds.
    bool holds;
    WordReliability grade;
};

// `otherwise` is computed in advance too: the grade by kind is worked out even when a rule
// overrides it. This is harmless as long as the grading functions have no side effects. An earlier
// rule wins over a later one that also holds.
WordReliability FirstOf(std::initializer_list<CRule> rules, WordReliability otherwise)
{
    const auto rule = std::ranges::find(rules, true, &CRule::holds);
    return rule != rules.end() ? rule->grade : otherwise;
}

WordReliability LikelyIf(bool condition)
{
    return condition ? Likely : Doubtful;
}

WordReliability GradeLoneConfirmedSign(const CWordMeasures& w)
{
    // From here to the switch, support from a user's pattern or a quality of 52 settles the matter
    // upwards and 44 or less downwards. The characters are told apart only for qualities from 45
    // to 51.
    if (w.userSum > 0 || w.quality >= 52)
        return Likely;
    if (w.quality <= 44)
        return Doubtful;
    switch (w.first) {
    case u'-':
        return LikelyIf(w.quality > 48);
    case u'—':
    case u'№':
        return Likely;
    case u'%':
        return LikelyIf(w.classifiers > 100);
    case u'*':
        // An asterisk needs both a tolerable score and strong classifiers: score -6 with
        // classifiers 100 passes, while score -7 fails whatever the classifiers say.
        return LikelyIf(w.score > -7 && w.classifiers >= 100);
    default:
        return LikelyIf(w.startsWithBullet || (w.quality > 50 && w.classifiers > 0 && w.score > -5));
    }
}

WordReliability GradeLoneSign(const CWordMeasures& w)
{
    if (w.userSum > 0)
        return Reliable;
    // Settles both ends with one test: Perfect or better is Likely, 46 or less is Doubtful. The
    // switch sees just the qualities between them.
    if (w.quality >= CellQuality::Perfect || w.quality <= 46)
        return LikelyIf(w.quality >= CellQuality::Perfect);
    switch (w.first) {
    // Marks and letters listed here stay Doubtful at any quality below Perfect.
    case u'\'':
    case u'"':
    case u',':
    case u';':
    case u'J':
    case u'L':
        return Doubtful;
    case u'/':
        // A slash with score -3 still passes if its quality is 53 and the classifiers are above 0;
        // at -5 it fails.
        return LikelyIf(w.score >= -1 || (w.score > -5 && w.quality > 52 && w.classifiers > 0));
    case u'.':
    case u':':
        return LikelyIf(w.quality >= 54);
    case u'+':
        return Likely;
    case u'!':
        return LikelyIf(w.classifiers >= 0);
    case u'S':
    case u'«':
    case u'»':
        return LikelyIf(w.quality >= 50);
    case u'(':
    case u')':
        return LikelyIf(w.quality > 51);
    default:
        return LikelyIf(w.startsWithBullet || w.quality >= 51);
    }
}

WordReliability GradeLoneDigit(const CWordMeasures& w)
{
    if (w.userSum > 0 || w.quality >= 54 || (w.classifiers > 0 && w.quality > 49))
        return Likely;
    // A stroke is easily taken for a 1, so strong classifiers cannot make up for low quality here
    // as they do for other digits. Having passed the test above, a 1 with quality over 50 has
    // classifiers of 0 or less, and is Likely only while they stay above -80.
    if (w.first == u'1')
        return LikelyIf(w.classifiers > -80 && w.quality > 50);
    // The second part matters for qualities 46 to 49: with classifiers at 100 or more, the test
    // above has already accepted 50.
    return LikelyIf(w.quality >= 51 || (w.classifiers >= 100 && w.quality > 45));
}

// Its result counts only when the rules of GradeOneLetter have passed the word on: the score is
// then above -15 and at most 0, the quality below 56, the length weight at most 3, and no trained
// or CJK letter is present.
WordReliability GradeOneLetterByKind(const CWordMeasures& w)
{
    switch (w.kind) {
    case WordKind::ConfirmedWord:
        // A weight above 3 has already been graded Reliable, so 3 is the highest that matters
        // here. It earns the gentler test; lower weights go through the list below.
        if (w.lengthWeight == 3) {
            return LikelyIf(w.userSum > 0
                            || (w.reliableCount > 0 && (w.score > -4 || w.quality >= 50 || w.classifiers > 100)));
        }
        // The first two rules leave qualities 51 and 52. Of these, 51 needs a score of -1 or more.
        // At 52, classifiers above 20 are enough: 52 with score -3 and classifiers 30 is Likely.
        return FirstOf({ { w.quality < 51, Doubtful },
                         { w.quality >= 53, Likely },
                         { w.classifiers < -160, Doubtful },
                         { w.score >= -1, Likely } },
                       LikelyIf(w.classifiers > 20 && w.quality > 51));
    case WordKind::Word:
        // Quality 52, score -5, one reliable letter and classifiers 50 match no rule in the list,
        // and the last test gives Likely. With score -6 the same letter is Doubtful.
        return FirstOf({ { w.score < -12, Doubtful },
                         { w.score > -2 || w.quality >= 54, Likely },
                         { w.reliableCount == 0, Doubtful },
                         { w.quality >= 53, Likely },
                         { w.classifiers < 0, Doubtful },
                         { w.classifiers > 100, Likely } },
                       LikelyIf(w.quality > 50 && w.score > -6));
    case WordKind::ConfirmedToken:
        return GradeLoneConfirmedSign(w);
    case WordKind::NumericToken:
        return LikelyIf(w.quality >= 54);
    case WordKind::Token:
        return GradeLoneSign(w);
    case WordKind::Number:
        return GradeLoneDigit(w);
    case WordKind::Other:
        break;
    }
    // The first two rules look at the character alone: the quality can neither lower the grade of
    // ® nor raise that of a backslash or a bar.
    return FirstOf(
        { { w.first == u'®', Likely }, { w.first == u'\\' || w.first == u'|', Doubtful }, { w.quality > 53, Likely } },
        LikelyIf(w.quality >= 49 && w.classifiers >= 0));
}

WordReliability GradeOneLetter(const CWordMeasures& w)
{
    const bool isTrained = w.userSum > 0;
    // The grounds for Reliable are tried before those for Garbage, so a trained or CJK letter
    // keeps its grade even with a very low score. The last rule catches what remains at -15 or
    // below, which keeps such scores away from the grades by kind.
    return FirstOf({ { w.trainedCount > 0 || w.cjkCount > 0 || w.userSum >= 30, Reliable },
                     { isTrained && w.lengthWeight >= 2 && w.score >= -5, Reliable },
                     { isTrained && w.quality >= 50, Likely },
                     { w.classifiers >= 190 && w.estimate >= -2, Reliable },
                     { w.score > 0 || w.estimate > 0 || w.quality >= 56 || w.lengthWeight > 3, Reliable },
                     { (w.classifiers <= -190 && w.estimate <= -20) || w.score < -30, Garbage },
                     { w.score <= -15 && ((w.lengthWeight < 3 && w.classifiers <= -100) || w.quality < 34), Garbage },
                     { w.score <= -15, LikelyIf(isTrained || w.quality >= CellQuality::Perfect) } },
                   GradeOneLetterByKind(w));
}

// A trained letter has already led to Reliable in GradeTwoLetters. Where the result counts,
// isTrained therefore means weaker support: patterns whose confidences are each below 50 but add
// up to more than 0.
WordReliability GradeTwoLettersByKind(const CWordMeasures& w)
{
    const bool isTrained = w.userSum > 0;
    switch (w.kind) {
    case WordKind::ConfirmedWord:
        // The length weight is tried before the score, so a weight above 3 gives Reliable even
        // when the score is under -14.
        return FirstOf({ { w.lengthWeight > 3, Reliable },
                         { w.score < -14, Doubtful },
                         { isTrained || w.IsAllReliable(), Likely } },
                       LikelyIf(w.reliableCount > 0 && w.score > -10 && w.quality >= 50));
    case WordKind::Word:
        // Quality decides alone below 48 and from 52 up. The band between is left to the score,
        // the classifiers and the perfect letters: qualities 50 and 51, a mean of 50.5, fall into
        // it.
        return FirstOf({ { isTrained, Reliable },
                         { w.quality < 40, Garbage },
                         { w.quality < 48, Doubtful },
                         { w.quality >= 52, Likely },
                         { w.score < -10 || w.classifiers < 0, Doubtful },
                         { w.PerfectCount() > 0, Likely },
                         { w.IsAllReliable(), LikelyIf(w.classifiers > 50 || w.score >= -8) } },
                       LikelyIf(w.classifiers > 100));
    case WordKind::ConfirmedToken:
        return Likely;
    case WordKind::NumericToken:
        return LikelyIf(isTrained || w.quality > 53 || (w.quality >= 52 && w.lengthWeight > 2 && w.classifiers > 0));
    case WordKind::Token:
        // Two specks of quality 52 or less are taken for dirt. Without that suspicion, the quality
        // must fall to 40 for the same grade.
        return FirstOf({ { isTrained, Reliable },
                         { (w.quality <= 52 && w.speckCount == w.length) || w.quality <= 40, Garbage },
                         { w.quality < 49 || w.classifiers <= 0, Doubtful } },
                       LikelyIf(w.IsAllReliable() || w.score >= -4));
    case WordKind::Number:
        return FirstOf({ { isTrained || w.quality >= 53 || w.classifiers > 50, Likely },
                         { w.classifiers < -50 || w.score < -7, Doubtful } },
                       LikelyIf(w.quality > 51 || w.lengthWeight > 2));
    case WordKind::Other:
        break;
    }
    return FirstOf(
        { { isTrained, Likely }, { w.classifiers < 50 || w.score < -11, Doubtful }, { w.score >= -4, Likely } },
        LikelyIf(w.classifiers >= 100 && (w.quality >= 50 || w.IsAllReliable())));
}

// The estimate helps a confirmed word in steps: -6 is enough if both letters are reliable,
// otherwise 0 gives Reliable and -2 Likely. Estimates of -1 and -2 make a mean of -1.5, hence
// Likely. Garbage at this stage requires both letters to be specks, and for a confirmed reading
// also a score below -36.
WordReliability GradeTwoLetters(const CWordMeasures& w)
{
    const bool isConfirmedWord = w.kind == WordKind::ConfirmedWord;
    const bool isAllSpecks = w.speckCount == w.length;
    return FirstOf({ { w.trainedCount > 0 || w.cjkCount > 0, Reliable },
                     { w.IsConfirmed() && w.IsAllReliable() && w.estimate >= -6, Reliable },
                     { isConfirmedWord && w.estimate >= 0, Reliable },
                     { isConfirmedWord && w.estimate >= -2, Likely },
                     { w.classifiers >= 120 && w.estimate > -4, Reliable },
                     { isAllSpecks && ((w.classifiers <= -120 && !w.IsConfirmed()) || w.score < -36), Garbage } },
                   GradeTwoLettersByKind(w));
}

WordReliability GradeThreeLettersByKind(const CWordMeasures& w)
{
    const bool isTrained = w.userSum > 0;
    switch (w.kind) {
    case WordKind::ConfirmedWord:
        // Only words with at least one speck depend on this, since GradeThreeLetters has already
        // graded a confirmed word without specks.
        return FirstOf(
            { { isTrained, Reliable }, { w.quality < 42, Doubtful }, { w.quality >= 53 || w.score > -5, Likely } },
            LikelyIf(w.score >= -10 && w.reliableCount > 1 && w.classifiers >= -50));
    case WordKind::Word:
        return FirstOf({ { w.quality > 52, Likely },
                         { w.quality <= 40 || w.reliableCount == 0, Doubtful },
                         { (w.IsAllReliable() && w.classifiers >= 0) || isTrained, Likely } },
                       LikelyIf(w.score > -7 && (w.quality > 50 || w.PerfectCount() > 0)));
    case WordKind::ConfirmedToken:
        return Likely;
    case WordKind::NumericToken:
        return LikelyIf(w.quality > 45);
    case WordKind::Token:
        // A token does not become Reliable here: two specks at quality 51 or less make it Garbage,
        // and only support from the user's patterns lifts it to Likely.
        return w.quality < 40 || (w.quality <= 51 && w.speckCount >= 2) ? Garbage : LikelyIf(isTrained);
    case WordKind::Number:
        return LikelyIf(w.quality >= 44);
    case WordKind::Other:
        break;
    }
    return FirstOf({ { w.quality < 45 && w.reliableCount == 0 && w.speckCount >= 2, Garbage },
                     { w.quality < 40 && w.reliableCount < 2 && w.speckCount > 0, Garbage } },
                   LikelyIf(isTrained || w.score >= -2));
}

WordReliability GradeThreeLetters(const CWordMeasures& w)
{
    const bool isConfirmedWord = w.kind == WordKind::ConfirmedWord;
    // The rule for a repeated punctuation mark stands before those for confirmed words, so such a
    // string gets Likely even when it is confirmed. The Garbage rule comes before the one for
    // classifiers: a score below -36 cannot be outweighed by them, though a confirmed word without
    // specks has been accepted by then.
    return FirstOf(
        { { w.trainedCount > 0 || w.cjkCount > 0, Reliable },
          { w.speckCount == 0 && w.isUniform && w.isPunctuation, Likely },
          { isConfirmedWord && w.IsAllReliable(), Reliable },
          { isConfirmedWord && w.speckCount == 0, Likely },
          { w.score < -36, Garbage },
          { w.classifiers >= 120 || (w.classifiers >= 50 && w.estimate >= -4 && w.reliableCount > 0), Reliable } },
        GradeThreeLettersByKind(w));
}

WordReliability GradeLongUnconfirmedWord(const CWordMeasures& w)
{
    // Shares of reliable letters are compared by multiplying both sides, which avoids rounding. In
    // the rule with two perfect letters, 5 * reliable >= 3 * length asks for three fifths: a word
    // of 7 letters needs 5, as 25 >= 21, while 4 give only 20.
    const int reliable = w.reliableCount;
    // From 11 letters on, quality alone decides, and the share of reliable letters is no longer
    // asked for. A shorter word with less than half of its letters reliable stops at Doubtful
    // before the classifiers and the score are considered.
    return FirstOf({ { w.quality < 40, Doubtful },
                     { w.quality >= 50 || w.userSum > 0 || w.lengthWeight > 3 || w.abovePerfectCount > 0, Likely },
                     { w.justPerfectCount >= 3 || (w.justPerfectCount == 2 && 5 * reliable >= 3 * w.length), Likely },
                     { w.length >= 11, LikelyIf(w.quality >= 46) },
                     { 2 * reliable < w.length, Doubtful },
                     { w.IsAllReliable(), Likely },
                     { w.classifiers > 0, LikelyIf(10 * reliable >= 7 * w.length || w.score >= -11) } },
                   LikelyIf(w.score > -10));
}

WordReliability GradeLongToken(const CWordMeasures& w)
{
    // More than two thirds must be reliable for the second rule: of 6 letters 5 are enough, as 15
    // > 12, but 4 are not, as 12 is not above 12.
    const int reliable = w.reliableCount;
    // A token with no reliable letter escapes Garbage only if it repeats one character and has
    // quality 46 or more. It then needs a quality above 52 to be Likely, because the last test
    // asks for more than a quarter of reliable letters.
    return FirstOf({ { w.userSum > 0 && 4 * reliable >= w.length, Reliable },
                     { 3 * reliable > 2 * w.length, w.quality >= 46 || w.classifiers >= 0 ? Reliable : Doubtful },
                     { w.quality < 46 || (reliable == 0 && !w.isUniform), Garbage },
                     { w.quality > 52, Likely } },
                   LikelyIf(4 * reliable > w.length && w.quality > 47));
}

WordReliability GradeLongUnmodelledWord(const CWordMeasures& w)
{
    const int reliable = w.reliableCount;
    const bool isMostlyReliable = 2 * reliable > w.length;
    const int perfect = w.PerfectCount();
    // The first rule wants a mean confidence above 6 for each letter: a word of 5 needs a sum of
    // 31. Any lower positive sum is settled by the second rule, so what follows concerns words
    // without support from the user's patterns. After the rules for three or more, two and no
    // perfect letters, the last lines see words with exactly one. With 10 letters, 7 reliable ones
    // then give Likely.
    return FirstOf({ { w.userSum > 6 * w.length, Reliable },
                     { w.userSum > 0, LikelyIf(isMostlyReliable || w.quality > 46) },
                     { reliable == 0, Garbage },
                     { w.quality < 40, Doubtful },
                     { w.quality > 52, Reliable },
                     { w.quality > 51 || perfect >= 3, Likely },
                     { perfect == 2, LikelyIf(w.quality >= 45) },
                     { perfect == 0, LikelyIf(isMostlyReliable && (w.score >= -11 || w.IsAllReliable())) },
                     { 4 * reliable < w.length, Doubtful },
                     { 10 * reliable >= 7 * w.length || w.quality >= 49, Likely } },
                   LikelyIf(w.score >= -11 && isMostlyReliable));
}

// Reached when no letter is trained and no general rule of GradeLongWord held. Confirmed tokens
// need no further evidence at this length, while confirmed words still have to show quality,
// length weight or support from patterns.
WordReliability GradeLongWordByKind(const CWordMeasures& w)
{
    switch (w.kind) {
    case WordKind::ConfirmedWord:
        return LikelyIf((w.userSum > 0 && w.quality > 45) || w.quality >= 51 || w.lengthWeight >= 2);
    case WordKind::Word:
        return GradeLongUnconfirmedWord(w);
    case WordKind::ConfirmedToken:
        return Reliable;
    case WordKind::NumericToken:
        // Qualities from 48 to 49 give Likely, and anything lower gives Doubtful.
        return w.quality > 49 ? Reliable : LikelyIf(w.quality >= 48);
    case WordKind::Token:
        return GradeLongToken(w);
    case WordKind::Number:
        return FirstOf({ { w.quality < 37, Doubtful }, { w.quality >= 46 || w.userSum > 0, Reliable } },
                       LikelyIf(w.classifiers > 0 || 2 * w.reliableCount > w.length));
    case WordKind::Other:
        break;
    }
    return GradeLongUnmodelledWord(w);
}

WordReliability GradeLongWord(const CWordMeasures& w)
{
    const int trained = w.trainedCount;
    // The third rule takes in the remaining words with a trained letter. Two trained letters of
    // six, with classifiers that do not agree, make a confirmed word Reliable and another one
    // Likely. For that reason the stricter rules on trained letters must stay above it.
    return FirstOf({ { trained >= 3 || (trained == 2 && w.length == 4) || w.cjkCount > 3, Reliable },
                     { w.doClassifiersAgree && (trained == 2 || (trained == 1 && w.classifiers >= 60)), Reliable },
                     { trained > 0, w.IsConfirmed() ? Reliable : Likely },
                     { (w.kind == WordKind::ConfirmedWord && w.reliableCount >= 3) || w.classifiers >= 110, Reliable },
                     { w.isUniform && w.isPunctuation, Reliable } },
                   GradeLongWordByKind(w));
}

} // namespace

WordReliability ClassifyWordReliability(const CContextVariant& variant)
{
    const CWordMeasures measures(variant);
    // A confirmed reading that continues over a line break is accepted before any quality is
    // looked at. The measures count only inner line breaks, so a word that merely ends its line
    // does not qualify.
    if (measures.isHyphenated && measures.IsConfirmed())
        return Reliable;
    switch (measures.length) {
    // Happens when the variant holds nothing but a line break; the means were left at their
    // defaults, so this case must not reach the rules.
    case 0:
        return Garbage;
    case 1:
        return GradeOneLetter(measures);
    case 2:
        return GradeTwoLetters(measures);
    case 3:
        return GradeThreeLetters(measures);
    default:
        return GradeLongWord(measures);
    }
}

} // namespace Kestrel
