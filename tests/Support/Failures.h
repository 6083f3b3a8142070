// EXPECT_THAT([&] { Load(damaged); }, FailsWith(Vsk::ERR_BAD_ARCHIVE));
#pragma once

#include <Kestrel/Errors.h>

#include <gmock/gmock.h>

namespace Kestrel {

// Matches a call that throws CCheckException and compares its error by name alone, so other fields
// may differ.
inline auto FailsWith(const Vsk::CError& error)
{
    return testing::Throws<Vsk::CCheckException>(
        testing::Property(&Vsk::CCheckException::Error, testing::Field(&Vsk::CError::name, error.name)));
}

} // namespace Kestrel
