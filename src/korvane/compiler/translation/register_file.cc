/*
 * Keeps the books on one kind of register during a backward walk: Allocate takes a number off the
 * free list, and Free, at the definition, puts it back. The free list, holders_ and live_ have to
 * change together, so that a number is either free or has one live holder.
 */
#include "korvane/compiler/translation/register_file.h"

#include <algorithm>
#include <numeric>

#include "base/check.h"

namespace korvane::translation {

RegisterFile::RegisterFile(const RegisterClass& registers)
    : registers_(registers),
      free_numbers_(registers.count),
      holders_(registers.count),
      next_writers_(registers.count) {
  std::iota(free_numbers_.begin(), free_numbers_.end(), 0);
}

void RegisterFile::Allocate(Operand* operand, int32_t number) {
  CHECK(number >= 0 && number < registers_.count)
      << "Tried to assign invalid register " << number << " to " << *operand;
  CHECK(HolderOf(number) == nullptr) << number << " for " << *operand;
  CHECK(live_.emplace(operand->id(), operand).second) << *operand;
  free_numbers_.remove(number);
  holders_[number] = operand;
  operand->SetIndex(number);
}

void RegisterFile::Free(Operand* operand) {
  CHECK_EQ(live_.erase(operand->id()), 1u) << *operand << " is not live";
  const auto number = static_cast<int32_t>(operand->Index());
  Instruction* const producer = operand->producer();
  // The walk goes backwards, so this producer is now the nearest writer behind whatever comes
  // next. It is null for a value without a producer.
  next_writers_[number] = producer;
  holders_[number] = nullptr;
  // At the front, the number is the next choice for the input that the producer passes on, even
  // where others are recycled late.
  const bool passes_input =
      producer != nullptr && (producer->Meta() & META_PASSES_INPUT) != 0;
  if (registers_.recycle_to_back && !passes_input) {
    free_numbers_.push_back(number);
  } else {
    free_numbers_.push_front(number);
  }
}

// Unlike Free, this leaves next_writers_ alone, as no definition has been passed.
void RegisterFile::Withdraw(Operand* operand) {
  const auto number = static_cast<int32_t>(operand->Index());
  CHECK(HolderOf(number) == operand) << *operand;
  live_.erase(operand->id());
  holders_[number] = nullptr;
  free_numbers_.push_front(number);
}

void RegisterFile::Rename(Operand* operand, Operand* new_operand) {
  CHECK(IsLive(operand)) << *operand;
  new_operand->SetIndex(operand->Index());
  live_.erase(operand->id());
  live_.emplace(new_operand->id(), new_operand);
  holders_[new_operand->Index()] = new_operand;
}

// A number that is held stays as it is. With 2, 5, 7 free, Reserve(2) leaves 5, 7, 2.
void RegisterFile::Reserve(int32_t number) {
  const auto found =
      std::find(free_numbers_.begin(), free_numbers_.end(), number);
  if (found != free_numbers_.end()) {
    free_numbers_.splice(free_numbers_.end(), free_numbers_, found);
  }
}

std::ostream& operator<<(std::ostream& stream, const RegisterFile& file) {
  stream << file.registers().kind << ": Available ";
  for (const int32_t number : file.free_numbers()) stream << number << ",";
  stream << " Live ";
  for (const auto& [id, operand] : file.live_operands()) {
    stream << *operand << " ";
  }
  return stream;
}

}  // namespace korvane::translation
