#ifndef KORVANE_COMPILER_TRANSLATION_SHEET_REPOSITORY_H_
#define KORVANE_COMPILER_TRANSLATION_SHEET_REPOSITORY_H_

#include <cstdint>
#include <map>
#include <ostream>
#include <vector>

#include "korvane/compiler/representation/instruction.h"
#include "korvane/compiler/representation/operand.h"
#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/translation/util/address_forms.h"
#include "korvane/interfaces/hardware/ipu_description.h"

namespace korvane::translation {

// Where a sheet lies in a program's buffer: elements are counted from the first
// one that the program uses.
struct SheetKey {
  int32_t buffer = 0;  // Its place in the program's table.
  OffsetOperand x;
  OffsetOperand y;
  ScaledOffsetOperand index;
  const Instruction* block = nullptr;  // Around the access.
};
// Bases are the same if they are one operand, whatever their names are.
bool operator<(const SheetKey& a, const SheetKey& b);
// "[0:x sx+4,y sy+0,idx 1]"
std::ostream& operator<<(std::ostream& stream, const SheetKey& key);

// The sheet that an input instruction reads.
SheetKey SheetKeyOfInput(const Instruction* input);

// One register for each element that a position has in the buffer.
using Sheet = std::vector<Operand*>;

// How a buffer's sheets are loaded, along one axis.
struct SheetAxis {
  int32_t size = 0;  // Of a sheet.
  int32_t grid = 1;  // Sheets begin at multiples of it, plus the phase.
  int32_t phase = 0;
  int32_t limit = 0;  // Behind the last element that can be used.
  int32_t reach = 0;  // How much lanes and their halo hold.
};

// The sheets that a program has loaded, or stored, and will not load again:
//
//   SheetRepository sheets(program, processor);
//   const Sheet& sheet = sheets.GetSheet(input, SheetKeyOfInput(input));
//
// Sheets are loaded on a grid. Others are put together from up to four of them;
// only those whose halo would need more are loaded where they lie. Buffers that
// are indexed dynamically should not come here: the program loads them as it
// goes.
class SheetRepository {
 public:
  SheetRepository(
      Program* program,
      const common::hardware::StencilProcessorDescription& processor);

  // Forgets everything and looks for the program's transfers. Stored sheets
  // count as loaded ones if asked.
  void Rebuild(bool includes_stores);
  // A later transfer takes the place of an earlier one.
  void AddLoadedSheet(const Instruction* ldsheet);
  void AddStoredSheet(const Instruction* stsheet);
  // The buffer's sheets are loaded again from now on.
  void Forget(int32_t buffer);

  // What transfers have moved.
  const std::map<SheetKey, Sheet>& loaded_sheets() const { return loaded_; }
  // Null if none did.
  const Sheet* FindSheet(const SheetKey& key) const;
  // Loads what is missing, and puts it together, just before the instruction.
  // All have that one's type.
  const Sheet& GetSheet(Instruction* before, const SheetKey& key);

  // The buffer must be in the program's table.
  struct Axes {
    SheetAxis x;
    SheetAxis y;
  };
  const Axes& GetAxes(int32_t buffer) const { return axes_.at(buffer); }

  // The elements to load, counted from the sheet's first one. Ends are
  // excluded.
  struct Rectangle {
    int32_t left;
    int32_t top;
    int32_t right;
    int32_t bottom;
  };
  // A part of the image as it is. Null if the rectangle is empty.
  const Sheet* LoadSheet(Instruction* before, const SheetKey& key,
                         const Rectangle& rectangle);

 private:
  Sheet AssembleSheet(Instruction* before, const SheetKey& key);

  Program* const program_;
  std::vector<Axes> axes_;  // By buffer.
  std::map<SheetKey, Sheet> loaded_;
  std::map<SheetKey, Sheet> assembled_;
};

// The stalls that wait for the sheet's data.
std::vector<Instruction*> CollectSheetStalls(const Sheet& sheet);

}  // namespace korvane::translation

#endif  // KORVANE_COMPILER_TRANSLATION_SHEET_REPOSITORY_H_
