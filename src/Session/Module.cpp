// Start-up and shut-down of the library. Its tables are built on first use, so all that starts here are the lists of
// the classes that a host creates by name, of precompiled scripts, and of the cells that a setting names.

#include "Context/Structural/StructSubstitutions.h"
#include "Context/Trigramms/TrigrammManager.h"
#include "Platform/Vsk/Setup.h"
#include "Session/HostServices.h"
#include "Session/InitializerList.h"
#include "Session/PrecompiledScripts.h"
#include "Session/SessionGuard.h"
#include "Training/TrainingImage.h"
#include "Training/UserPattern.h"

#include <climits>

namespace Kestrel {
namespace {

// Hosts may set these, though nothing reads them. `kestrel --list-settings` says why.
const Vsk::CCacheSetup<bool> SettingsWithoutEffect[] = {
    { "CJKParams", "AlwaysTreatsCjkLinesAsColumns", false },
    { "Kestrel\\Omnifont", "UseSmallPunctClassifier", true },
    { "Kestrel\\Structural", "UseStructDecisionCompare2", false },
    { "Kestrel\\Structural", "UseStructHypothesesCompare2", false },
};
const Vsk::CCacheSetup<int> NumbersWithoutEffect[] = {
    { "Kestrel\\Cache", "CutoffHeightPercent", 75 },
    { "Kestrel\\Control", "LastPatternsTestBuild", -1 },
    { "Kestrel\\Training", "InsertSymbolDlgX", INT_MIN },
    { "Kestrel\\Training", "InsertSymbolDlgY", INT_MIN },
};
const Vsk::CCacheSetup<Vsk::rational> FractionWithoutEffect("CJKParams", "CjkSpaceRelativeWidthFactor", { 3, 2 });

// While one instance lives, every creation gives that one.
template <class Class>
class CSharedInstance final : public Class {
public:
    // A raw pointer that keeps nothing alive. The destructor empties it, so the next Create makes
    // a new object.
    CSharedInstance() { live_ = this; }
    ~CSharedInstance() override { live_ = nullptr; }

    static Vsk::CPtr<Vsk::IObject> Create() { return live_ ? live_ : new CSharedInstance; }
    static bool IsAlive() { return live_ != nullptr; }

private:
    static inline CSharedInstance* live_ = nullptr;
};

// Unlike CSharedInstance, gives a separate object at each call.
template <class Class>
Vsk::CPtr<Vsk::IObject> CreateInstance()
{
    return new Class;
}

// Both parameters are known at compile time, so the lambdas capture nothing and convert to the
// plain function pointers that a record holds.
template <class Interface, Vsk::CreateObjectFunction Create>
CInitializerRecord ClassRegistration(int order)
{
    return { order, [] { Vsk::RegisterCreateObjectFunction(Interface::ClassName, Create); },
             [] { Vsk::UnregisterCreateObjectFunction(Interface::ClassName); } };
}

// Filled on the first call and the same list ever after, so its count of finished steps lasts from
// start-up to shut-down. The numbers give the order: 1 to 10 at the start, 10 to 1 at the end.
CInitializerList& ModuleInitializers()
{
    static CInitializerList list = [] {
        CInitializerList list;
        list.AddInitializer(
            ClassRegistration<IRecognizerDrawingManners, CSharedInstance<CRecognizerDrawingMannersImpl>::Create>(1));
        list.AddInitializer(ClassRegistration<IRecognizerInfo, CreateInstance<CRecognizerInfoImpl>>(2));
        list.AddInitializer(ClassRegistration<IRecognizerSession, CSharedInstance<CRecognizerSessionGuard>::Create>(3));
        list.AddInitializer(ClassRegistration<IRecognizerSetup, CreateInstance<CRecognizerSetupImpl>>(4));
        list.AddInitializer({ 5, [] { RegisterAssemblyNativeCode(Qel::GetPrecompiledScripts()); },
                              [] { UnregisterAssemblyNativeCode(Qel::GetPrecompiledScripts()); } });
        list.AddInitializer(ClassRegistration<ISimilarImagesFinder, CreateInstance<CSimilarImagesFinder>>(6));
        list.AddInitializer(ClassRegistration<ITrainingImage, CreateInstance<CTrainingImage>>(7));
        list.AddInitializer(ClassRegistration<IUserPattern, CreateInstance<CUserPattern>>(8));
        // Nothing to do at the start. At the end this is the first callback that runs, because
        // step 10 has nothing to undo, so the trigramms are cleared while the scripts and classes
        // are still registered.
        list.AddInitializer({ 9, nullptr, TrigrammManager::Clear });
        list.AddInitializer({ 10, InitStructSubstitutionPenaltyArcs, nullptr });
        return list;
    }();
    return list;
}

} // namespace

// May be called again: once all the steps are done, the list finds none left to run. Calls are not
// counted, so a single TerminateModule undoes them all.
void InitializeModule()
{
    ModuleInitializers().DoInitialization();
}

void TerminateModule()
{
    // The host must have let go of its session by now, since the steps that follow take away the
    // scripts and the classes registered by name.
    VSK_ASSERT(!CSharedInstance<CRecognizerSessionGuard>::IsAlive());
    ModuleInitializers().DoDeinitialization();
}

// Goes by the class name, as a host would, so it reaches CSharedInstance::Create: while a session
// lives, a second call gives that same session and not another one. The module has to be
// initialized first, because the name is registered only by step 3.
Vsk::CPtr<IRecognizerSession> OpenSession()
{
    InitializeModule();
    return Vsk::CreateObject<IRecognizerSession>(IRecognizerSession::ClassName);
}

} // namespace Kestrel
