/*
 * Turns lists of grapheme names into sets that callers receive by const reference. A set that is
 * combined, widened or collected sits in a function-local static, built by the first call and
 * shared by later ones, while a plain list is returned straight from its _grids literal. Composite
 * sets call the functions of their parts, so the parts are ready whichever set is asked for first,
 * and a change to a part reaches the sets built on it. No set may come to depend on itself, since
 * re-entering the initialization of a static is undefined. Accented letters come from the accent
 * table through WithAccents or CollectAccented.
 */
#include "Graphemes/Shapes/NamedGridSets.h"

#include "Graphemes/Accents/GridAccentTable.h"

namespace Kestrel {
namespace {

// These lists serve both with and without their accented letters.
constexpr std::string_view PlainStickLike = "| 1 l I l1 [ ] ! !1 l2 i, vav nunf ar_l";
// Spaces separate the names, and the compiler joins the quoted pieces into one string. The space
// that ends each piece but the last is therefore needed: without it (c) and (R) would run together
// into the single name (c)(R).
constexpr std::string_view PlainUprightSplitClass1 =
    "01 2 3 4 5 6 7 8 9 A B D E E1 F G M O P Q R S W X Y Z << >> a a1 d e g g1 q Б Ф Ч Я б б1 Л Ж (c) "
    "(R) TM # $ % & &1 + ? ?1 @ J нм д2 $1 pm в1 beta1 г1 г1-1 Еу SS o_ Yen ii: i:i: Д1 D-1 d-1 d-2 "
    "Атат Theta theta theta1 gamma Delta delta zeta eta kappa Л1 lambda lambda1 mu Xi xi pi rho rho1 "
    "Sigma sigma1 upsilon chi Omega Euro c/o ar_Z ar_Ti ar_ti ar_k ar_di ar_Di ar_tch ar_n1 ar_sh "
    "ar_J ar_j ar_Ts ar_ts ar_q ar_F ar_f alef Sheqel tet ayin tsadif pe tsadi qof shin shin1 lamed "
    "memf mem samekh pef 01rev 2rev 3rev 4rev 5rev 6rev 9rev %rev ?rev Yat Yat1 Г) К-2 П) За Ха Тц "
    "К-1 Ч-1 Ут B2 b2 k-2 ar_v ar_V1 Ч,1 D2 d2 ocra_0 ohorn uhorn uhorn1";
// The italic list of this class shares y, Д, Э, V and sigma with it, while c, L and L2 are in no
// italic list at all.
constexpr std::string_view PlainUprightSplitClass2 =
    "c y Д Э L L2 V sigma ar_g ar_z ar_z1 ar_E ar_Ye ar_ye ar_b ar_Th ar_th ar_zh ar_L ar_Sh ar_Ch "
    "gimel bet kaf";
// A letter may change its class between the two families or drop out: B is in class 1 upright but
// class 3 italic, R moves to class 4, and 4 and 9 are in none of the italic lists.
constexpr std::string_view PlainItalicSplitClass1 =
    "01 2 3 5 6 7 A E E1 G P S X Y Z a g g1 q Б Ч б б1 (c) (R) $ + ? ?1 +- д2 $1 в1 beta1 г1 г1-1 Еу "
    "SS o_ Yen Д1 d-2 Атат Theta theta theta1 gamma Delta delta zeta kappa lambda lambda1 mu Xi xi "
    "rho1 Sigma sigma1 chi Omega Euro ar_Z ar_Ti ar_ti ar_k ar_di ar_Di ar_tch ar_n1 ar_sh ar_J ar_j "
    "ar_Ts ar_ts ar_q ar_F ar_f alef Sheqel tet ayin tsadif pe tsadi qof shin shin1 lamed pef 01rev "
    "2rev 3rev 4rev 5rev 6rev 9rev %rev ?rev Yat Yat1 Г) К-2 П) За Ха Тц К-1 Ч-1 Ут B2 b2 k-2 ar_v "
    "ar_V1 Ч,1 d2 ocra_0 ohorn uhorn uhorn1";
// The upright lists have e, D, F and 8 in class 1, so for these the answer depends on which family
// the caller picks.
constexpr std::string_view PlainItalicSplitClass2 =
    "e y Д Л Я D V Э F 8 D-1 sigma Л1 ar_g ar_z ar_z1 ar_E ar_b ar_Ye ar_ye ar_Th ar_th ar_zh D2";
constexpr std::string_view PlainUprightSplitClass3 =
    "m rn Ш Ы Ю ff fl fi ffl ffi fr ft tt ty fy tf fo fe fc fa1 ri го rf te ta1 to rt ге то тс те от "
    "ст ет рт ют та га та1 га1 эт эд зд вд ад да ед де од до OE oe AE ae ffi^ fi^ fi/ fi` ri^ ri/ ri` "
    "ri: ti ti/ ti` rc fo1 ro1 to1 ЛЬ НЬ fao ГОтат ГАтат ТОтат ТАтат phi psi omega pi1 prm Fr Pts IJ "
    "ij ar_Kh ar_kh ar_P ar_p ar_p1 ar_t ar_t1 ar_pi vavyod";
// O, Q, M and W belong here for italics, though the upright lists have them in class 1.
constexpr std::string_view PlainItalicSplitClass3 =
    "O Q % M W Ж m rn Ф Ш Ы Ю TM B нм ff fl fi ffl ffi fr ft tt ty fy tf fo fe fc fa1 ri го rf te ta1 "
    "to rt ге то тс те от ст ет рт ют та га та1 га1 эт эд зд вд ад да ед де од до OE oe AE ae ffi^ "
    "fi^ fi/ fi` ri^ ri/ ri` ri: ti ti/ ti` rc fo1 ro1 to1 ЛЬ НЬ fao ГОтат ГАтат ТОтат ТАтат phi psi "
    "omega pi1 prm c/o Fr Pts IJ ij ar_Kh ar_kh ar_P ar_p ar_p1 ar_t ar_t1 ar_pi memf mem samekh "
    "vavyod";
constexpr std::string_view PlainUprightSplitClass4 =
    "П n Ц H И U U, u, u1 N h b Ь Ъ Io io Ц1 Tn tn Tn1 tn1 'n Eng eng H| Н,2 ar_A ar_i ar_gh ar_m "
    "ar_M ar_n ar_Rr ar_rr ar_ea he het tav 2vav l.l";
// The names a1, d, R, << and >> are here as well, all of which are class 1 in the upright lists.
constexpr std::string_view PlainItalicSplitClass4 =
    "П n Ц H И U U, u, u1 N h b Ь Ъ a1 d << >> ii: i:i: 'n Eng eng H| Н,2 Io io d-1 Ц1 Tn tn Tn1 tn1 "
    "R eta pi upsilon ar_A ar_i ar_gh ar_M ar_m ar_n ar_Rr ar_rr ar_ea he het tav 2vav l.l";

bool HasSeparableAccent(const CGridAccentEntry& entry)
{
    return IsSeparableAccent(entry.kind);
}

// Either the kind of accent touches its letter, or the entry says that the mark of this very
// letter is attached. As a separable accent is required too, the matches are a subset of those of
// HasSeparableAccent, which the subtraction in MultiPartGrids builds on.
bool HasTouchingAccent(const CGridAccentEntry& entry)
{
    return HasSeparableAccent(entry) && (IsTouchingAccent(entry.kind) || entry.isAttached);
}

// The base must itself be in StickGrids. A letter with two marks whose base is an already marked
// stick does not pass.
bool IsMarkedStick(const CGridAccentEntry& entry)
{
    return IsAccentAbove(entry.kind) && StickGrids().Has(entry.base);
}

// Each table entry is judged by itself and not by what has been collected so far, so the order of
// the walk does not matter here as it does in WithAccents.
CGridSet CollectAccented(bool (*fits)(const CGridAccentEntry&))
{
    const CGridAccentTable& accents = GetGridAccentTable();
    CGridSet grids;
    for (const GridId grid : accents.Graphemes())
        if (fits(accents[grid]))
            grids.Add(grid);
    return grids;
}

// A letter with two marks follows its base with one, whose id is lower.
CGridSet WithAccents(CGridSet grids)
{
    const CGridAccentTable& accents = GetGridAccentTable();
    // The loop adds to the very set it tests, so one pass is enough as long as the ids rise: with
    // a letter in the set, its form with one mark goes in first and then serves as the base of the
    // form with two. Kinds that are not separable are not followed, so such letters have to be
    // named in the list.
    for (const GridId grid : accents.Graphemes())
        if (HasSeparableAccent(accents[grid]) && grids.Has(accents[grid].base))
            grids.Add(grid);
    return grids;
}

CGridSet CollectByPrefix(std::string_view prefix)
{
    CGridSet grids;
    for (const GridId grid : CGridSet::AllValid()) {
        // Stopping instead of skipping relies on AllValid() giving the ids in rising order. User
        // graphemes are never matched by name.
        if (grid >= FirstUserGrid)
            break;
        if (GetGridNameUtf8(grid).starts_with(prefix))
            grids.Add(grid);
    }
    return grids;
}

} // namespace

// IsMarkedStick tests bases against this set, so a name added here also brings its forms with an
// accent above into AccentedStickGrids.
const CGridSet& StickGrids()
{
    return "| I l 1 l1 |1 ar_l"_grids;
}

const CGridSet& StickLikeGrids()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainStickLike));
    return grids;
}

const CGridSet& UprightSplitClass1()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainUprightSplitClass1));
    return grids;
}

const CGridSet& UprightSplitClass2()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainUprightSplitClass2));
    return grids;
}

const CGridSet& ItalicSplitClass1()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainItalicSplitClass1));
    return grids;
}

const CGridSet& ItalicSplitClass2()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainItalicSplitClass2));
    return grids;
}

const CGridSet& UprightSplitClass3()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainUprightSplitClass3));
    return grids;
}

const CGridSet& ItalicSplitClass3()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainItalicSplitClass3));
    return grids;
}

const CGridSet& UprightSplitClass4()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainUprightSplitClass4));
    return grids;
}

const CGridSet& ItalicSplitClass4()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainItalicSplitClass4));
    return grids;
}

// The union is made from the plain lists and not from the four functions above, so it is not
// widened. A marked letter can be in UprightSplitClass1() and yet not here, unless a list names
// it, as class 3 does with fi^.
const CGridSet& UprightSplitClasses()
{
    static const CGridSet grids = CGridSet(PlainUprightSplitClass1) | CGridSet(PlainUprightSplitClass2)
                                  | CGridSet(PlainUprightSplitClass3) | CGridSet(PlainUprightSplitClass4);
    return grids;
}

const CGridSet& ItalicSplitClasses()
{
    static const CGridSet grids = CGridSet(PlainItalicSplitClass1) | CGridSet(PlainItalicSplitClass2)
                                  | CGridSet(PlainItalicSplitClass3) | CGridSet(PlainItalicSplitClass4);
    return grids;
}

// Six other sets take these symbols in directly, and NarrowShapeGrids and NarrowOrBracketGrids get
// them through DashQuoteSlashGrids, so a symbol added here counts as a mark or narrow shape there
// too.
const CGridSet& GeometricSymbolGrids()
{
    return "black_triangle_up white_triangle_up black_triangle_down white_triangle_down black_diamond "
           "white_diamond black_circle white_circle bullseye black_square white_square black_star white_star "
           "black_triangle_right white_triangle_right black_triangle_left white_triangle_left "
           "black_diamond_x tick"_grids;
}

const CGridSet& DashQuoteSlashGrids()
{
    static const CGridSet grids = GeometricSymbolGrids() | "- ч- ' ` \" / \\ ar_! ar_?"_grids;
    return grids;
}

const CGridSet& DotCommaGrids()
{
    return ". , : ; ;rev ,rev ar_:"_grids;
}

// The backslash only escapes the quote for C++. The name is a quote followed by 1, a different
// grapheme from the plain quote in DashQuoteSlashGrids.
const CGridSet& LowDoubleQuoteGrids()
{
    return "\"1"_grids;
}

const CGridSet& SlashGrids()
{
    return "/ \\"_grids;
}

// The square brackets are already here through PlainStickLike, so of BracketGrids only the round
// and curly ones are new to NarrowOrBracketGrids.
const CGridSet& NarrowShapeGrids()
{
    static const CGridSet grids =
        DashQuoteSlashGrids() | DotCommaGrids() | LowDoubleQuoteGrids() | CGridSet(PlainStickLike);
    return grids;
}

const CGridSet& BracketGrids()
{
    return "( ) { } [ ]"_grids;
}

const CGridSet& NarrowOrBracketGrids()
{
    static const CGridSet grids = NarrowShapeGrids() | BracketGrids();
    return grids;
}

const CGridSet& LigatureGrids()
{
    return "нм ff fl fi ffl ffi fr ft tt ty fy tf fo fe fc fa1 ri го rf te ta1 to rt ге то тс те от ст ет рт "
           "ют та га та1 га1 эт эд зд вд ад да ед де од до OE oe ae ffi^ fi^ fi/ fi` ri^ ri/ ri` ri: ti ti/ "
           "ti` rc fo1 ro1 to1 ЛЬ НЬ fao ij"_grids;
}

const CGridSet& DescenderTailGrids()
{
    return "Д Ц Щ u, Н, Ж,"_grids;
}

// Only the forward slash is meant: the backslash is in SlashGrids, but neither here nor in
// MarkOrBracketGrids, which builds on this set.
const CGridSet& SlashBracketGrids()
{
    return "/ ( ) [ ] { }"_grids;
}

// UNKNOWN is a grapheme name like the rest, so that grapheme passes as a mark too, whereas ! and ?
// do not.
const CGridSet& MarkOrBracketGrids()
{
    static const CGridSet grids =
        SlashBracketGrids() | GeometricSymbolGrids() | "\" ' * + , - . : ; ^ _ ~ ` \"1 -- UNKNOWN ="_grids;
    return grids;
}

// This is no superset of StickGrids: |1 and ar_l are only there, and l2 is only here.
const CGridSet& StickOrTGrids()
{
    return "l | I 1 l1 t l2"_grids;
}

// The i with ogonek has to be named, because i is not in StickGrids and IsMarkedStick looks for
// accents above.
const CGridSet& AccentedStickGrids()
{
    static const CGridSet grids = "i,"_grids | CollectAccented(IsMarkedStick);
    return grids;
}

// The Latin and the Cyrillic letter are separate graphemes however alike they look, so both are
// named, as in RShapeGrids.
const CGridSet& NShapeGrids()
{
    return "n п"_grids;
}

const CGridSet& RShapeGrids()
{
    return "r г"_grids;
}

const CGridSet& SideBySideGrids()
{
    return "\" \"1 % TM нм Ы ii: i:i: i: prm c/o IJ ij << >> 1of2 1of4 3of4 1of8 3of8 5of8 7of8 l.l"_grids;
}

// Taking the touching accents from the separable ones leaves the letters whose mark stands apart.
// The subtraction is done before the union, so a listed name such as ri^ stays in whatever the
// accent table says of it.
const CGridSet& MultiPartGrids()
{
    static const CGridSet grids =
        "! % : ; = ? j +- ri ri^ ri: o_ ii: i:i: -% ri/ ri` !1 ?1 ij 'n |1 arr_UD_ div ~= == <= >="_grids
        | (CollectAccented(HasSeparableAccent) - CollectAccented(HasTouchingAccent));
    return grids;
}

const CGridSet& DotCommaDashGrids()
{
    return ". , --"_grids;
}

const CGridSet& RasterClassGrids()
{
    return "01 2 3 4 7 8 9 A B E E1 F G P R X Y Z a b d g g1 k q У E: e: Б Д Ж Ф Ч Я б б1 Л Й (c) (R) SS Уv "
           "Yen Pnd N~ Д1 Delta delta kappa mu rho rho1 Sigma Omega ar_B ar_b ar_k ar_P ar_F ar_f alef tsadi "
           "shin shin1 tet pe Sheqel lamed"_grids;
}

const CGridSet& RoundSmallGrids()
{
    return "o c a1 з"_grids;
}

const CGridSet& HebrewAndPunctuationGrids()
{
    return ". , : ; O ? ! ~ ` \" + - = +- < > | || [ ] ( ) { } ar_: ar_? ar_! ;rev ,rev ' \"1 Sheqel alef "
           "bet gimel dalet he vav zayin het tet yod kaff kaf lamed memf mem nunf nun samekh ayin pef pe "
           "tsadif tsadi qof resh shin shin1 tav 2vav vavyod 2yod h_= h_- h_, h_' h_\" h_\"1 h_( h_) "
           "aleflamed h_. bet1"_grids;
}

// WithAccents takes its argument by value, so the widening works on a copy and leaves the set of
// the literal as it was.
const CGridSet& MonospaceClassGrids()
{
    static const CGridSet grids =
        WithAccents("01 2 3 4 5 6 7 8 9 A B C D E E1 F G H K M N O P Q R S V U W X Y Z a a1 b d e f g g1 h k k1 n q Б "
                    "И П У Ц Ч Ъ Ь Э б б1 в1 beta1 г1 г1-1 д2 SS Еу Yen Д1 gamma Delta delta zeta kappa lambda "
                    "lambda1 mu xi Xi rho rho1 sigma Sigma sigma1 upsilon phi chi psi Omega omega pi1 Euro"_grids);
    return grids;
}

const CGridSet& SmallPunctuationGrids()
{
    static const CGridSet grids = GeometricSymbolGrids() | ". , ; : ' ar_:"_grids;
    return grids;
}

const CGridSet& NarrowStemGrids()
{
    return "| I J l 1 [ ] { } ( ) ' . , : ; г r < > П n Ц H И U u1 N || н- ч- т- д- я- K -н -ц Ь ar_: "
           "upsilon s1 l.l"_grids;
}

const CGridSet& CVGrids()
{
    return "c v"_grids;
}

const CGridSet& HMDGrids()
{
    return "h m d"_grids;
}

const CGridSet& MNDGrids()
{
    return "m n d"_grids;
}

const CGridSet& FGrids()
{
    return "f"_grids;
}

const CGridSet& DGrids()
{
    return "d"_grids;
}

// The letter m comes in through HMDGrids, although TripleStemLetterGrids has it as well. A change
// to HMDGrids changes this set too.
const CGridSet& StemPairGrids()
{
    static const CGridSet grids = HMDGrids() | "U u1 H K a1 Ц n п d k k1 M- L ii: i:i: l.l R"_grids;
    return grids;
}

const CGridSet& WideStemGrids()
{
    return "h m ш щ M d Ы k k1 W"_grids;
}

const CGridSet& SolidShapeGrids()
{
    static const CGridSet grids =
        WithAccents("01 2 3 4 5 6 7 8 9 A B D E E1 F G M N P Q R S W X Y Z a a1 d e f g g1 k q У Б Ф Ч Э Я б б1 Ж (c) "
                    "(R) TM # $ % & &1 + ? ?1 @ = +- нм д2 $1 pm в1 beta1 k1 SS Еу Yen Д1 Атат Theta theta theta1 "
                    "gamma Delta delta zeta kappa lambda1 mu xi Xi rho1 sigma Sigma sigma1 phi chi psi Omega omega "
                    "pi1 Euro"_grids);
    return grids;
}

// Collects just what MultiPartGrids subtracts, so by the accent table a letter with a separable
// accent goes to one of the two sets and not to both.
const CGridSet& ConnectedPartGrids()
{
    static const CGridSet grids = "ь ъ b p q d 6 б б1 h k Q ( ) / \\ y"_grids | CollectAccented(HasTouchingAccent);
    return grids;
}

const CGridSet& ContourClassGrids()
{
    return "W ге П | s m d га1 fc Й Ю И Я 1of8 O: ri: a^ ti` ar_l n~"_grids;
}

const CGridSet& UStemGrids()
{
    static const CGridSet grids = WithAccents("U u1 И Н П Ц Л ii: i:i: У V l.l"_grids);
    return grids;
}

const CGridSet& BowlGrids()
{
    static const CGridSet grids = WithAccents("o a1 d q"_grids);
    return grids;
}

const CGridSet& StickAndDelimiterGrids()
{
    static const CGridSet grids = WithAccents("1 l | I << >> t . , < > +- / )"_grids);
    return grids;
}

// Apart from being widened with accents, this differs from ConfusableGrids1 in listing the hyphen
// where that one lists j.
const CGridSet& URLConfusableGrids()
{
    static const CGridSet grids = WithAccents(CGridSet(PlainStickLike) | "> < >> << u J - / )"_grids);
    return grids;
}

const CGridSet& MarkGridsOmnifont1()
{
    static const CGridSet grids =
        GeometricSymbolGrids()
        | ". ,rev \"1 \" ' ` ^ ~ * dg TM ar_! ar_? (c) (R) н- -н и- -ц ч- M- T- д- я- TM- -TM << >> \\"_grids;
    return grids;
}

// The list differs from that of MarkGridsOmnifont1 only by the comma and the underscore. Any other
// mark has to be added to both to keep it so.
const CGridSet& MarkGridsOmnifont2()
{
    static const CGridSet grids =
        GeometricSymbolGrids()
        | ", . _ ,rev \"1 \" ' ` ^ ~ * dg TM ar_! ar_? (c) (R) н- -н и- -ц ч- M- T- д- я- TM- -TM << >> \\"_grids;
    return grids;
}

const CGridSet& ConfusableGrids1()
{
    static const CGridSet grids = CGridSet(PlainStickLike) | "> < >> << u J j ) /"_grids;
    return grids;
}

// The sticks are named one by one and not through PlainStickLike, so the square brackets and ! are
// not in this set. On the other hand it has t and s, which ConfusableGrids1 lacks.
const CGridSet& ConfusableGrids2()
{
    return "> < >> << u 1 l | I t s ) /"_grids;
}

const CGridSet& LetterLigatureGrids()
{
    return "oe OE ae AE НЬ ЛЬ IJ ij AE/ ae/ oe/ Fr Pts"_grids;
}

const CGridSet& DigitSubsetGrids()
{
    return "3 4 5 7 9"_grids;
}

// Nothing is widened here, so each marked form needs a name of its own: g_A: does not follow from
// g_A.
const CGridSet& GFamilyGrids()
{
    return "g_A g_A1 g_A2 g_B g_B1 g_B2 g_C g_C1 g_D g_D1 g_E g_E1 g_E2 g_F g_F1 g_G g_G1 g_G2 g_H g_H1 g_H2 "
           "g_I g_I1 g_J g_J1 g_K g_K1 g_K2 g_L g_L1 g_L2 g_M g_M1 g_M2 g_N g_N1 g_N2 g_O g_O1 g_P g_P1 g_Q "
           "g_Q1 g_R g_R1 g_R2 g_S g_S1 g_S2 g_T g_T1 g_U g_U1 g_V g_V1 g_V2 g_W g_W1 g_W2 g_X g_Y g_Y1 g_Y2 "
           "g_Z g_Z1 g_a g_a1 g_b g_c g_d g_e g_f g_f1 g_g g_i g_j g_k1 g_l g_o g_q g_r g_s1 g_s2 g_t g_x "
           "g_x1 g_y1 g_z1 g_A: g_A1: g_A2: g_O: g_O1: g_U: g_U1: g_a: g_a1: g_o: g_a:e g_o:e g_u:e g_ch "
           "g_ck g_ck1 g_ff g_fi g_fl g_ll g_sch g_si g_sl g_ss g_st g_sz g_tt g_tz g_ft g_= g_e_up g_0 g_s3 "
           "G_A G_B G_C G_D G_E G_F G_G G_H G_IJ G_K G_L G_M G_N G_O G_P G_Q G_R G_S G_T G_U G_V G_W G_X G_Y "
           "G_Z g_O~ g_o~ g_A^ g_a^ g_a1^ g_A` g_a` g_a1` g_A/ g_a/ g_a1/ g_E^ g_e^ g_E` g_e` g_E: g_e: g_G, "
           "g_g' g_I^ g_i^ g_I` g_i` g_I: g_i: g_K, g_k, g_L, g_l, g_N, g_n, g_O^ g_o^ g_R, g_r, g_S, g_s, "
           "g_U^ g_u^ g_s2, g_s3,"_grids;
}

// Each of these is in GFamilyGrids as well, so a new one has to be added to both lists to keep
// this a subset.
const CGridSet& GFamilyCommaGrids()
{
    return "g_G, g_K, g_k, g_L, g_l, g_N, g_n, g_R, g_r, g_S, g_s, g_s2, g_s3,"_grids;
}

// A new grapheme with the arabic_ prefix turns up here by itself. New punctuation stays out only
// if it is added to ArabicPunctuationGrids.
const CGridSet& ArabicLetterNoAlefGrids()
{
    static const CGridSet grids = ArabicGrids() - ArabicPunctuationGrids() - "arabic_alef"_grids;
    return grids;
}

const CGridSet& ColonSemicolonGrids()
{
    return ": ; arabic_semicolon ;rev"_grids;
}

// A mark and its form ending in _up are two graphemes, so ^ and ^_up are both listed.
const CGridSet& MarkAndAccentGrids()
{
    static const CGridSet grids =
        GeometricSymbolGrids()
        | "\"1 \" ' ` ^ ~ - , . _ ar_- :_up ^_up /_up `_up .:_up ::_up t_up I_up f_up 1_up |_up o_up o/_up "
          "g_e_up ~_up (_up -_up \"_up '_up v_up !_up !:_up ._up ,_dn ,_dn1 yod over 2yod so_left "
          "chang_left"_grids;
    return grids;
}

// Shares no member with LowMarkGrids: the plain double quote is here and the low one, "1, is
// there.
const CGridSet& HighMarkGrids()
{
    return "\" ' ` ^ ~ * dg TM ч- ar_! ar_? o_"_grids;
}

const CGridSet& LowMarkGrids()
{
    return ", . _ \"1 ,rev"_grids;
}

const CGridSet& StemRunGrids()
{
    return "|| |||"_grids;
}

const CGridSet& DoubleStemLetterGrids()
{
    return "n U Н И П Ц Н, u1"_grids;
}

const CGridSet& TripleStemLetterGrids()
{
    return "m Ш Щ"_grids;
}

// The whole prefix counts: names that begin with ar_, such as ar_b, do not match and are not
// collected.
const CGridSet& ArabicGrids()
{
    static const CGridSet grids = CollectByPrefix("arabic_");
    return grids;
}

const CGridSet& ArabicPunctuationGrids()
{
    return "arabic_comma arabic_semicolon arabic_question"_grids;
}

} // namespace Kestrel
