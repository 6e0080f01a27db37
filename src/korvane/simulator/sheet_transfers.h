#ifndef KORVANE_SIMULATOR_SHEET_TRANSFERS_H_
#define KORVANE_SIMULATOR_SHEET_TRANSFERS_H_

#include <cstdint>
#include <map>

#include "korvane/compiler/execution/io_model.h"
#include "korvane/compiler/representation/memory.h"

namespace korvane {

// Moves pieces of images between the memories of a processor and its registers,
// at once when the program has waited for it. Until then a load changes
// nothing, and a store has not read its registers: a program that does not wait
// sees its mistake.
//
// Transfers with physical addresses go to local buffers, word by word.
class SheetTransfers final : public IoModel {
 public:
  void Handle(const IoRequest& request) override;
  // The program has seen this interlock open.
  void Finish(int32_t interlock);

 private:
  std::map<int64_t, IoRequest> pending_;  // By interlock.
};

}  // namespace korvane

#endif  // KORVANE_SIMULATOR_SHEET_TRANSFERS_H_
