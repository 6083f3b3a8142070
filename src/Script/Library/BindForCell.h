// Many questions about an image have a second code that asks them of the cell of a context.
#pragma once

#include "Script/Library/Bind.h"
#include "Script/Objects/CalligraphAnalyzerContext.h"

namespace Kestrel::Qel {

namespace Binding {

template <auto Function, class Signature>
struct CForCell;

template <auto Function, class Result, class... Operands>
struct CForCell<Function, Result(RecognizerImage, Operands...)> {
    static Result Call(const CCalligraphAnalyzerContext& context, const Operands&... operands)
    {
        return static_cast<Result>(Invoke<Function>(context.GetImage(), operands...));
    }
};

} // namespace Binding

// The function, and the signature if one is given, take an image first; the row takes a context in its place.
template <auto Function, class Signature = Binding::SignatureOf<Function>>
constexpr CFunction BindForCell(int code, std::string_view name)
{
    return Bind<Binding::CForCell<Function, Signature>::Call>(code, name);
}

} // namespace Kestrel::Qel
