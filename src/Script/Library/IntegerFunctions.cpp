// Whole numbers: their arithmetic, and whatever is counted or scored.
#include "Script/Library/Families.h"
#include "Script/Library/Library.h"

namespace Kestrel::Qel {

namespace {

template <class Operation>
Integer Calculate(Integer a, Integer b)
{
    return Wrap(Operation()(std::int64_t{ a }, b));
}

constexpr std::array ArithmeticRows = {
    Bind<&Rect::GetArea>(0, "Area"),       Bind<AbsInteger>(1, "Abs"),  Bind<Calculate<std::plus<>>>(2, "+"),
    Bind<Calculate<std::minus<>>>(3, "-"), Bind<NegateInteger>(4, "-"), Bind<Calculate<std::multiplies<>>>(5, "*"),
    Bind<&Number::Round>(19, "Round"),
};

} // namespace

CFunctionGroup GetIntegerFunctions()
{
    static constexpr auto Rows = Join(ArithmeticRows, BindMinAndMax<Integer>(6));
    return Rows;
}

} // namespace Kestrel::Qel
