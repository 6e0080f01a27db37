#ifndef KORVANE_COMPILER_TRANSLATION_SCHEDULING_ALLOCATOR_H_
#define KORVANE_COMPILER_TRANSLATION_SCHEDULING_ALLOCATOR_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"
#include "util/task/status.h"

namespace korvane::translation {

// Gives transfers their interlock registers. There are few, and what they hold
// cannot go anywhere else: so this moves instructions until those that are
// there suffice. An error if it finds no such order; where transfers begin
// later, there is one.
class SchedulingAllocator final : public FallibleTranslation {
 public:
  SchedulingAllocator(
      const common::hardware::StencilProcessorDescription& processor,
      Program* program)
      : FallibleTranslation(program), processor_(processor) {}
  util::Status TryTranslate() override;

 private:
  const common::hardware::StencilProcessorDescription processor_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SCHEDULING_ALLOCATOR_H_
