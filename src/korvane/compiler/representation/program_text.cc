/*
 * Turns a program into text: first its declarations, then its instructions, one to a line.
 * DeclarationsToString writes the head on its own, and ToString adds the body to it. Labels live
 * in the symbol table rather than among the instructions, so ToString sorts them by place and
 * merges them into the listing in a single pass.
 */
#include <algorithm>
#include <iomanip>
#include <string>
#include <utility>
#include <vector>

#include "base/check.h"
#include "base/text_stream.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {
namespace {

const char* Header(ProgramType type) {
  switch (type) {
    case PROGRAM_VISA:
      return "!visa";
    case PROGRAM_PISA:
      return "!pisa";
    case PROGRAM_NONE:
      // Ends the process, so a program of this type cannot be printed; the return only satisfies
      // the compiler.
      LOG(FATAL) << "Not valid to create header string for PROGRAM_NONE type";
      return "";
    default:
      LOG(FATAL) << "Unimplemented code Unimplemented/Invalid program type: "
                 << static_cast<int32_t>(type);
      return "";
  }
}

// Whether it holds for the instruction or one inside it.
bool HasAttributeDeep(const Instruction* instruction,
                      InstructionAttribute attribute) {
  return (instruction->Meta() & attribute) != 0 ||
         std::any_of(instruction->Children().begin(),
                     instruction->Children().end(),
                     [attribute](const Instruction* child) {
                       return HasAttributeDeep(child, attribute);
                     });
}

// In the order of their places.
std::vector<std::pair<int32_t, std::string>> SortedLabels(
    const ProgramSymbolTable& symbols) {
  std::vector<std::pair<int32_t, std::string>> labels;
  for (const auto& [name, symbol] : symbols.symbols()) {
    if (symbol.kind == SYMBOL_LABEL) {
      labels.emplace_back(static_cast<int32_t>(symbol.value), name);
    }
  }
  // Pairs compare by place and then by name, so labels that share a place come out in alphabetical
  // order.
  std::sort(labels.begin(), labels.end());
  return labels;
}

}  // namespace

std::string Program::DeclarationsToString() const {
  base::TextStream text;
  for (const std::string& comment : comments_) text << "// " << comment << "\n";
  text << "[" << name_ << "]\n" << Header(type_) << "\n";
  for (const ProgramBuffer& buffer : buffers_) {
    text << ".buffer " << buffer << "\n";
    if (buffer.line_buffer.IsAllocated()) {
      text << ".buffer_mapping " << buffer.line_buffer << "\n";
    }
  }
  text << symbol_table_.ToString() << properties_.ToString();
  for (const auto& [name, bound] : symbol_bounds_) {
    text << ".symbol_bound " << name << " " << static_cast<int64_t>(bound.min)
         << " " << static_cast<int64_t>(bound.max) << "\n";
  }
  return text.str();
}

std::string Program::ToString(const ProgramTextOptions& options) const {
  const auto labels = SortedLabels(symbol_table_);
  auto label = labels.begin();
  base::TextStream text;
  text << DeclarationsToString();
  int32_t place = 0;
  int32_t depth = 0;
  for (const Instruction* instruction : instructions_) {
    // Places only grow and the labels are sorted, so one iterator serves the whole listing.
    // Several labels can precede one instruction.
    for (; label != labels.end() && label->first <= place; ++label) {
      if (label->first == place) text << label->second << ":\n";
    }
    if (options.numbers_lines) text << std::setw(6) << place << ", ";
    if (options.indents_blocks) {
      // An end steps out before its line is printed and a start steps in after it, so both stand
      // at the level outside the block. An instruction with both attributes at depth 1 is printed
      // without indentation and leaves the depth at 1. A negative depth would become a huge size_t
      // in the string's length.
      if (HasAttributeDeep(instruction, META_BLOCK_END) && depth > 0) --depth;
      text << std::string(2 * static_cast<size_t>(depth), ' ');
      if (HasAttributeDeep(instruction, META_BLOCK_START)) ++depth;
    }
    instruction->Print(text);
    text << ";\n";
    ++place;
  }
  return text.str();
}

}  // namespace korvane
