/*
 * Runs the same test scripts interpreted and through precompiled native procedures, and expects
 * equal features, verdicts and failure places. SetNativeCode attaches the native code to an
 * assembly, or leaves the assembly unbound when the two do not match. The last test covers the
 * registry that finds native code by id.
 */
#include "Script/Objects/CalligraphAnalyzerContext.h"
#include "Script/Objects/DiffFeaturesVector.h"
#include "Script/Runtime/CallProcedure.h"
#include "Support/Script/Evaluate.h"

#include <gmock/gmock.h>

namespace Kestrel::Qel {

const CAssemblyNativeCode& GetPrecompiledTestScripts();

namespace {

std::vector<CSourceFile> ReadTestScripts()
{
    return ReadScripts(KESTREL_SOURCE_DIR "/tests/Script/Native");
}

// The features, and then the verdicts or the place of the failure.
std::string RunConstructs(const CAssembly& assembly, int n)
{
    CCalligraphAnalyzerContext context(CRecognizerImage(0, 1));
    CRecVariant variant;
    CDiffFeaturesVector pair(variant, variant, context);
    std::string end;
    try {
        // The same pair serves as input and as result, so the verdict that the script leaves in it
        // can be read after the call.
        end = FormatValue(CallProcedure<Verdict(Integer, FeatureVector, ResultFeatureVector)>(
            *assembly.FindModule(u"Constructs"), CModule::MainProcedure, n, pair, pair));
        end += ' ' + std::to_string(static_cast<int>(pair.GetVerdict()));
    } catch (const CInterpreterError& error) {
        end = error.GetLocationText();
    }
    // Features are read after the try block, so those gathered before a failure are compared too.
    return testing::PrintToString(std::vector(pair.GetFeatures().begin(), pair.GetFeatures().end())) + ' ' + end;
}

TEST(ScriptNativeCode, DoesWhatTheInterpreterDoesAndFailsWhereItFails)
{
    const auto interpreted = CompileScripts(ReadTestScripts());
    const auto native = CompileScripts(ReadTestScripts());
    native->SetNativeCode(&GetPrecompiledTestScripts());
    // If nothing were bound, the comparison below would not test native code at all.
    ASSERT_TRUE(native->FindModule(u"Constructs")->GetNativeProcedure(CModule::MainProcedure));

    const char* const endings[] = { "constructs.script:7: Helpers::Inverse",  "true 0", "false 2", "{} false 0",
                                    "constructs.script:26: Constructs::main", "true 0" };
    for (int n = 0; n < std::ssize(endings); ++n) {
        EXPECT_THAT(RunConstructs(*interpreted, n), testing::EndsWith(endings[n]));
        EXPECT_EQ(RunConstructs(*native, n), RunConstructs(*interpreted, n));
    }
}

TEST(ScriptNativeCode, IsBoundOnlyToTheCodeThatItWasMadeFrom)
{
    const auto isBoundAfter = [](const std::string& before, const std::string& after) {
        std::vector<CSourceFile> files = ReadTestScripts();
        files[0].text.replace(files[0].text.find(before), before.size(), after);
        const auto assembly = CompileScripts(files);
        assembly->SetNativeCode(&GetPrecompiledTestScripts());
        return assembly->GetNativeCode() != nullptr;
    };
    // Added lines and comments keep the binding, although they move the code; a changed constant
    // breaks it.
    EXPECT_TRUE(isBoundAfter("module Helpers;", "\n\n// A comment.\nmodule Helpers;"));
    EXPECT_FALSE(isBoundAfter("0.3", "0.4"));

    // The id is made to match, but main takes a String here, so an equal id alone must not be
    // enough to bind.
    const auto forged = Compile("module Helpers; module Constructs; void main(String text) {}");
    const CAssemblyNativeCode sameId{ forged->GetId(), GetPrecompiledTestScripts().modules };
    forged->SetNativeCode(&sameId);
    EXPECT_EQ(forged->GetNativeCode(), nullptr);
}

TEST(ScriptNativeCode, TheNewestRecordOfAnIdIsFound)
{
    // The registry hands back the addresses of the records themselves, so both must be
    // unregistered before they go out of scope.
    const CAssemblyNativeCode older{ 7 };
    const CAssemblyNativeCode newer{ 7 };
    RegisterAssemblyNativeCode(older);
    RegisterAssemblyNativeCode(newer);
    EXPECT_EQ(FindAssemblyNativeCode(7), &newer);
    EXPECT_EQ(FindAssemblyNativeCode(8), nullptr);
    UnregisterAssemblyNativeCode(newer);
    EXPECT_EQ(FindAssemblyNativeCode(7), &older);
    UnregisterAssemblyNativeCode(older);
    EXPECT_THROW(UnregisterAssemblyNativeCode(older), Vsk::CInternalError);
}

} // namespace

} // namespace Kestrel::Qel
