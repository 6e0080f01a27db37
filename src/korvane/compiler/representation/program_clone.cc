/*
 * Makes an independent second program by one of two routes, chosen by the program's type.
 * PROGRAM_PISA programs are printed and parsed again; others are rebuilt piece by piece,
 * declarations before instructions, with one map that gives a source operand a single counterpart.
 * Both routes meet again in CopyProgram(), which adds attributes such as comments, pipeline and
 * buffers. CloneProgram() takes that result and only puts a number on it.
 */
#include "korvane/compiler/representation/program_clone.h"

#include <algorithm>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_join.h"
#include "absl/strings/str_split.h"
#include "base/check.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/isa_parser.h"

namespace korvane {
namespace {

// Makes each operand of the copy once.
class OperandCopies {
 public:
  explicit OperandCopies(Program* copy) : copy_(copy) {}

  // The producer and the readers of a value ask with the same source pointer and so get the same
  // copy, which ties them together in the new program as in the old one.
  Operand* Get(const Operand* source) {
    // A first lookup adds a null entry, which is filled through the reference. Create() doesn't
    // touch the map, so the reference stays valid.
    Operand*& copy = copies_[source];
    if (copy == nullptr) copy = Create(source);
    return copy;
  }

  // Bounds and alignments are looked up by operand, so they are stored again under the copies. An
  // operand that no instruction mentions isn't in the map and gets nothing.
  void CopyValues(const InferredValues& sources, InferredValues* values) const {
    for (const auto& [source, copy] : copies_) {
      if (sources.HasBounds(source)) {
        values->SetBounds(copy, sources.GetBounds(source));
      }
      if (sources.HasAlignment(source)) {
        values->SetAlignment(copy, sources.GetAlignment(source));
      }
    }
  }

 private:
  Operand* Create(const Operand* source) {
    if (source->IsSymbol()) return copy_->GetSymbolOperand(source->ToString());
    if (const auto* simple = dynamic_cast<const SimpleOperand*>(source)) {
      auto* const copy = new SimpleOperand(simple->kind(), simple->Index());
      copy->set_display_name(simple->display_name());
      return copy;
    }
    if (source->DependencyType() != OPERAND_DEPENDENCY_NONE) {
      return new ImpliedDependency(source->DependencyType(), source->Index());
    }
    const std::string text = source->ToString();
    // What is left must be a string in quotes: "abc" has 5 characters, of which the 3 behind the
    // first quote are kept.
    CHECK(text.size() > 1 && text.front() == '"') << text;
    return new StringOperand(text.substr(1, text.size() - 2));
  }

  Program* const copy_;
  std::unordered_map<const Operand*, Operand*> copies_;
};

void CopyInstructions(const Program& program, Program* copy) {
  OperandCopies operands(copy);
  // The single entry maps null to null, so that at() also answers for instructions outside blocks.
  // The head of a block must come before its contents, or at() finds no copy of it.
  std::unordered_map<const Instruction*, Instruction*> copies = {{}};
  for (Instruction* source : program.instructions()) {
    Instruction* const instruction =
        CreateInstruction(nullptr, source->Opcode());
    CHECK(instruction != nullptr) << "No copies of " << *source;
    instruction->set_modifiers(source->modifiers());
    instruction->set_source_line(source->source_line());
    instruction->annotations() = source->annotations();
    instruction->set_block_head(copies.at(source->block_head()));
    copy->AppendInstruction(instruction);
    for (const Operand* input : source->Inputs()) {
      instruction->AddInput(operands.Get(input));
    }
    for (const Operand* output : source->Outputs()) {
      instruction->AddOutput(operands.Get(output));
    }
    copies.emplace(source, instruction);
  }
  // The assignment has to come first, or it would wipe out what CopyValues() sets for the new
  // operands.
  copy->inferred_values() = program.inferred_values();
  operands.CopyValues(program.inferred_values(), &copy->inferred_values());
}

void CopyDeclarations(const Program& program, Program* copy) {
  copy->set_type(program.Type());
  copy->symbol_table() = program.symbol_table();
  copy->properties() = program.properties();
  for (const auto& [name, bounds] : program.symbol_bounds()) {
    copy->AddSymbolBound(name, bounds);
  }
  for (const ProgramBuffer& buffer : program.buffers()) {
    if (program.IsLineBufferMapped(buffer.name)) {
      copy->AddLineBufferMapping(program.GetLineBufferMapping(buffer.name));
    }
  }
}

// Instruction words are made of others, which their text knows best.
std::unique_ptr<Program> ReadAgain(const Program& program) {
  // Hosts name parameters as no text can, but then no instruction reads them.
  std::vector<std::string> lines = absl::StrSplit(program.ToString(), '\n');
  // Drops the line of a symbol such as gain but leaves that of one such as __a. The symbol table
  // that is assigned after parsing brings the dropped ones back.
  lines.erase(std::remove_if(lines.begin(), lines.end(),
                             [](const std::string& line) {
                               return absl::StartsWith(line, ".set ") &&
                                      !absl::StartsWith(line, ".set __");
                             }),
              lines.end());
  const std::string text = absl::StrJoin(lines, "\n");
  auto parsed = ParseProgramFromString(text);
  CHECK(parsed.ok()) << "Error parsing program: " << parsed.status() << "\n"
                     << text;
  (*parsed)->symbol_table() = program.symbol_table();
  return *std::move(parsed);
}

}  // namespace

std::unique_ptr<Program> CopyProgram(const Program& program) {
  std::unique_ptr<Program> copy;
  const bool has_words = program.Type() == PROGRAM_PISA;
  if (has_words) {
    copy = ReadAgain(program);
  } else {
    copy = std::make_unique<Program>(program.name());
    CopyDeclarations(program, copy.get());
    CopyInstructions(program, copy.get());
  }
  copy->comments() = program.comments();
  copy->set_pipeline(program.pipeline());
  copy->set_buffer_accesses(program.buffer_accesses());
  copy->set_has_block_gates(program.has_block_gates());
  copy->set_traversal_method(program.traversal_method());
  for (const auto& [name, region] : program.manual_buffer_image_regions()) {
    copy->AddManualBufferImageRegion(name, region);
  }
  copy->buffers() = program.buffers();
  // The scales came over as part of the buffers, so an operand that one holds from the source
  // program is let go here.
  for (ProgramBuffer& buffer : copy->buffers()) {
    buffer.x.run_time_scale.ClearBufferOperand();
    buffer.y.run_time_scale.ClearBufferOperand();
  }
  // By now the symbols that ReadAgain() left out are back, so the whole texts must agree.
  if (has_words) CHECK_EQ(copy->ToString(), program.ToString());
  return copy;
}

std::unique_ptr<Program> CloneProgram(const Program& program,
                                      int32_t clone_number) {
  CHECK_NE(clone_number, 0);
  std::unique_ptr<Program> clone = CopyProgram(program);
  // CopyProgram() sets no number, even if the source has one.
  clone->set_clone_number(clone_number);
  return clone;
}

}  // namespace korvane
