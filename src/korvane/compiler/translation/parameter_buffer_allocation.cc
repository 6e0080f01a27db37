/*
 * Moves parameters of a program into one constant buffer of 16-bit words and replaces their uses
 * by loads from it. Translate first selects the names, then creates the buffer, which gives each
 * name its word in the symbol table, and last inserts the loads, which look that word up; the
 * steps can't trade places. The option for this phase is set only if there was something to move.
 */
#include "korvane/compiler/translation/parameter_buffer_allocation.h"

#include <algorithm>
#include <cstdint>
#include <vector>

#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "korvane/base/data_type.h"
#include "korvane/compiler/representation/program_editing.h"
#include "korvane/compiler/translation/util/emitter.h"

namespace korvane::translation {
namespace {

using common::software::DataType;

// An unknown type counts as a word, too. A type that is not listed stops the selection if a used
// parameter has it.
bool FitsIntoWord(DataType type) {
  switch (type) {
    case DataType::DATA_TYPE_UNKNOWN:
    case DataType::DATA_TYPE_INT8:
    case DataType::DATA_TYPE_INT16:
    case DataType::DATA_TYPE_UINT8:
    case DataType::DATA_TYPE_UINT16:
      return true;
    default:
      return false;
  }
}

std::set<std::string> NamesInCode(const Program& program) {
  std::set<std::string> names;
  for (const Instruction* instruction : program.instructions()) {
    for (const Operand* input : instruction->Inputs()) {
      if (input->IsSymbol()) names.insert(input->ToString());
    }
  }
  return names;
}

}  // namespace

void ParameterBufferAllocation::Translate() {
  const std::set<std::string> parameters = SelectParameters();
  if (parameters.empty()) return;
  LoadParameters(parameters, CreateBuffer(parameters));
  program_->SetOption(kPhaseParameterBufferAllocation);
}

// Those that nobody reads go.
std::set<std::string> ParameterBufferAllocation::SelectParameters() {
  const std::set<std::string> used = NamesInCode(*program_);
  std::set<std::string> parameters;
  // Collected first, as removing a symbol inside the loop would change the table that it walks
  // through.
  std::vector<std::string> unused;
  for (const auto& [name, symbol] : program_->symbol_table().symbols()) {
    if (symbol.kind != SYMBOL_EXTERNAL || !symbol.store_in_buffer ||
        symbol.IsAllocatedInBuffer()) {
      continue;
    }
    if (used.count(name) == 0) {
      unused.push_back(name);
      continue;
    }
    CHECK_EQ(symbol.buffer_index, SymbolInfo::kInvalidBufferIndex) << name;
    const DataType type = program_->symbol_table().GetExternalType(name);
    CHECK(FitsIntoWord(type))
        << "ipu_params buffer cannot allocate symbol " << name
        << " with type=" << static_cast<int>(type);
    parameters.insert(name);
  }
  for (const std::string& name : unused) program_->RemoveSymbol(name);
  return parameters;
}

const ProgramBuffer& ParameterBufferAllocation::CreateBuffer(
    const std::set<std::string>& parameters) {
  const auto count = static_cast<int64_t>(parameters.size());
  ProgramBuffer buffer;
  buffer.name = absl::StrCat("__", program_->name(), ".ipu_params");
  buffer.type = IO_CONSTANTS;
  buffer.element = InstructionModifiers::Signed16();
  buffer.type_index = 0;
  buffer.max_z = count - 1;
  // Starts at the end of the memory, moves down to the lowest constant buffer and then by one word
  // for each parameter. If that buffer starts at 100, three parameters take 97 to 99.
  buffer.address =
      processor_.scalar_memory_entries + processor_.const_memory_entries;
  for (const ProgramBuffer& other : program_->buffers()) {
    if (other.type != IO_CONSTANTS) continue;
    buffer.type_index = std::max(buffer.type_index, other.type_index + 1);
    buffer.address = std::min(buffer.address, other.address);
  }
  buffer.address -= count;
  buffer.size = count;
  CHECK_GE(buffer.address, 0)
      << "No memory for the parameters of " << program_->name()
      << " beside its tables for ldc. These have an entry for each index: and "
         "st0 <- st0, 15 limits them";
  CHECK(!program_->HasIOBufferWithName(buffer.name)) << buffer;
  buffer.Init();
  // The caller gets a reference to the program's buffer, since the local one ends with this
  // function.
  const ProgramBuffer& added = *program_->AddBuffer(buffer);

  ProgramSymbolTable& symbols = program_->symbol_table();
  symbols.SetExternalType(buffer.name, DataType::DATA_TYPE_INT16);
  int32_t index = 0;
  // The set is sorted, so the words follow the order of the names, from 0.
  for (const std::string& name : parameters) {
    symbols.SetSymbolBuffer(name, buffer.name, index++);
  }
  return added;
}

void ParameterBufferAllocation::LoadParameters(
    const std::set<std::string>& parameters, const ProgramBuffer& buffer) {
  for (Instruction* instruction : program_->instructions()) {
    for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
      const Operand* const input = instruction->Input(i);
      if (!input->IsSymbol() || parameters.count(input->ToString()) == 0) {
        continue;
      }
      // Each use gets a load of its own at the instruction that reads it, so a parameter read
      // twice is loaded twice. With the buffer at 97, word 1 comes from address 98.
      const int32_t word =
          program_->symbol_table().GetSymbol(input->ToString()).buffer_index;
      const Emitter s16(instruction, InstructionModifiers::Signed16());
      SetInput(instruction, i,
               s16.Into(OPERAND_REGISTER_ScalarTemp, OPCODE_ldu,
                        {buffer.address + word}));
    }
  }
}

}  // namespace korvane::translation
