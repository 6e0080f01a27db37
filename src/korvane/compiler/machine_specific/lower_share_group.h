#ifndef KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SHARE_GROUP_H_
#define KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SHARE_GROUP_H_

#include "korvane/compiler/translation/base_translation.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Lanes of a group can load from each other's part of a local buffer. In such a
// buffer, the words of all lanes with the same index lie side by side:
//
//   load t0 <- buffer, 3;
//   share_group t1 <- t0, 1, 0;    ->    load.shared t1 <- buffer, 25;
class LowerShareGroup final : public BaseTranslation {
 public:
  LowerShareGroup(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor)
      : BaseTranslation(program),
        group_width_(processor.lane_group_width),
        group_size_(processor.lane_group_size()) {}

  void Translate() override;

 private:
  void Lower(Instruction* share_group) const;

  const int32_t group_width_;
  const int32_t group_size_;
};

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_MACHINE_SPECIFIC_LOWER_SHARE_GROUP_H_
