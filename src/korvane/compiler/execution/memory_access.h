#ifndef KORVANE_COMPILER_EXECUTION_MEMORY_ACCESS_H_
#define KORVANE_COMPILER_EXECUTION_MEMORY_ACCESS_H_

#include <cstdint>

#include "korvane/compiler/execution/execution.h"

// Loads and stores: those in the memories of lanes and of the scalar unit, and
// in vectors of registers, are here. buffer_access.h has those in buffers.
namespace korvane {

void ExecuteLoadInstruction(const Execution& execution);
void ExecuteStoreInstruction(const Execution& execution);

void ExecuteLdu(const Execution& execution);
void ExecuteLdw(const Execution& execution);
void ExecuteVstpm(const Execution& execution);
void ExecuteVldu(const Execution& execution);

// A word of a memory that the lanes of a group share. Word 0 is in the first
// lane, word 1 in the second, and so on in turn.
class GroupWord {
 public:
  GroupWord(const Execution& execution, Memory* memory, int64_t address);

  bool IsInitialized() const { return memory_->IsInitialized(index_, x_, y_); }
  int64_t Read() const { return memory_->Read(index_, x_, y_, user_); }
  void Write(int64_t value) const {
    memory_->Write(index_, x_, y_, value, user_);
  }

 private:
  Memory* const memory_;
  const char* const user_;
  int32_t index_;
  int32_t x_;
  int32_t y_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_EXECUTION_MEMORY_ACCESS_H_
