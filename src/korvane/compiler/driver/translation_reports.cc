/*
 * Adds counts and resource figures to a program's comments and writes reports about it next to the
 * dumps. Notes on stalls take two steps: AnnotateStalls attaches them while stalls are
 * instructions of their own, and WriteStallMap and WriteAnnotatedPisa read them once the stalls
 * are children of words. Called too late, AnnotateStalls would find no stalls, as it doesn't look
 * into words. The notes describe addresses as expressions, which ExpressionText builds by
 * following operands back to their producers.
 */
#include "korvane/compiler/driver/translation_reports.h"

#include <cstdint>
#include <map>
#include <string_view>

#include "absl/strings/str_cat.h"
#include "korvane/compiler/analysis/resource_analysis.h"
#include "korvane/compiler/analysis/resource_report.h"
#include "korvane/compiler/driver/dump_file.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/translation/util/value_util.h"

namespace korvane::translation {
namespace {

// The key under which AnnotateStalls leaves its notes and WriteStallMap finds them.
constexpr char kTransferNote[] = "lbp";
// Keeps the addresses in notes short: what lies deeper appears as the name of its register.
constexpr int kExpressionDepth = 3;
// Behind them, transfers name the size of what they move.
constexpr int kMinInputsWithSize = 12;

void WriteReport(const TranslatorOptions& options, const Program& program,
                 std::string_view suffix, const std::string& text) {
  // The callers have built their text by now; without a folder it is dropped.
  if (options.dump_path.empty()) return;
  WriteDump(GetDumpPath(options, program.name() + std::string(suffix)), text);
}

// Null means that there is no sign for it, and ExpressionText writes the mnemonic with its inputs
// in parentheses.
const char* OperatorOf(Opcode opcode) {
  switch (opcode) {
    case OPCODE_add:
      return "+";
    case OPCODE_sub:
      return "-";
    case OPCODE_mul:
      return "*";
    case OPCODE_div:
      return "/";
    default:
      return nullptr;
  }
}

// Blocks let it through. Null if something else comes between.
const Instruction* FindTransfer(const Instruction& stall) {
  // Of several origins, the first that a line buffer access has produced is taken.
  for (const Operand* origin : GetOrigins(stall.Input(0))) {
    const Instruction* const producer = origin->producer();
    if (producer != nullptr && producer->IsLineBufferAccess()) return producer;
  }
  return nullptr;
}

std::string DescribeTransfer(const Program& program,
                             const Instruction& transfer) {
  // Joins an input and the one behind it with a colon, such as "x:y".
  const auto pair = [&](int first) {
    const auto text = [&](int input) {
      return ExpressionText(program, transfer.Input(input), kExpressionDepth,
                            /*resolves=*/true);
    };
    return text(first) + ":" + text(first + 1);
  };
  std::string description = transfer.Mnemonic() + " ";
  // There may be several candidates; all of them are listed.
  for (const ProgramBuffer* buffer : GetCandidateBuffers(&transfer)) {
    description += buffer->name + " ";
  }
  description += pair(IO_INPUT_X);
  if (transfer.GetNumDataInputs() >= kMinInputsWithSize) {
    description += " " + pair(IO_INPUT_WIDTH);
  }
  return description;
}

void AppendNotes(Instruction* instruction, std::string* text) {
  for (const auto& [key, value] : instruction->annotations()) {
    *text += absl::StrCat("  // ", key, ": ", value, "\n");
  }
  // A word's own notes come first, then those of its slots.
  for (Instruction* child : instruction->Children()) {
    AppendNotes(child, text);
  }
}

}  // namespace

void AddPerfCounts(Program* program) {
  // Sorted by mnemonic, so the comments come in the same order each time. Instructions are counted
  // as they stand in the text, not as often as they run.
  std::map<std::string, int64_t> counts;
  for (const Instruction* instruction : program->instructions()) {
    ++counts[instruction->Mnemonic()];
  }
  for (const auto& [mnemonic, count] : counts) {
    program->comments().push_back(
        absl::StrCat("PERF: ", mnemonic, ": ", count));
  }
}

// Takes each instruction of the program as one cycle, so the figure depends on when it is called:
// a word counts once, however many slots it has. Rounds of a loop aren't multiplied.
void AddCycleCount(Program* program) {
  program->comments().push_back(
      absl::StrCat("PERF: cycles: ", program->instructions().size()));
}

void AnnotateStalls(Program* program) {
  for (Instruction* stall : program->instructions()) {
    // A stall whose operand has no producer has no transfer to look for.
    if (stall->Opcode() != OPCODE_stall ||
        stall->Input(0)->producer() == nullptr) {
      continue;
    }
    const Instruction* const transfer = FindTransfer(*stall);
    if (transfer == nullptr) continue;
    stall->annotations().emplace(kTransferNote,
                                 DescribeTransfer(*program, *transfer));
  }
}

void WriteStallMap(const TranslatorOptions& options, const Program& program) {
  std::string lines;
  for (const Instruction* word : program.instructions()) {
    for (Instruction* slot : word->Children()) {
      const auto note = slot->annotations().find(kTransferNote);
      if (slot->Opcode() != OPCODE_stall || note == slot->annotations().end()) {
        continue;
      }
      // One line for each stall with a note: the id of its word, a comma and the note.
      lines += absl::StrCat(word->id(), ",", note->second, "\n");
    }
  }
  WriteReport(options, program, ".stall_map.csv", lines);
}

void WriteAnnotatedPisa(const TranslatorOptions& options,
                        const Program& program) {
  std::string text = program.DeclarationsToString();
  for (Instruction* word : program.instructions()) {
    absl::StrAppend(&text, word->ToString(), "\n");
    AppendNotes(word, &text);
  }
  WriteReport(options, program, ".annotated.pisa", text);
}

void WriteResourceReport(const TranslatorOptions& options, Program* program) {
  const ProgramResources resources = AnalyzeResources(*program);
  // Added even without a folder; only the two files below depend on it.
  program->comments().push_back("Resources: " +
                                PropertiesToString(resources.properties));
  WriteReport(options, *program, "_resources.csv",
              PropertiesToCsv(resources.properties));
  WriteReport(options, *program, ".profile",
              ProfileListingToString(resources.profile));
}

// Each step back to a producer uses up one of depth, and at 0 the operand's name is written. With
// t2 <- t0 * 4 and t0 <- x + 1, a depth of 3 gives ((x+1)*4) for t2, and a depth of 1 gives
// (t0*4). A negative depth never gets to 0, so only operands without a producer, positions and
// blocks end it.
std::string ExpressionText(const Program& program, const Operand* operand,
                           int depth, bool resolves) {
  const Instruction* const producer = operand->producer();
  // Stops at the start and end of blocks, so the counter of a loop appears by its name.
  if (producer != nullptr && !operand->IsPosition() && depth != 0 &&
      !producer->IsBlockStart() && !producer->IsBlockEnd()) {
    const auto text = [&](const Operand* input) {
      return ExpressionText(program, input, depth - 1, resolves);
    };
    if (const char* const sign = OperatorOf(producer->Opcode())) {
      return absl::StrCat("(", text(producer->Input(0)), sign,
                          text(producer->Input(1)), ")");
    }
    std::string inputs;
    for (const Operand* input : producer->Inputs()) {
      // Inputs that carry no data are left out of the list.
      if (!input->IsData()) continue;
      if (!inputs.empty()) inputs += ",";
      inputs += text(input);
    }
    return absl::StrCat(producer->Mnemonic(), "(", inputs, ")");
  }
  const std::string name = operand->ToString();
  // With resolves, a constant symbol that is defined as 3 is written as 3, otherwise by its name.
  if (resolves && operand->IsSymbol() && operand->IsConstant()) {
    return std::to_string(program.symbol_table().GetSymbolValue(name));
  }
  return name;
}

}  // namespace korvane::translation
