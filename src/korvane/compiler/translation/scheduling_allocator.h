#ifndef KORVANE_COMPILER_TRANSLATION_SCHEDULING_ALLOCATOR_H_
#define KORVANE_COMPILER_TRANSLATION_SCHEDULING_ALLOCATOR_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Gives transfers their interlock registers. There are few, and what they hold
// cannot go anywhere else: so this moves instructions until those that are
// there suffice.
class SchedulingAllocator final : public BaseTranslation {
 public:
  SchedulingAllocator(
      const common::hardware::StencilProcessorDescription& processor,
      Program* program)
      : BaseTranslation(program), processor_(processor) {}
  void Translate() override;

 private:
  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SCHEDULING_ALLOCATOR_H_
