/*
 * Compiles script sources held in strings and checks the language itself: what is evaluated and
 * when, control flow, name lookup, and the texts of compile errors. Single expressions go through
 * ExpectValues or Evaluate. Whole modules go through Trace, which runs main of the last module and
 * returns the lines it logged, so the order of evaluation shows as the order of lines. The
 * compiler test calls Compile alone and compares complete messages.
 */
#include "Script/Runtime/CallProcedure.h"
#include "Support/Script/Evaluate.h"

#include <gmock/gmock.h>

namespace Kestrel::Qel {

namespace {

using testing::ElementsAre;

class CTraceLog final : public CInterpretationLog {
public:
    std::vector<std::string> lines;

    std::uint32_t GetFlags() const override { return WantsTraceLines; }
    void OnTraceLine(const CProgramState&, const std::string& text) override { lines.push_back(text); }
};

// What the main procedure of the last module displays.
std::vector<std::string> Trace(const std::string& source)
{
    CTraceLog log;
    // The compiled assembly is a temporary that lives until the end of this statement, so the
    // module stays valid throughout the call.
    CallProcedure<void()>(log, Compile(source)->GetModules().back(), CModule::MainProcedure);
    return log.lines;
}

TEST(ScriptLanguage, EvaluatesOnlyWhatItMust)
{
    // Dividing by zero is an error, so a case with 1 / 0 passes only if that part is skipped. &&
    // binds tighter than ||, and a variable may be declared without a value but not read before it
    // has one.
    ExpectValues({
        { "true ? 1 : 1 / 0", "1.000" },
        { "1 > 2 ? 0.5 : 2 > 3 ? 1 : 2", "2.000" },
        { "false && 1 / 0 > 0", "false" },
        { "true || 1 / 0 > 0 && false", "true" },
        { "let n = 1; if (n > 1) n = 10; else if (n > 0) { let m = 2; n = n + m; } else n = 20; n", "3" },
        { "Integer n; if (false) n = 1; n", "error" },
    });
}

TEST(ScriptLanguage, ProceduresReturnFromAnyDepth)
{
    // Classify(5) displays "small" on its way to returning "five". Classify(1) displays it too,
    // but its result is dropped. 11.Classify passes 11 as the argument, and 22 is above 20.
    EXPECT_THAT(Trace(R"(
        module Test;
        String Classify(Integer n) {
            if (n < 10) {
                if (n < 0) return "negative";
                Display("small");
            }
            if (n == 5) { return "five"; } else n = n * 2;
            return n > 20 ? "large" : "plain";
        }
        void main() { Display(Classify(-1)); Display(Classify(5)); Classify(1); Display(11.Classify); return; Display(0); }
    )"),
                ElementsAre("negative", "small", "five", "small", "large"));
}

TEST(ScriptLanguage, FindsNamesInItsModuleThenInUsedOnesThenInTheLibrary)
{
    // Half uses One ahead of its definition. Abs(-1) finds the Integer version in Shared, while
    // Abs(-1.0) fits only the library's. Kind(1) takes the module's own, though it is defined
    // after main; Kind(1px) goes on to Shared, because the own one takes no length.
    EXPECT_THAT(Trace(R"(
        module Shared;
        const Half = One / 2;
        const One = 1;
        Integer Abs(Integer n) { return 100; }
        String Kind(Number n) { return "shared"; }
        String Kind(Length n) { return "length"; }
        module Тест;
        use Shared;
        void main() {
            Display(Half); Display(Abs(-1)); Display(Abs(-1.0));
            Display(Kind(1)); Display(Kind(1px)); Display(Shared::Kind(1));
        }
        String Kind(Number n) { return "own"; }
    )"),
                ElementsAre("0.500", "100", "1.000", "own", "length", "shared"));
}

TEST(ScriptLanguage, TracesTheOperandsOfLogicalOperatorsInOrder)
{
    // The logged names mean the left operand of "and", the left of "or", the operand of "not" and
    // the right of "or". The right operand of && has no line, because false on its left settles
    // the result.
    EXPECT_THAT(Trace(R"(
        module Test;
        Integer Shown(Integer n) { Display(n); return n; }
        void main() { Min(Shown(1), Shown(2), Shown(3)); DisplayZero; false && true || !true; }
    )"),
                ElementsAre("1", "2", "3", "0", "левый_аргумент_и = false\r\n", "левый_аргумент_или = false\r\n",
                            "аргумент_не = true\r\n", "правый_аргумент_или = false\r\n"));
}

TEST(ScriptLanguage, HoldsMoreVariablesThanOneByteCounts)
{
    // The last of these 301 variables has index 300, more than one byte can hold.
    std::string source = "let v0 = 0;";
    for (int i = 1; i <= 300; ++i)
        source += "let v" + std::to_string(i) + " = v" + std::to_string(i - 1) + " + 1;";
    EXPECT_EQ(Evaluate(source + "v300"), "300");
}

TEST(ScriptCompiler, TellsWhereAMistakeIsAndWhatItExpected)
{
    const std::pair<std::string, std::string> cases[] = {
        { "void main() { let n = 1 }", "2:25: expected ';', found '}'" },
        { "void main() { let n = ; }", "2:23: expected an expression, found ';'" },
        { "void main() { \"é\" + x; }", "2:21: expected a variable, a constant or a function, found 'x'" },
        { "void main() { { let n = 1; } n = 2; }", "2:30: expected a variable, found 'n'" },
        { "void main(Rect n) { let n = 1; }", "2:25: expected a name that no variable has yet, found 'n'" },
        { "void main() { if (1) return; }", "2:19: expected Boolean, found Integer" },
        { "void main() { Round(1px); }", "2:15: expected Round(Number), found Round(Length)" },
        { "void F() { } void main() { let n = F; }", "2:36: expected a value, found a call that has none" },
        { "void F(Number a, Integer b) {} void F(Integer a, Number b) {} void main() { F(1, 1); }",
          "2:77: expected F(Number, Integer) or F(Integer, Number), found the ambiguous F(Integer, Integer)" },
        { "Integer F(Boolean b) { if (b) return 1; }", "2:9: expected 'return' on every way through 'F'" },
        { "void main() { 3cm; }",
          "2:15: expected a plain number, one with 'px' or a whole one with 'deg', found '3cm'" },
        { "void main() { 4294967296; }", "2:15: expected a smaller number, found '4294967296'" },
        { "void main() { \"open; }", "2:15: expected a closing quote on this line" },
        { "void main() {", "2:14: expected '}', found the end of the file" },
        { "Foo main() {}", "2:1: expected a type, found 'Foo'" },
        { "use Other;", "2:5: expected the name of a module, found 'Other'" },
        { "module Test;", "2:8: expected a new name: 'Test' is defined at test.script:1" },
        { "const A = A; void main() { A; }", "2:11: expected a constant that is not defined by itself, found 'A'" },
        { "void F() { G; }\nvoid G() { F; }", "2: Test::F: the procedure calls itself" },
    };
    for (const auto& mistake : cases)
        EXPECT_THAT([&] { Compile("module Test;\n" + mistake.first); },
                    testing::ThrowsMessage<CCompileError>("test.script:" + mistake.second));
}

} // namespace

} // namespace Kestrel::Qel
