/*
 * Writes C++ source that does what the compiled scripts do. Translate goes through the modules and
 * their procedures and gathers declarations, bodies and tables side by side, then puts them
 * together in that order. WriteProcedure frames each body, and TranslateNode and TranslateFunction
 * call each other to turn its tree into one nested C++ expression per statement. The names from
 * ProcedureName and VariableName tie the parts together, so declarations, calls and tables have to
 * use the same ones.
 */
#include "Scripts/Translator.h"

#include "Platform/Vsk/Strings.h"

#include <Kestrel/Utf8.h>

#include <sstream>

namespace Kestrel::Qel {

namespace {

std::string TypeName(Type type)
{
    return std::string(GetTypeName(type));
}

std::string ProcedureName(CCallee callee)
{
    return Vsk::Format("P%d_%d", callee.module, callee.procedure);
}

std::string VariableName(int index)
{
    return 'v' + std::to_string(index);
}

template <class Items, class Format>
std::string CommaList(const Items& items, Format format)
{
    std::string list;
    for (const auto& item : items)
        list += (list.empty() ? "" : ", ") + format(item);
    return list;
}

// A fraction is written as the raw value of its Number, so no decimal digits are rounded on the
// way. A string becomes a list of its UTF-16 units, which needs no escapes: "Ab" is String{ 65, 98
// }.
std::string TranslateLiteral(const CNode& node)
{
    if (const int* whole = std::get_if<int>(&node.immediate))
        return std::to_string(*whole);
    if (const double* number = std::get_if<double>(&node.immediate))
        return Vsk::Format("Number::FromRaw(%d)", Number::FromDouble(*number).Raw());
    const auto formatUnit = [](char16_t unit) { return std::to_string(unit); };
    return "String{ " + CommaList(std::get<String>(node.immediate), formatUnit) + " }";
}

std::string TranslateNode(const CNode& node);

std::string TranslateFunction(const CNode& node)
{
    const CFunction& function = *node.function;
    const auto operand = [&](int index) { return TranslateNode(node.operands[index]); };
    const auto variable = [&] { return VariableName(std::get<int>(node.immediate)); };
    // Operands go into a braced list because C++ evaluates one from left to right, while the order
    // of plain arguments is open.
    const auto apply = [&](const std::string& callee) {
        return "Apply(" + callee + ", { " + CommaList(node.operands, TranslateNode) + " })";
    };

    switch (function.form) {
    case Form::Plain:
    case Form::Conversion:
        // A library function is looked up by its code, with the signature spelled out from its
        // result and operands.
        return apply("GetBody<" + TypeName(function.result) + '(' + CommaList(function.operands, TypeName)
                     + ")>(library, " + std::to_string(function.code) + ')');
    case Form::Literal:
        return TranslateLiteral(node);
    case Form::Variable:
        return "Read(" + variable() + ')';
    case Form::Call:
        return apply(ProcedureName(std::get<CCallee>(node.immediate)));
    case Form::Conditional:
        // Like the && and || below, this C++ operator evaluates only the operands it needs. A
        // return relies on it to skip what follows.
        return '(' + operand(0) + " ? " + operand(1) + " : " + operand(2) + ')';
    case Form::And:
    case Form::Or:
        return '(' + operand(0) + ' ' + std::string(function.name) + ' ' + operand(1) + ')';
    case Form::Sequence:
        return '(' + operand(0) + ",\n" + operand(1) + ')';
    // Has no translation as an expression. WriteProcedure leaves such statements out and declares
    // all variables itself.
    case Form::Declaration:
        break;
    case Form::Assignment:
        return "Assign(" + variable() + ", { " + CommaList(node.operands, TranslateNode) + " })";
    }
    VSK_FAIL();
}

// A node with a line sets it just before it runs, as in (line = 12, Assign(...)), so a failure is
// told with the last line begun. Zero means that the node has none.
std::string TranslateNode(const CNode& node)
{
    const std::string code = TranslateFunction(node);
    return node.line != 0 ? "(line = " + std::to_string(node.line) + ", " + code + ')' : code;
}

// Serves both the declaration and the definition, so the two cannot differ. Parameters are called
// a0, a1 and so on.
std::string GetHeading(const CProcedure& procedure, CCallee self)
{
    int index = 0;
    const auto formatParameter = [&](Type type) { return "const " + TypeName(type) + "& a" + std::to_string(index++); };
    return TypeName(procedure.result) + ' ' + ProcedureName(self) + '('
           + CommaList(procedure.parameters, formatParameter) + ')';
}

void WriteProcedure(std::ostream& out, const CProcedure& procedure, const CProcedureTree& tree, CCallee self)
{
    // The same numbering as in the procedure parser: the result comes right after the parameters.
    const int result = static_cast<int>(procedure.parameters.size());
    out << GetHeading(procedure, self) << "\n{\n"
        << "[[maybe_unused]] const CFunctionSet& library = GetGeneralFunctionSet();\n";
    // Parameters are copied from their arguments, and the others start empty. The script's own
    // name follows as a comment.
    for (int i = 0; i < std::ssize(tree.variables); ++i)
        out << "[[maybe_unused]] std::optional<" << TypeName(tree.variables[i]) << "> " << VariableName(i)
            << (i < result ? " = a" + std::to_string(i) : "") << "; // " << Vsk::ToUtf8(tree.variableNames[i]) << '\n';

    out << "int line = 0;\ntry {\n";
    for (const CNode& statement : tree.statements)
        if (statement.function->form != Form::Declaration)
            out << TranslateNode(statement) << ";\n";
    // The only return in the C++ function. Returns in the script have stored their value in this
    // variable.
    if (procedure.result != TypeOf<Statement>)
        out << "return Read(" << VariableName(result) << ");\n";
    out << "} catch (const Vsk::CException&) {\n"
        << "throw CNativeFailure(" << self.module << ", " << self.procedure << ", line);\n}\n}\n\n";
}

} // namespace

std::string Translate(const CAssembly& assembly, std::span<const std::vector<CProcedureTree>> trees,
                      std::string_view accessor)
{
    std::ostringstream headings;
    std::ostringstream bodies;
    std::ostringstream tables;
    // The trees are looked up by the numbers of module and procedure, so they must be in the same
    // order as the assembly.
    for (const CModule& module : assembly.GetModules()) {
        tables << "constexpr CNativeProcedure Module" << module.GetNumber() << "[] = {\n";
        for (CCallee self{ module.GetNumber(), 0 }; self.procedure < module.GetProcedureCount(); ++self.procedure) {
            const CProcedure& procedure = module.GetProcedure(self.procedure);
            // A procedure without code still takes an entry, so that the position in the table
            // stays equal to its number.
            if (procedure.code.empty()) {
                tables << "{},\n";
                continue;
            }
            // All declarations go before the first body, so procedures can call each other in
            // whatever order they are written.
            headings << GetHeading(procedure, self) << ";\n";
            bodies << "// " << Vsk::ToUtf8(module.GetName() + u"::" + procedure.name) << '\n';
            WriteProcedure(bodies, procedure, trees[self.module][self.procedure], self);
            tables << "Describe<" << ProcedureName(self) << ">(" << ProcedureName(self) << "),\n";
        }
        tables << "};\n";
    }

    const auto tableName = [](const CModule& module) { return "Module" + std::to_string(module.GetNumber()); };
    std::ostringstream out;
    out << "// Made by the build from the pattern scripts.\n"
        << "#include \"Script/Runtime/NativeSupport.h\"\n\n"
        << "namespace Kestrel::Qel {\nnamespace {\n\nusing namespace Native;\n\n"
        << headings.str() << '\n'
        << bodies.str() << tables.str() << "constexpr std::array<std::span<const CNativeProcedure>, " << trees.size()
        << "> Modules{ " << CommaList(assembly.GetModules(), tableName) << " };\n\n} // namespace\n\n"
        << "const CAssemblyNativeCode& " << accessor << "()\n{\n"
        << "static constexpr CAssemblyNativeCode Code{ " << assembly.GetId() << "u, Modules };\nreturn Code;\n}\n\n"
        << "} // namespace Kestrel::Qel\n";
    return out.str();
}

} // namespace Kestrel::Qel
