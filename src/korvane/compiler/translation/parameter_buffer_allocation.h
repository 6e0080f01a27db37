#ifndef KORVANE_COMPILER_TRANSLATION_PARAMETER_BUFFER_ALLOCATION_H_
#define KORVANE_COMPILER_TRANSLATION_PARAMETER_BUFFER_ALLOCATION_H_

#include <set>
#include <string>

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Parameters that the host only tells when the program runs get a place in
// scalar memory, below the constants, and the program reads them there. The
// host finds them in the program's parameter buffer, in the order of their
// names.
class ParameterBufferAllocation final : public BaseTranslation {
 public:
  ParameterBufferAllocation(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program), processor_(processor) {}
  void Translate() override;

 private:
  std::set<std::string> SelectParameters();
  const ProgramBuffer& CreateBuffer(const std::set<std::string>& parameters);
  void LoadParameters(const std::set<std::string>& parameters,
                      const ProgramBuffer& buffer);

  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_PARAMETER_BUFFER_ALLOCATION_H_
