/*
 * Compiles snippets of script, runs them and compares the text of their last value. Evaluate wraps
 * a snippet in a main procedure that ends by storing the expression in a variable, and the log
 * given to CallProcedure copies the text of that variable when the procedure is left. A
 * CInterpreterError becomes a text here, while a CCompileError passes through Evaluate and is
 * caught by ExpectValues.
 */
#include "Support/Script/Evaluate.h"

#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Objects/StructFirstLevelDecision.h"
#include "Script/Runtime/CallProcedure.h"

#include <gtest/gtest.h>

namespace Kestrel::Qel {

namespace {

class CLastVariableLog final : public CInterpretationLog {
public:
    std::string text;

    std::uint32_t GetFlags() const override { return WantsEvents; }
    void OnLeaveProcedure(const CProgramState& state) override
    {
        // The text is overwritten at each leaving. Main is left last and declares value_ last, so
        // its value is the one that remains.
        text = state.GetVariables()[state.GetVariables().GetCount() - 1].ToString();
    }
};

CRecVariant VariantOf(std::u16string_view name)
{
    CRecVariant variant;
    variant.grid = GetGridByUnicodeName(name);
    return variant;
}

} // namespace

std::shared_ptr<CAssembly> Compile(const std::string& source)
{
    return CompileScripts(std::array{ CSourceFile{ "test.script", source } });
}

std::string Evaluate(std::string_view source, const CRecognizerImage& cell)
{
    // Splits after the last ";" or "}", so the expression itself may contain neither. If there is
    // none, npos + 1 wraps to 0 and the whole source is the expression.
    const size_t expression = source.find_last_of(";}") + 1;
    const auto assembly = Compile("module Test; void main(CalligraphContext cell, FeatureVector pair, "
                                  "ResultFeatureVector features, FirstLevelDecision decision, "
                                  "FirstLevelDecisionResult result) {\n"
                                  + std::string(source.substr(0, expression))
                                  + " let value_ = " + std::string(source.substr(expression)) + ";\n}");

    CCalligraphAnalyzerContext context(cell, u"Normal");
    CRecVariant first = VariantOf(u"a");
    CRecVariant second = VariantOf(u"o");
    CDiffFeaturesVector features(first, second, context);
    CStructFirstLevelDecision decision;
    CLastVariableLog log;
    try {
        CallProcedure<void(CalligraphContext, FeatureVector, ResultFeatureVector, FirstLevelDecision,
                           FirstLevelDecisionResult)>(log, *assembly->GetModule(0), CModule::MainProcedure, context,
                                                      features, features, decision, decision);
    } catch (const CInterpreterError&) {
        return "error";
    }
    return log.text;
}

void ExpectValues(const std::vector<CExpectedValue>& cases, const CRecognizerImage& cell)
{
    for (const auto& [source, text] : cases) {
        try {
            EXPECT_EQ(Evaluate(source, cell), text) << source;
        } catch (const CCompileError& error) {
            // Caught inside the loop, so the cases after a broken one still run.
            ADD_FAILURE() << source << '\n' << error.what();
        }
    }
}

} // namespace Kestrel::Qel
