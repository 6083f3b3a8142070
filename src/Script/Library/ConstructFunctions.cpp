// What the language is made of: literals, variables, calls, choices and sequences, for every type.
#include "Script/Library/Families.h"
#include "Script/Library/Library.h"
#include "Script/Runtime/CallProcedure.h"

#include <bit>

namespace Kestrel::Qel {

namespace {

// The readers of literals take their value straight from the program's code through the state, so
// they have no operands to evaluate.
Integer ReadInteger(CProgramState& state, const CFunction&)
{
    return static_cast<int>(state.ReadIndex());
}

Number ReadNumber(CProgramState& state, const CFunction&)
{
    // The literal is stored as the 64 bits of a double. The bit cast reinterprets them without
    // converting the integer: 0x3FF8000000000000 becomes 1.5, and that is then turned into a
    // Number.
    return Number::FromDouble(std::bit_cast<double>(state.Read<std::uint64_t>()));
}

String ReadString(CProgramState& state, const CFunction&)
{
    return state.ReadStringLiteral();
}

// Adds a variable to the end of the current stack. Variables are later addressed by index, so the
// order in which declarations run decides which index reaches which variable.
template <class T>
void Declare(CProgramState& state, const CFunction&)
{
    state.GetVariables().Push<T>();
}

template <class T>
void Assign(CProgramState& state, const CFunction&)
{
    // The code holds the value's expression first and the variable's index after it. The value is
    // therefore evaluated in a statement of its own; reading the index earlier would take the
    // first bytes of the expression for it.
    T value = state.Evaluate<T>();
    state.GetVariables().Get<T>(state.ReadIndex()).Assign(std::move(value));
}

// T comes from the row that was chosen, and it has to be the type under which Declare or
// PushArgument pushed the variable at that index.
template <class T>
T ReadVariable(CProgramState& state, const CFunction&)
{
    return state.GetVariables().Get<T>(state.ReadIndex()).GetValue();
}

// Evaluates in the caller's state but pushes onto the stack of the callee, so an argument can use
// the caller's variables and becomes a variable of the callee.
template <class T>
void PushArgument(CProgramState& caller, CInterpreterStack& variables)
{
    // A pusher is instantiated for the whole list of script types, and a void type has no value to
    // push. The branch keeps that instantiation compilable.
    if constexpr (!std::is_void_v<T>)
        variables.Push<T>(caller.Evaluate<T>());
}

// PrepareCall indexes this array with the numeric value of a Type, so the order of CScriptTypes
// has to match the order of the Type enumeration.
template <class... Types>
constexpr std::array<void (*)(CProgramState&, CInterpreterStack&), TypeCount> ListArgumentPushers(CTypeList<Types...>)
{
    return { PushArgument<Types>... };
}

// Reads which procedure is called, and evaluates its arguments.
CProgramState PrepareCall(CProgramState& caller, CInterpreterStack& variables)
{
    static constexpr auto Pushers = ListArgumentPushers(CScriptTypes());
    // The order of reading is fixed by the code: module index, procedure index, then the
    // arguments. The module is looked up in the caller's assembly, so a call may lead into another
    // module of it.
    const CModule& module = caller.GetModule().GetAssembly().GetModules()[caller.ReadIndex()];
    const int procedure = static_cast<int>(caller.ReadIndex());
    // Arguments are evaluated in the order of the declared parameters. This both follows the code
    // and makes them the first variables of the callee, before anything it declares itself.
    for (const Type parameter : module.GetProcedure(procedure).parameters)
        Pushers[static_cast<int>(parameter)](caller, variables);
    // The callee shares the caller's callback and keeps a link back to the caller.
    return { module, procedure, variables, caller.GetCallback(), &caller };
}

template <class T>
T Call(CProgramState& state, const CFunction&)
{
    // Every call gets a fresh stack, so a recursive procedure does not touch the variables of its
    // outer calls. The stack is declared before the callee that works on it and is therefore
    // destroyed after it.
    CInterpreterStack variables;
    CProgramState callee = PrepareCall(state, variables);
    return RunForResult<T>(callee);
}

template <class T>
T Choose(CProgramState& state, const CFunction&)
{
    // Operand 0 is the condition, 1 the value if true and 2 the value if false. One branch is
    // evaluated and the other is not run at all, so its calls have no effect.
    const CProgramState::CBlock block(state);
    T value = block.Evaluate<T>(block.Evaluate<Boolean>(0) ? 1 : 2);
    // Moves past the whole block, including the branch that was not taken. Without it, reading
    // would continue inside the block. The value is held in a local because this has to happen
    // after the evaluation and before the return.
    block.Leave();
    return value;
}

// A verified block ends with its last operand, so there is nothing to skip.
template <class T>
T RunSequence(CProgramState& state, const CFunction&)
{
    // Runs the statement for its effect. The second operand is then evaluated from the state
    // directly, which is why Leave is not called here as it is in Choose.
    CProgramState::CBlock(state).Evaluate<Statement>(0);
    return state.Evaluate<T>();
}

// The empty body is enough: CRow::Interpret evaluates the operands before it calls the body, so
// their effects take place and their values are dropped.
template <class... T>
void Discard(const T&...)
{
}

template <class T>
void Display(CProgramState& state, const CFunction&)
{
    // The operand is evaluated even when nothing is traced. It has to be read from the code in any
    // case, and calls within it may have effects.
    const T value = state.Evaluate<T>();
    if (state.IsTracing())
        state.Trace(FormatValue(value));
}

// Has no operand to read, so unlike Display it does nothing at all when tracing is off.
void DisplayZero(CProgramState& state, const CFunction&)
{
    if (state.IsTracing())
        state.Trace(FormatValue(0.0));
}

template <class T>
constexpr CFunction BindDisplay(int code)
{
    // Bind supplies the types and the empty body Discard, and InterpretedBy puts Display in as the
    // interpreter, since a plain body gets the operands but not the state that does the tracing.
    return InterpretedBy<Display<T>>(Bind<Discard<T>, void(T)>(code, "Display"));
}

template <class T>
constexpr CFunction BindDiscard(int code)
{
    return Bind<Discard<T>, void(T)>(code, DiscardName);
}

// Four codes of the type's own table, and the first of its three statements.
template <class T>
constexpr std::array<CFunction, 7> BindType(int conditional, int variable, int call, int sequence, int statements)
{
    // The first four rows yield T and lie in T's own table; the last three are statements and
    // share one table with those of all other types. For Integer, statements is 22, so 22
    // declares, 23 assigns and 24 discards, and Boolean can begin at 25. A new type needs three
    // consecutive statement codes that are still free.
    return { BindConstruct<Choose<T>, T, Boolean, T, T>(conditional, Form::Conditional),
             BindConstruct<ReadVariable<T>, T>(variable, Form::Variable),
             BindConstruct<Call<T>, T>(call, Form::Call),
             BindConstruct<RunSequence<T>, T, Statement, T>(sequence, Form::Sequence),
             BindConstruct<Declare<T>, Statement>(statements, Form::Declaration, {}, TypeOf<T>),
             BindConstruct<Assign<T>, Statement, T>(statements + 1, Form::Assignment, {}, TypeOf<T>),
             BindDiscard<T>(statements + 2) };
}

// clang-format off
constexpr auto TypeRows = Join(
    //                                 choice  variable  call  sequence  statements
    BindType<String>(                  1,      2,        4,    5,        19),
    BindType<Integer>(                 20,     21,       23,   24,       22),
    BindType<Boolean>(                 65,     66,       67,   68,       25),
    BindType<Number>(                  30,     31,       33,   34,       28),
    BindType<Length>(                  32,     33,       34,   35,       31),
    BindType<Angle>(                   16,     17,       18,   19,       34),
    BindType<XCoordinate>(             10,     11,       12,   13,       37),
    BindType<YCoordinate>(             10,     11,       12,   13,       40),
    BindType<Direction>(               5,      6,        7,    8,        43),
    BindType<Point>(                   7,      8,        9,    10,       46),
    BindType<Line>(                    5,      7,        8,    9,        49),
    BindType<Segment>(                 12,     14,       15,   16,       52),
    BindType<Vector>(                  7,      8,        9,    10,       55),
    BindType<Rect>(                    12,     20,       21,   22,       58),
    BindType<ContourPixel>(            3,      6,        7,    8,        61),
    BindType<FirstLevelDecision>(      0,      1,        2,    3,        64),
    BindType<FirstLevelDecisionResult>(0,      1,        2,    3,        67),
    BindType<RecVariant>(              0,      1,        2,    3,        70),
    BindType<ContourPart>(             0,      4,        5,    6,        73),
    BindType<SingleContourPart>(       0,      1,        2,    3,        76),
    BindType<ConnectedContour>(        2,      3,        4,    5,        79),
    BindType<MultipleContourParts>(    0,      2,        3,    4,        90),
    BindType<FeatureVector>(           0,      1,        2,    3,        93),
    BindType<ResultFeatureVector>(     0,      1,        2,    3,        102),
    BindType<Verdict>(                 0,      10,       11,   12,       105),
    BindType<CalligraphContext>(       0,      1,        2,    3,        112),
    BindType<RecognizerImage>(         2,      5,        6,    7,        127),
    BindType<Arc>(                     4,      5,        6,    7,        130),
    BindType<Stick>(                   2,      12,       13,   14,       133),
    BindType<StickExtractionParams>(   1,      2,        3,    4,        145),
    BindType<ProbableGraphemes>(       0,      2,        3,    4,        150));
// clang-format on

constexpr std::array OtherRows = {
    BindConstruct<ReadString, String>(3, Form::Literal),
    BindConstruct<ReadInteger, Integer>(22, Form::Literal),
    BindConstruct<ReadNumber, Number>(32, Form::Literal),

    BindDisplay<Number>(0),
    BindDisplay<Boolean>(1),
    BindDisplay<Integer>(2),
    BindDisplay<Angle>(3),
    BindDisplay<Direction>(4),
    BindDisplay<Length>(5),
    BindDisplay<XCoordinate>(6),
    BindDisplay<YCoordinate>(7),
    BindDisplay<Point>(8),
    BindDisplay<Line>(9),
    BindDisplay<Segment>(10),
    BindDisplay<Vector>(11),
    BindDisplay<Rect>(12),
    BindDisplay<ContourPixel>(13),
    BindDisplay<String>(14),
    InterpretedBy<DisplayZero>(Bind<Discard<>, void()>(15, "DisplayZero")),
    BindConstruct<Call<Statement>, Statement>(16, Form::Call),
    Bind<Discard<>, void()>(17, DiscardName),
    BindConstruct<RunSequence<Statement>, Statement, Statement, Statement>(18, Form::Sequence),
    BindDiscard<CalligraphContext>(110),
    BindDiscard<CalligraphContext>(111),
};

} // namespace

CFunctionGroup GetConstructFunctions()
{
    // Codes 0 to 18 of the statements come from OtherRows and the types begin at 19, so the joined
    // rows do not collide.
    static constexpr auto Rows = Join(TypeRows, OtherRows);
    return Rows;
}

} // namespace Kestrel::Qel
