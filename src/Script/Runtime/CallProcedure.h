// How native code calls a script procedure:
//
//     CallProcedure<Boolean(CalligraphContext, FeatureVector, ResultFeatureVector)>(module, index, context, v, v)
//
// The procedure must have that signature (see CProcedure::HasSignature). A failure inside it is a CInterpreterError.
#pragma once

#include "Script/Runtime/Assembly.h"

#include <functional>

namespace Kestrel::Qel {

template <class Signature, class... Arguments>
auto CallProcedure(const CModule& module, int procedure, Arguments&&... arguments) ->
    typename std::function<Signature>::result_type;

} // namespace Kestrel::Qel
