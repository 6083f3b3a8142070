/*
 * Converts between decimal digits and their characters, finds a character's other case forms, and
 * builds the named character sets that other code tests membership against. The set functions take
 * no input and return references to sets that outlive the call, so callers may keep the reference
 * but cannot change the set. Larger sets are joined from smaller ones on first use: the basic
 * Latin letters start from the capitals, and the letters with digits start from the digit set. The
 * literal sets are written as lists of symbol names separated by blanks.
 */
#include "Graphemes/Languages/CharacterTools.h"

#include <Kestrel/Errors.h>

namespace Kestrel {

int GetDigitValue(char16_t digit)
{
    // IsDigit accepts just u'0' to u'9', so a member of the Thai or Arabic digit sets does not
    // pass here.
    VSK_ASSERT(IsDigit(digit));
    // The ten digits have consecutive codes, so the distance from u'0' is the value: u'7' is 55
    // and u'0' is 48, which gives 7.
    return digit - u'0';
}

char16_t GetDigitCharacter(int value)
{
    VSK_ASSERT(value >= 0 && value <= 9);
    // Adding an int to a char16_t gives an int, hence the cast back. The assertion keeps the sum
    // within u'0' to u'9'.
    return static_cast<char16_t>(u'0' + value);
}

// Returns zero, one or two characters, the lowercase form first. For 'a' the lowercase form equals
// the symbol and is left out, so the result is "A"; a character without case gives an empty
// string. A titlecase character such as U+01C5 differs from both its forms and can give two.
std::u16string GetOtherCaseForms(char16_t symbol, Languages::LanguageId language, Unicode::SymbolPosition position)
{
    const char16_t lower = Unicode::ConvertToLowerCase(symbol, language, position);
    const char16_t upper = Unicode::ConvertToUpperCase(symbol, language, position);
    std::u16string forms;
    if (lower != symbol)
        forms += lower;
    // The second test keeps a form from being listed twice when both conversions lead to the same
    // other character.
    if (upper != symbol && upper != lower)
        forms += upper;
    return forms;
}

const Vsk::CUnicodeSet& SpecialCharacters()
{
    return "UNKNOWN CARRY SPACE NewLine"_symbols;
}

const Vsk::CUnicodeSet& DigitCharacters()
{
    return "0 1 2 3 4 5 6 7 8 9"_symbols;
}

const Vsk::CUnicodeSet& ThaiDigitCharacters()
{
    return "th_0 th_1 th_2 th_3 th_4 th_5 th_6 th_7 th_8 th_9"_symbols;
}

const Vsk::CUnicodeSet& ArabicDigitCharacters()
{
    // The compiler joins the adjacent pieces before the suffix is applied to the whole. The blank
    // that ends a piece is therefore needed: without it arabic_9 and arabic_ext_0 would run
    // together into one name.
    return "arabic_0 arabic_1 arabic_2 arabic_3 arabic_4 arabic_5 arabic_6 arabic_7 arabic_8 arabic_9 "
           "arabic_ext_0 arabic_ext_1 arabic_ext_2 arabic_ext_3 arabic_ext_4 arabic_ext_5 arabic_ext_6 "
           "arabic_ext_7 arabic_ext_8 arabic_ext_9"_symbols;
}

const Vsk::CUnicodeSet& LettersAndDigits()
{
    // Built on the first call and kept, so later calls cost no union. Of the digit sets only
    // DigitCharacters is joined in here, not the Thai or the Arabic one.
    static const Vsk::CUnicodeSet characters = LettersSets::Letters() | DigitCharacters();
    return characters;
}

const Vsk::CUnicodeSet& BasicLatinLetters()
{
    // Calling the function, rather than naming a global set, ensures that the capitals exist by
    // the time this set is built, whichever of the two is asked for first.
    static const Vsk::CUnicodeSet characters = BasicLatinCapitals() | Vsk::CUnicodeSet(u"abcdefghijklmnopqrstuvwxyz");
    return characters;
}

const Vsk::CUnicodeSet& BasicLatinCapitals()
{
    static const Vsk::CUnicodeSet characters = Vsk::CUnicodeSet(u"ABCDEFGHIJKLMNOPQRSTUVWXYZ");
    return characters;
}

// Capital and small letters are listed separately, so a new letter needs both of its names. Plain
// Y and y count as vowels here, as do most of their accented forms, but Y^ and y^ stand in
// ConsonantLetters.
const Vsk::CUnicodeSet& VowelLetters()
{
    return "A E I O U Y OE A` A/ A^ A~ A: Ao AE E` E/ E^ E: I` I/ I^ I: O` O/ O^ O~ O: O1 U` U/ U^ U: Y/ Y: "
           "_А _Е _Е: _И _О _У _Ы _Э _Ю _Я _I _I: _Еу _Гу _Уv a e i o u y oe a` a/ a^ a~ a: ao ae e` e/ e^ "
           "e: i` i/ i^ i: o` o/ o^ o~ o: o1 u` u/ u^ u: y/ y: _а _е _е: _и _о _у _ы _э _ю _я _i _i: _еу _гу "
           "_уv _Ат _ат _От _от _Ут _ут A- a- A( a( A, a, E- e- E. e. E, e, Ev ev I- i- I, i, I. i. O- o- "
           "O\" o\" U- u- Uo uo U\" u\" U, u, Alpha Epsilon Eta Iota Omicron Upsilon Omega alpha epsilon eta "
           "iota omicron upsilon omega Aton Epsiton Etaton Iotaton Omiton Upsiton Ometon Iodie Upsidie aton "
           "epsiton etaton iotaton omiton upsiton ometon iodie upsidie idieton udieton E( e( I~ i~ I( i( O( "
           "o( U~ u~ U( u( Ao/ ao/ AE/ ae/ O1/ o1/ IJ ij Y` y` ar_A ar_Ye ar_E ar_Ea ar_I ar_Vo ar_O ar_a "
           "ar_ye ar_e ar_ea ar_i ar_vo ar_o alef ayin U:- U:/ U:v U:` Av Iv Ov Uv u:- u:/ u:v u:` av iv ov "
           "uv _О: _о: _У: _у: _А( _а( _Е( _е( _А: _а: _Ут_ _ут_ _От: _от: _Ат: _ат: _Omega _omega _Omega| "
           "_omega| _Omega|1 _omega|1 _И| _и| _И: _и: _У| _у| _У\" _у\" _Ы: _ы: _АЕ _ае Yat yat _LY _ly "
           "_IotLY _iotly _BY _by _IotBY _iotby _Iote _iote _Оу _оу _О1 _о1 schwa Schwa _Izhitsa\" "
           "_izhitsa\" Izhitsa izhitsa A_. a_. A? a? A^/ a^/ A^` a^` A^? a^? A^~ a^~ A^_. a^_. A(/ a(/ A(` "
           "a(` A(? a(? A(~ a(~ A(_. a(_. E_. e_. E? e? E~ e~ E^/ e^/ E^` e^` E^? e^? E^~ e^~ E^_. e^_. I? "
           "i? I_. i_. O_. o_. O? o? O^/ o^/ O^` o^` O^? o^? O^~ o^~ O^_. o^_. Ohorn/ ohorn/ Ohorn` ohorn` "
           "Ohorn? ohorn? Ohorn~ ohorn~ Ohorn_. ohorn_. U_. u_. U? u? Uhorn/ uhorn/ Uhorn` uhorn` Uhorn? "
           "uhorn? Uhorn~ uhorn~ Uhorn_. uhorn_. Y_. y_. Y? y? Y~ y~"_symbols;
}

// Each marked or variant form is a member of its own: n does not bring in n, with its mark, nor
// nun bring in nunf. A form left out here is not found through its base letter.
const Vsk::CUnicodeSet& ConsonantLetters()
{
    return "B C D F G H J K L M N P Q R S T V W X Z C, N~ D- _Б _В _Г _Д _Ж _З _Й _К _Л _М _Н _П _Р _С _Т _Ф "
           "_Х _Ц _Ч _Ш _Щ _J b c d f g h j k l m n p q r s t v w x z ss c, n~ d- _б _в _г _д _ж _з _й _к _л "
           "_м _н _п _р _с _т _ф _х _ц _ч _ш _щ _j _Ж, _ж, _Н, _н, _Хт _хт Sv sv _Г/ _г/ _S _s _К/ _к/ C/ c/ "
           "Cv cv Dv d' D-1 d-1 G( g( G, g' K, k, L, l, L' l' L1 l1 N/ n/ N, n, Nv nv R/ r/ R, r, Rv rv S/ "
           "s/ S, s, T, t, Tv t' Z/ z/ Z. z. Zv zv Beta Gamma Delta Zeta Theta Kappa Lambda Mu Nu Xi Pi Rho "
           "Sigma Tau Phi Chi Psi beta gamma delta zeta theta kappa lambda mu nu xi pi rho sigma sigma1 tau "
           "phi chi psi Io io _Tn1 _ЛЬ _НЬ _Tn _Ц1 _tn1 _ль _нь _ц1 _tn C^ c^ C. c. G^ g^ G. g. H^ h^ H- h- "
           "L/ l/ L. l. S^ s^ T- t- W^ w^ Y^ y^ J^ j^ Eng eng f1 k1 n' f- W` w` W/ w/ W: w: ar_B ar_G ar_D "
           "ar_Z ar_Th ar_Zh ar_L ar_Kh ar_Ti ar_K ar_H ar_Di ar_Gh ar_Tch ar_M ar_Y ar_N ar_Sh ar_Ch ar_P "
           "ar_J ar_Rr ar_S ar_V ar_T ar_R ar_Ts ar_Pi ar_Q ar_F ar_b ar_g ar_d ar_z ar_th ar_zh ar_l ar_kh "
           "ar_ti ar_k ar_h ar_di ar_gh ar_tch ar_m ar_y ar_n ar_sh ar_ch ar_p ar_j ar_rr ar_s ar_v ar_t "
           "ar_r ar_ts ar_pi ar_q ar_f bet gimel dalet het vav zayin het tet kaf kaff lamed mem memf nun "
           "nunf pe pef tsadi tsadif qof resh shin tav 2vav _Г) _г) _К. _к. _Т, _т, _П) _п) _Х, _х, _Ч, _ч, "
           "_К, _к, _ТЦ _тц _НГ _нг _К| _к| _Ч| _ч| _Г- _г- _З, _з, _С, _с, _С. _с. _Ж: _ж: _З: _з: _Ч: _ч: "
           "B- b- B2 b2 D2 d2 K2 k2 Fita fita _Xi _xi _Psi _psi _Чх _чх _Кб _кб _К,2 _к,2 _Н,2 _н,2 _За _за "
           "_Ча _ча _Ча, _ча, _Ха _ха _Ж( _ж( he samekh"_symbols;
}

// Hebrew names are spread over three sets: alef and ayin are among the vowels, yod, vavyod and
// 2yod are here, and others such as bet and 2vav are among the consonants. Code that needs all
// letters has to consider this set too.
const Vsk::CUnicodeSet& NeutralLetters()
{
    return "_Ь _Ъ _ь _ъ fi fl ar_ev ar_U ar_u yod vavyod 2yod palochka"_symbols;
}

// Hyphens and underscores are parts of the names; only blanks separate them.
const Vsk::CUnicodeSet& BulletCharacters()
{
    return "blt black_star check_mark white_bullet bullseye white_star black_square white_square "
           "black_up-pointing_triangle white_up-pointing_triangle black_right-pointing_triangle "
           "white_right-pointing_triangle black_down-pointing_triangle white_down-pointing_triangle "
           "black_left-pointing_triangle white_left-pointing_triangle diamonds black_diamond_minus_white_x "
           "lozenge"_symbols;
}

} // namespace Kestrel
