/*
 * Helpers that passes call on their own, with no state shared between them: they turn properties
 * into options, add buffers, replace symbols by numbers, and answer questions about accesses,
 * padding and stages. Bad options come back as a status, while programs in the wrong form end the
 * process by a CHECK. ResolveSymbols() is also registered as a program pass when the process
 * starts.
 */
#include "korvane/compiler/translation/util/program_util.h"

#include <algorithm>
#include <string>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "base/check.h"
#include "korvane/base/buffer_padding.h"
#include "korvane/compiler/representation/creation.h"
#include "korvane/compiler/representation/pipeline.h"
#include "korvane/compiler/representation/program_pass.h"
#include "util/task/status_builder.h"

namespace korvane::translation {
namespace {

constexpr char kOptionPrefix[] = "__translator_option_";
constexpr char kShiftedSuffix[] = ".shifted";
constexpr size_t kIndexInput = 9;

void ResolveInputs(Instruction* instruction) {
  // Goes by index because ReplaceInputAt() changes the very list that is walked. A symbol without
  // a value ends the process here.
  for (int i = 0; i < static_cast<int>(instruction->Inputs().size()); ++i) {
    const Operand* const symbol = instruction->Input(i);
    if (!symbol->IsSymbol()) continue;
    CHECK(symbol->IsConstant()) << "Unresolved symbol " << *symbol;
    const int64_t value =
        symbol->Read(instruction->program()->ConstantContext());
    instruction->ReplaceInputAt(i, CreateNumber(value));
  }
}

// The variable exists for its initializer, which registers the pass before main() uses it.
[[maybe_unused]] const bool is_registered = [] {
  RegisterProgramPass(ProgramPass::kResolveSymbols, ResolveSymbols);
  return true;
}();

}  // namespace

util::Status ApplyOptionProperties(const Program& program,
                                   TranslatorOptions* options) {
  // Properties without the prefix are none of the translator's business and count as success. The
  // array's size includes the closing zero, hence the - 1: 20 characters go, and "unroll_loops"
  // remains of "__translator_option_unroll_loops".
  const auto choose = [options](const std::string& property,
                                const std::vector<std::string>& entries) {
    return absl::StartsWith(property, kOptionPrefix)
               ? options->Choose(property.substr(sizeof(kOptionPrefix) - 1),
                                 entries)
               : util::OkStatus();
  };
  // Integers go first, as a single entry of text, so 4 becomes {"4"}. If a string property names
  // the same option, it is applied later and wins.
  for (const auto& [name, value] : program.properties().integers()) {
    RETURN_IF_ERROR(choose(name, {absl::StrCat(value)}))
        << "in program " << program.name();
  }
  for (const auto& [name, entries] : program.properties().strings()) {
    RETURN_IF_ERROR(choose(name, entries)) << "in program " << program.name();
  }
  // Comes last to judge the options in their final combination. After an error, options that were
  // set before it stay set.
  RETURN_IF_ERROR(options->Validate()) << "in program " << program.name();
  return util::OkStatus();
}

bool RepeatsWholeImage(const Program& program, const ProgramBuffer& buffer) {
  const common::hardware::BufferPadding padding =
      GetBufferPadding(program, buffer.name);
  // Both conditions count: a period other than 0 repeats just a part, and a 0 under another method
  // says nothing about repetition.
  return padding.method == common::hardware::PaddingMethod::PERIODIC &&
         padding.value_or_period == 0;
}

void AddShiftedBlockConstantBuffers(Program* program) {
  // Copies are gathered first, since adding buffers while walking them could break the loop. Call
  // this once per program: the originals stay block constants, so a second call would make the
  // same names again.
  std::vector<ProgramBuffer> copies;
  for (const ProgramBuffer& buffer : program->buffers()) {
    if (buffer.type != IO_BLOCK_CONSTANTS) continue;
    CHECK(!absl::EndsWith(buffer.name, kShiftedSuffix)) << buffer.name;
    copies.push_back(buffer);
    copies.back().type = IO_LOCAL;
    copies.back().name += kShiftedSuffix;
  }
  for (const ProgramBuffer& copy : copies) program->AddBuffer(copy);
}

void ResolveSymbols(Program* program) {
  // Visits the direct children of each word and leaves the word's own inputs alone. Anything but a
  // word at the top level ends the process.
  for (const Instruction* word : program->instructions()) {
    CHECK_EQ(word->Opcode(), OPCODE_VLIW) << *word;
    for (Instruction* instruction : word->Children()) {
      ResolveInputs(instruction);
    }
  }
}

std::set<int64_t> CollectAccessIndices(const Program& program,
                                       std::string_view buffer_name,
                                       AccessKind kind) {
  std::set<int64_t> indices;
  for (const Instruction* instruction : program.instructions()) {
    const bool is_asked_for = kind == AccessKind::kLoad
                                  ? instruction->IsLoad()
                                  : instruction->IsStore();
    // The size is tested before input 9 is read, so shorter instructions are skipped. Input 0
    // names the buffer and is compared as text.
    if (is_asked_for && instruction->Inputs().size() > kIndexInput &&
        instruction->Input(0)->ToString() == buffer_name) {
      indices.insert(instruction->ReadConstantInput(kIndexInput));
    }
  }
  return indices;
}

bool IsSoleConnection(const PipelineStage& producer,
                      const PipelineStage& consumer) {
  const std::vector<PipelineStage*> producers = consumer.ProducerStages();
  // Another producer that itself depends on this one is a detour. Whether the two stages are
  // connected at all isn't checked: without any producers the answer is true, so callers must know
  // of the connection.
  return std::none_of(producers.begin(), producers.end(),
                      [&producer](const PipelineStage* other) {
                        return other != &producer &&
                               other->DependsOn(&producer);
                      });
}

}  // namespace korvane::translation
