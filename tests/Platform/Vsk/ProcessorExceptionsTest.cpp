/*
 * Checks the texts made for processor exceptions and that RunGuarded turns a memory fault into a
 * CSehException.
 */
#include "Platform/Vsk/ProcessorExceptions.h"

#include <Kestrel/Errors.h>

#include <csignal>
#include <gmock/gmock.h>

namespace Vsk {
namespace {

TEST(ProcessorExceptions, HaveTheirTexts)
{
    EXPECT_EQ(FormatSehExceptionMessage({ 0xC0000094, 0x10 }),
              "Integer division by zero.\nException address: 0x00000010");
    EXPECT_EQ(FormatSehExceptionMessage({ 0xC0001234, 0, { 2 } }),
              "Unknown exception 0xC0001234.\nException address: 0x00000000\n\nException has following "
              "parameters:\n\t0x00000002");
}

#ifndef KESTREL_SANITIZED

TEST(ProcessorExceptions, AFaultBecomesAnExceptionAndTheHostKeepsItsHandler)
{
    const auto hostHandler = +[](int) {};
    const auto before = std::signal(SIGSEGV, hostHandler);
    // Being volatile, the pointer is read at run time, so the compiler cannot rely on its being
    // null and drop the write.
    int* volatile nowhere = nullptr;
    // The second round shows that guarding still works after a fault has been caught.
    for (int repeat = 0; repeat < 2; ++repeat) {
        EXPECT_THAT([&] { RunGuarded([&] { RunGuarded([&] { *nowhere = 1; }); }); },
                    testing::ThrowsMessage<CSehException>(
                        testing::HasSubstr("referenced memory at 0x00000000.The memory could not be")));
    }
    // signal returns the handler it replaces, so this line both checks the host's handler and
    // restores the earlier one.
    EXPECT_EQ(std::signal(SIGSEGV, before), hostHandler);
}

#endif

} // namespace
} // namespace Vsk
