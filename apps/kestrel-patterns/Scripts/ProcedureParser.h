// Reads the statements of a procedure.
#pragma once

#include "Scripts/ExpressionParser.h"

namespace Kestrel::Qel {

CProcedureTree ParseProcedure(const CProcedureDeclaration& procedure, CScope scope);

} // namespace Kestrel::Qel
