// Truth values, the logical operators, comparisons, and texts.
#include "Script/Library/Families.h"
#include "Script/Library/Library.h"
#include "Script/Runtime/Variables.h"

namespace Kestrel::Qel {

namespace {

// Hands the value back unchanged, so it can wrap an operand in the middle of an expression. The
// text is put together only while tracing is on.
bool Traced(const CProgramState& state, const char* label, bool value)
{
    if (state.IsTracing())
        state.Trace(label + FormatValue(value) + "\r\n");
    return value;
}

// The row's body, which precompiled code runs. The interpreter runs InterpretNot instead, which
// also logs the operand, so the two have to give the same answer.
Boolean Not(Boolean value)
{
    return !value;
}

// The Russian labels, here and below, are fixed: they are the names of the operands in every log.
Boolean InterpretNot(CProgramState& state, const CFunction&)
{
    return !Traced(state, "аргумент_не = ", state.Evaluate<Boolean>());
}

// The right operand is evaluated only when the left one is not the deciding value.
bool ShortCircuit(CProgramState& state, bool deciding, const char* leftLabel, const char* rightLabel)
{
    const CProgramState::CBlock block(state);
    const bool left = Traced(state, leftLabel, block.Evaluate<Boolean>(0));
    // With false as the deciding value, a false left operand is the answer, and the right one is
    // neither evaluated nor logged. A true left operand leaves the answer to the right one. Or
    // works the same way with true.
    const bool value = left == deciding ? left : Traced(state, rightLabel, block.Evaluate<Boolean>(1));
    // Reached on both paths, so the block is also left properly when the right operand was
    // skipped.
    block.Leave();
    return value;
}

Boolean And(CProgramState& state, const CFunction&)
{
    return ShortCircuit(state, false, "левый_аргумент_и = ", "правый_аргумент_и = ");
}

Boolean Or(CProgramState& state, const CFunction&)
{
    return ShortCircuit(state, true, "левый_аргумент_или = ", "правый_аргумент_или = ");
}

// Stores whether neither of two verdicts has acted, and answers whether one has.
Boolean JoinVerdicts(CProgramState& state, const CFunction&)
{
    const bool first = state.Evaluate<Verdict>();
    // Evaluate stands before && on purpose: the second verdict has to be evaluated even when the
    // first is false. Otherwise ReadIndex below would run with that operand still unread.
    const bool both = state.Evaluate<Verdict>() && first;
    // The index of the variable follows the two operands, so it can be read only now. With
    // verdicts true and false, false is stored and the answer is true.
    state.GetVariables().Get<Verdict>(state.ReadIndex()).Assign(both);
    return !both;
}

template <class Relation, class T>
Boolean Compare(const T& a, const T& b)
{
    return Relation()(a, b);
}

template <class Relation>
Boolean CompareAngles(Angle a, Angle b)
{
    // Angles are ordered by their normalised values, so 370 is not greater than 10, and "<=" holds
    // between them either way round.
    return Relation()(NormalizeAngle(a), NormalizeAngle(b));
}

// The four relations of one type stand five codes apart.
template <class T>
constexpr std::array<CFunction, 4> BindOrder(int less)
{
    // A step of five leaves room for five types side by side: those starting at 8 to 12 fill codes
    // 8 to 27 without a gap. Number, for example, has 8, 13, 18 and 23. A sixth type in this run
    // would collide.
    return { Bind<Compare<std::less<>, T>>(less, "<"), Bind<Compare<std::greater<>, T>>(less + 5, ">"),
             Bind<Compare<std::less_equal<>, T>>(less + 10, "<="),
             Bind<Compare<std::greater_equal<>, T>>(less + 15, ">=") };
}

// Takes both codes because their distance varies: Number has 33 and 40, but Vector has 47 and 48.
template <class T>
constexpr std::array<CFunction, 2> BindEquality(int equal, int notEqual)
{
    return { Bind<Compare<std::equal_to<>, T>>(equal, "=="), Bind<Compare<std::not_equal_to<>, T>>(notEqual, "!=") };
}

Boolean IsBetween(Direction direction, Direction from, Direction to)
{
    // Reduced leaves UndefinedAngle as it is and normalises other directions, so an undefined one
    // is not turned into an ordinary angle on the way.
    return IsAngleBetween(Reduced(direction), Reduced(from), Reduced(to));
}

Boolean IsRectDefined(Rect rect)
{
    // Only the left side is compared, so it alone decides, whatever the other three sides hold.
    return rect.left != Rect::Undefined().left;
}

String Concatenate(const String& a, const String& b)
{
    // The check comes before the text is built, so an overlong one is not allocated. A length of
    // exactly MaxStringLength is accepted.
    CheckInterpreterArgument(a.size() + b.size() <= MaxStringLength, "The text is too long.");
    return a + b;
}

// And, Or and JoinVerdicts are constructs because they evaluate their operands themselves; an
// ordinary row would have them evaluated first, and nothing could be skipped. JoinVerdicts has no
// name and is found by its form. The last row gives a String, so it can use code 0 again.
constexpr std::array LogicRows = {
    Bind<Constant<true>>(0, "true"),
    Bind<Constant<true>>(1, "true"),
    Bind<Constant<true>>(2, "true"),
    Bind<Constant<true>>(3, "true"),
    InterpretedBy<InterpretNot>(Bind<Not>(5, "!")),
    BindConstruct<And, Boolean, Boolean, Boolean>(6, Form::And, "&&"),
    BindConstruct<Or, Boolean, Boolean, Boolean>(7, Form::Or, "||"),
    Bind<CompareAngles<std::less<>>>(28, "<"),
    Bind<CompareAngles<std::greater<>>>(29, ">"),
    Bind<CompareAngles<std::less_equal<>>>(30, "<="),
    Bind<CompareAngles<std::greater_equal<>>>(31, ">="),
    Bind<Compare<std::equal_to<>, String>>(32, "=="),
    Bind<IsBetween>(57, "IsBetween"),
    Bind<Constant<true>>(58, "true"),
    Bind<Constant<false>>(59, "false"),
    BindConstruct<JoinVerdicts, Boolean, Verdict, Verdict>(64, Form::Assignment, {}, TypeOf<Verdict>),
    Bind<&Point::IsDefined>(69, "IsDefined"),
    Bind<&Line::IsDefined>(70, "IsDefined"),
    Bind<&Segment::IsDefined>(71, "IsDefined"),
    Bind<IsRectDefined>(72, "IsDefined"),

    Bind<Concatenate>(0, "+"),
};

// clang-format off
constexpr auto ComparisonRows = Join(
    BindOrder<Number>(8),
    BindOrder<Integer>(9),
    BindOrder<Length>(10),
    BindOrder<XCoordinate>(11),
    BindOrder<YCoordinate>(12),
    BindEquality<Number>(33, 40),
    BindEquality<Integer>(34, 41),
    BindEquality<Angle>(35, 42),
    BindEquality<Direction>(36, 43),
    BindEquality<Length>(37, 44),
    BindEquality<XCoordinate>(38, 45),
    BindEquality<YCoordinate>(39, 46),
    BindEquality<Vector>(47, 48),
    BindEquality<Point>(49, 50),
    BindEquality<Segment>(51, 52),
    BindEquality<Rect>(53, 54),
    BindEquality<Line>(55, 56));
// clang-format on

} // namespace

CFunctionGroup GetLogicFunctions()
{
    // The joined comparisons fill the codes that LogicRows leaves free, so a new Boolean row has
    // to be checked against both lists.
    static constexpr auto Rows = Join(LogicRows, ComparisonRows);
    return Rows;
}

} // namespace Kestrel::Qel
