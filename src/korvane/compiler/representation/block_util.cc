#include "korvane/compiler/representation/block_util.h"

#include "base/check.h"

namespace korvane {

Instruction* GetBlockHandleTarget(const Instruction* start) {
  if (start == nullptr) return nullptr;
  const Operand* const handle = start->Output(0);
  CHECK_EQ(handle->RegisterType(), OPERAND_REGISTER_Handle) << *start;
  CHECK(!handle->consumers().empty()) << "No end of " << *start;
  return handle->consumers().front();
}

Instruction* GetBlockHandleSource(const Instruction* end) {
  if (end == nullptr) return nullptr;
  const Operand* const handle = end->Input(0);
  CHECK_EQ(handle->RegisterType(), OPERAND_REGISTER_Handle) << *end;
  return handle->producer();
}

}  // namespace korvane
