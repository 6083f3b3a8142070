// A failure inside a script, with the place where it happened. Its message is that of the failure.
#pragma once

#include "Graphemes/Containers/GridSet.h"
#include "Script/Runtime/Assembly.h"

#include <exception>

namespace Kestrel {

class CInterpreterError : public Vsk::CException {
public:
    CInterpreterError(const Qel::CProgramState& state, std::exception_ptr inner);
    CInterpreterError(const Qel::CModule& module, int procedure, int line, std::exception_ptr inner);
    // For a fault that shows only in what a module has left behind.
    CInterpreterError(std::exception_ptr inner, const Qel::CModule& module);

    std::exception_ptr GetInnerException() const { return inner_; }
    // It lives as long as the error.
    const Qel::CModule& GetModule() const { return *module_; }
    // The script's line, and a text that names file, line and procedure; 0 and empty when the place is unknown.
    int GetSourcePosition() const { return line_; }
    const std::string& GetLocationText() const { return location_; }

    // The graphemes that the script was to tell apart.
    void SetPatIdPair(GridId first, GridId second) { pair_.emplace(first, second); }
    const std::optional<std::pair<GridId, GridId>>& GetPatIdPair() const { return pair_; }

private:
    std::exception_ptr inner_;
    std::shared_ptr<const Qel::CModule> module_;
    int line_ = 0;
    std::string location_;
    std::optional<std::pair<GridId, GridId>> pair_;
};

} // namespace Kestrel
