/*
 * Runs a body so that a processor fault in it comes out as a C++ exception with a readable
 * message. RunGuarded makes a frame current on the thread, installs the handlers unless an outer
 * call on this thread already has, and marks a resume point. OnFault stores the fault in that
 * frame and jumps back to the point; RecordOf and FormatSehExceptionMessage then make the text,
 * and the exception is thrown outside the signal handler.
 */
#include "Platform/Vsk/ProcessorExceptions.h"

#include "Platform/Vsk/Current.h"
#include "Platform/Vsk/Strings.h"

#include <algorithm>
#include <cfenv>
#include <cinttypes>
#include <csetjmp>
#include <csignal>
#include <memory>

namespace Vsk {
namespace {

#ifdef KESTREL_SANITIZED
constexpr bool AreFaultsCaught = false;
#else
constexpr bool AreFaultsCaught = true;
#endif

constexpr uint32_t AccessViolation = 0xC0000005;
constexpr int NoSignal = 0;
constexpr int AnyCause = 0;

// A row with NoSignal gives a text to a code but is never chosen for a signal. Rows with a
// particular cause must stand before the AnyCause row of their signal: SIGBUS with BUS_ADRALN
// gives 0x80000002, with another cause 0xC0000006. Every signal in FaultSignals needs an AnyCause
// row, because RecordOf uses the search result without a check for the end.
struct KnownException {
    uint32_t code;
    int signal;
    int cause;
    const char* text;
};

// The first row that matches a signal gives its code.
constexpr KnownException KnownExceptions[] = {
    { 0x80000001, NoSignal, AnyCause,
      "Guard page exception. A page of memory that marks the end of a data structure, such as a stack or an array, has "
      "been accessed." },
    { 0x80000002, SIGBUS, BUS_ADRALN,
      "Alignment fault. A datatype misalignment was detected in a load or store instruction." },
    { 0x80000003, NoSignal, AnyCause, "Breakpoint. A hard-coded breakpoint has been reached." },
    { 0x80000004, NoSignal, AnyCause, "Single step. A single step or trace operation has just been completed." },
    { AccessViolation, SIGSEGV, AnyCause,
      "Access violation. The instruction referenced memory that could not be accessed." },
    { 0xC0000006, SIGBUS, AnyCause,
      "In-page error. The instruction referenced memory but required data were not placed into memory because of an "
      "I/O error." },
    { 0xC0000008, NoSignal, AnyCause, "An invalid handle was specified." },
    { 0xC0000017, NoSignal, AnyCause,
      "Not enough memory. Not enough virtual memory or paging file quota is available to complete the specified "
      "operation." },
    { 0xC0000096, SIGILL, ILL_PRVOPC, "Privileged instruction." },
    { 0xC000001D, SIGILL, AnyCause, "Illegal instruction. An attempt was made to execute an illegal instruction." },
    { 0xC0000025, NoSignal, AnyCause, "Noncontinuable exception. Windows cannot continue from this exception." },
    { 0xC0000026, NoSignal, AnyCause, "An invalid exception disposition was returned by an exception handler." },
    { 0xC000008C, SIGFPE, FPE_FLTSUB, "Array bounds exceeded." },
    { 0xC000008D, NoSignal, AnyCause, "Floating-point denormal operand." },
    { 0xC000008E, SIGFPE, FPE_FLTDIV, "Floating-point division by zero." },
    { 0xC000008F, SIGFPE, FPE_FLTRES, "Floating-point inexact result." },
    { 0xC0000091, SIGFPE, FPE_FLTOVF, "Floating-point overflow." },
    { 0xC0000092, NoSignal, AnyCause, "Floating-point stack check." },
    { 0xC0000093, SIGFPE, FPE_FLTUND, "Floating-point underflow." },
    { 0xC0000094, SIGFPE, FPE_INTDIV, "Integer division by zero." },
    { 0xC0000095, SIGFPE, FPE_INTOVF, "Integer overflow." },
    { 0xC0000090, SIGFPE, AnyCause, "Floating-point invalid operation." },
    { 0xC00000FD, NoSignal, AnyCause, "Stack overflow. A new guard page for the stack cannot be created." },
    { 0xE06D7363, NoSignal, AnyCause, "Microsoft C++ exception." },
};

constexpr int FaultSignals[] = { SIGSEGV, SIGBUS, SIGFPE, SIGILL };

struct Fault {
    int signal = 0;
    int cause = 0;
    uintptr_t instruction = 0;
    uintptr_t memory = 0;
    bool isWrite = false;
};

struct GuardedFrame {
    sigjmp_buf resumePoint;
    Fault fault;
};

struct sigaction hostActions[NSIG];

void OnFault(int signal, siginfo_t* info, [[maybe_unused]] void* context)
{
    GuardedFrame* const frame = FindCurrent<GuardedFrame>();
    const bool isSentByProcess = info->si_code <= 0;
    // Without a guarded call on this thread the host's action is put back, and on return the
    // faulting instruction runs again and reaches it. A signal sent by kill or raise has no
    // instruction to repeat, so it is raised again; it stays blocked until this handler returns.
    if (!frame || isSentByProcess) {
        sigaction(signal, &hostActions[signal], nullptr);
        if (isSentByProcess)
            raise(signal);
        return;
    }
    const auto memory = reinterpret_cast<uintptr_t>(info->si_addr);
    // For SIGSEGV and SIGBUS si_addr is the memory address, for SIGFPE and SIGILL that of the
    // instruction, so it stands for both until the registers tell more.
    frame->fault = { signal, info->si_code, memory, memory };
#if defined(__x86_64__) && defined(__linux__)
    // A fetch counts as a write, so a jump to a bad address is reported as "written".
    constexpr greg_t WriteOrFetch = 0x12;
    const auto& registers = static_cast<ucontext_t*>(context)->uc_mcontext.gregs;
    frame->fault.instruction = registers[REG_RIP];
    frame->fault.isWrite = (registers[REG_ERR] & WriteOrFetch) != 0;
#endif
    siglongjmp(frame->resumePoint, 1);
}

// They run on a stack of their own, so that an overflow of the real one is caught too.
class CFaultHandlers {
public:
    CFaultHandlers()
    {
        const stack_t stack{ stack_.get(), 0, StackSize };
        sigaltstack(&stack, &hostStack_);
        struct sigaction action {};
        action.sa_sigaction = OnFault;
        action.sa_flags = SA_SIGINFO | SA_ONSTACK;
        for (const int signal : FaultSignals)
            sigaction(signal, &action, &hostActions[signal]);
    }

    ~CFaultHandlers()
    {
        for (const int signal : FaultSignals)
            sigaction(signal, &hostActions[signal], nullptr);
        // Last, because until the actions are back OnFault may still need this stack.
        sigaltstack(&hostStack_, nullptr);
    }

private:
    static constexpr size_t StackSize = 64 * 1024;

    std::unique_ptr<char[]> stack_{ new char[StackSize] };
    stack_t hostStack_{};
};

CExceptionRecord RecordOf(const Fault& fault)
{
    const auto known = std::ranges::find_if(KnownExceptions, [&](const KnownException& row) {
        return row.signal == fault.signal && (row.cause == AnyCause || row.cause == fault.cause);
    });
    // The parameters are the kind of access, 0 for a read and 1 for a write, and then the address;
    // the formatter reads them in that order.
    if (known->code == AccessViolation)
        return { known->code, fault.instruction, { fault.isWrite, fault.memory } };
    return { known->code, fault.instruction, {} };
}

std::string FormatAddress(uintptr_t address)
{
    return Format("0x%08" PRIXPTR, address);
}

} // namespace

std::string FormatSehExceptionMessage(const CExceptionRecord& record)
{
    if (record.code == AccessViolation && record.parameters.size() >= 2) {
        return Format("Access violation. The instruction at %s referenced memory at %s.The memory could not be %s.",
                      FormatAddress(record.address).c_str(), FormatAddress(record.parameters[1]).c_str(),
                      record.parameters[0] == 0 ? "read" : "written");
    }
    const auto known = std::ranges::find(KnownExceptions, record.code, &KnownException::code);
    std::string text =
        known != std::end(KnownExceptions) ? known->text : Format("Unknown exception 0x%08X.", record.code);
    text += "\nException address: " + FormatAddress(record.address);
    if (!record.parameters.empty())
        text += "\n\nException has following parameters:";
    for (const uintptr_t parameter : record.parameters)
        text += "\n\t" + FormatAddress(parameter);
    return text;
}

void RunGuarded(const std::function<void()>& body)
{
    if (!AreFaultsCaught)
        return body();

    // On the heap, because a local that changes after sigsetjmp has no defined value after the jump.
    const auto frame = std::make_unique<GuardedFrame>();
    // Must come before the frame becomes current, or FindCurrent would find that frame and no
    // handlers would be installed. A nested call keeps the outer handlers but has its own resume
    // point.
    const auto handlers = FindCurrent<GuardedFrame>() ? nullptr : std::make_unique<CFaultHandlers>();
    const CScopedCurrent<GuardedFrame> current(*frame);
    const CCurrentObjects currentObjects;
    // The saved signal mask unblocks the signal after the jump; left blocked, the next fault of
    // that kind would end the process.
    if (sigsetjmp(frame->resumePoint, true) == 0)
        return body();

    // Scopes inside the body were skipped by the jump and still have their objects current. The
    // list was taken after this frame became current, so the frame stays until its own scope ends.
    currentObjects.PutBack();
    std::feclearexcept(FE_ALL_EXCEPT);
    throw CSehException(FormatSehExceptionMessage(RecordOf(frame->fault)));
}

} // namespace Vsk
