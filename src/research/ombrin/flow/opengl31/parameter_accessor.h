#ifndef RESEARCH_OMBRIN_FLOW_OPENGL31_PARAMETER_ACCESSOR_H_
#define RESEARCH_OMBRIN_FLOW_OPENGL31_PARAMETER_ACCESSOR_H_

#include <string>
#include <vector>

#include "research/ombrin/flow/opengl31/inline_rewrite.h"
#include "research/ombrin/flow/opengl31/shader_code.h"
#include "util/task/status.h"

namespace research::ombrin::flow::opengl {

// Turns references to parameters into GLSL: "$stride.x$" into "stride.x", or
// into the number itself if values shall be inlined. Lists stay arrays:
// "$offsets[i]$".
class ParameterAccessor : public InlineRewrite {
 public:
  explicit ParameterAccessor(bool inline_values)
      : inline_values_(inline_values) {}

  util::Status AddParameter(Variable parameter);

  RewriteStatus Rewrite(const std::string& reference,
                        std::string* output) const override;

  // What the program must set, and how the shader declares it. Nothing with
  // inlined values.
  std::vector<Variable> GetUniformParameters() const;
  std::string GetUniformParameterDeclarations() const;

  // The arrays, which main() declares if values are inlined.
  std::string GetConstDeclarations() const;

 private:
  const bool inline_values_;
  std::vector<Variable> parameters_;
};

}  // namespace research::ombrin::flow::opengl

#endif  // RESEARCH_OMBRIN_FLOW_OPENGL31_PARAMETER_ACCESSOR_H_
