#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_RENAME_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_RENAME_H_

#include <functional>
#include <string>

#include "research/ombrin/flow/opengl31/shader_code.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// Gives all parameters and then all objects new names, which `new_name` makes
// of the old ones. The code that uses them changes with them.
util::Status Rename(
    const std::function<std::string(const std::string&)>& new_name,
    GeneratedCode* code);

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_RENAME_H_
