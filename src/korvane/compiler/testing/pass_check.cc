/*
 * Runs a program on a simulated lane processor before and after a pass, and compares what both
 * runs write and print. CheckPass() reads the case twice, applies the pass to one copy, verifies
 * it and matches its code, and then lets Run() move both copies over their regions.
 * ProgramPictures supplies the inputs and gathers the outputs of a run. Where the pass has split
 * 32-bit elements, RunAfterPass() splits the inputs and joins the outputs, so that the comparison
 * sees the elements of the first program.
 */
#include "korvane/compiler/testing/pass_check.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <utility>
#include <vector>

#include "absl/strings/match.h"
#include "base/check.h"
#include "gtest/gtest.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/io_instruction.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/program_properties.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/testing/program_pictures.h"
#include "korvane/compiler/translation/util/block_construction.h"
#include "korvane/compiler/translation/util/loop_util.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/compiler/translation/util/visa_preprocessor.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane {
namespace {

// Lanes along either side of a sheet, and so the step by which Run() moves. The default region of
// 48 x 32 takes 3 x 2 runs.
constexpr int32_t kLanes = 16;

// Blocks on this condition run once, before all sheets.
constexpr char kPreamble[] = "__preamble";

// Groups of 4 x 2 lanes decide which lane holds which entry of a table, so expected values of
// tests that read tables by address depend on these numbers.
ProcessorConfig ConfigFor(const PassCase& pass_case) {
  ProcessorConfig config = LaneProcessor::ConfigForLanes(kLanes, kLanes);
  config.halo_x = config.halo_y = 4;
  config.lane_group_width = 4;
  config.lane_group_height = 2;
  config.isa_version = pass_case.isa_version;
  return config;
}

// What a program leaves behind.
struct Outcome {
  // By the name of the buffer. Elements have {z, y, x} as their key, in this order.
  std::map<std::string, Elements> pictures;
  std::string printed;
};

// --- Programs

// Once values cross blocks through gates, one name can stand for several. What
// the pass has allocated keeps its name.
void SeparateRegisters(const std::set<RegisterType>& allocated,
                       Program* program) {
  // Registers of other types keep their numbers.
  static constexpr RegisterType kTypes[] = {
      OPERAND_REGISTER_Temp,        OPERAND_REGISTER_Shift,
      OPERAND_REGISTER_Predicate,   OPERAND_REGISTER_ScalarTemp,
      OPERAND_REGISTER_Spill,       OPERAND_REGISTER_ScalarPredicate,
      OPERAND_REGISTER_ScalarSpill, OPERAND_REGISTER_Sheet};
  const auto number = [&allocated](Operand* operand) {
    const RegisterType type = operand->RegisterType();
    if (std::find(std::begin(kTypes), std::end(kTypes), type) !=
            std::end(kTypes) &&
        allocated.count(type) == 0) {
      // Two values that share the number of a register have different ids, so they get registers
      // of their own. A type in the allocated set is left alone, because there a clash of numbers
      // would be an error of the pass that the run has to show.
      operand->SetIndex(operand->id());
    }
  };
  // Inputs and outputs are renumbered by the same rule, so a read still finds the register of the
  // value it names.
  for (Instruction* instruction : program->instructions()) {
    std::for_each(instruction->Inputs().begin(), instruction->Inputs().end(),
                  number);
    std::for_each(instruction->Outputs().begin(), instruction->Outputs().end(),
                  number);
  }
}

// Words of instructions hide the loops, but the program remembers them.
bool MovesByItself(const Program& program) {
  // Run() starts such a program once, at the origin. Loops along either axis count, as does the
  // option for programs whose loops can no longer be found.
  return program.IsOptionSet(kOptionTraversalLoops) ||
         translation::FindTraversalLoop(program, 0) != nullptr ||
         translation::FindTraversalLoop(program, 1) != nullptr;
}

std::unique_ptr<Program> Parse(const std::string& text) {
  auto parsed = ParseProgramFromString(text);
  // Stops the whole test program with the text in the message, since nothing can be compared
  // without a parsed program.
  CHECK(parsed.ok()) << parsed.status() << "\n" << text;
  return *std::move(parsed);
}

// As its instructions use them. Where sheets are loaded and stored, it has an
// accumulator.
void DeclareBuffers(const std::string& text, Program* program) {
  // Preprocessing changes a program, so it works on a copy that is parsed again from the text. Its
  // buffers are all that is taken from it.
  const std::unique_ptr<Program> copy = Parse(text);
  translation::PreprocessProgram(copy.get());
  std::vector<ProgramBuffer> buffers(copy->buffers().begin(),
                                     copy->buffers().end());
  // Transfers of sheets add a buffer for each instruction, even if several name the same one. The
  // loop below merges them.
  for (const Instruction* transfer : program->instructions()) {
    if (!IsSheetIo(transfer)) continue;
    ProgramBuffer& buffer = buffers.emplace_back();
    buffer.name = transfer->Input(0)->ToString();
    buffer.type = transfer->IsLoad() ? IO_INPUT : IO_OUTPUT;
    buffer.element = transfer->modifiers();
    buffer.element.ApplyDefaultSize();
    buffer.element_width = transfer->width();
    // A transfer stands for one component here. A case that needs more has to declare its buffer
    // itself.
    buffer.size = 1;
    buffer.Init();
  }
  for (const ProgramBuffer& buffer : buffers) {
    ProgramBuffer* const known = program->FindBuffer(buffer.name);
    // A buffer that the program has not declared is added, and one without an address is widened
    // to cover this use. One with an address stays as declared, since its place in memory is
    // fixed.
    if (known == nullptr) {
      program->AddBuffer(buffer);
    } else if (known->address < 0) {
      known->Merge(buffer);
    }
  }
  // Numbers the buffers of each type from 0, in their order in the program: two inputs and one
  // output become 0, 1 and 0. This has to follow the merge, once the list of buffers is final.
  std::map<ProgramBufferType, int64_t> count;
  for (ProgramBuffer& buffer : program->buffers()) {
    buffer.type_index = count[buffer.type]++;
  }
}

// Turns the text of a case into a program that can run. Code without a "[name]" gets a header, a
// terminate and its buffers, while a whole program has to declare its own. CheckPass() calls this
// twice to get two programs that share nothing.
std::unique_ptr<Program> ReadProgram(const PassCase& pass_case) {
  const bool is_whole = absl::StartsWith(pass_case.program, "[");
  const std::string text =
      is_whole ? pass_case.program
               : "[test]\n!visa\n" + pass_case.program + "\nterminate;\n";
  std::unique_ptr<Program> program = Parse(text);
  if (!is_whole) DeclareBuffers(text, program.get());
  MarkBlocks(program.get());
  for (const auto& [name, value] : pass_case.symbols) {
    program->DefineSymbol(name, value);
  }
  // Comes last, so that it finds buffers, blocks and symbols in place. It runs for both programs,
  // and its effects are therefore not taken for those of the pass.
  if (pass_case.prepare != nullptr) pass_case.prepare(program.get());
  return program;
}

// Runs the program for one sheet after the other and gathers what they leave in one outcome. A
// region that is no multiple of 16 is rounded up: a width of 40 still runs at 0, 16 and 32. The
// program itself is changed, by new numbers of registers and by the preamble symbol.
Outcome Run(const PassCase& pass_case, const PassCase::Region& region,
            const std::set<RegisterType>& allocated, Program* program) {
  if (program->has_block_gates() && program->Type() == PROGRAM_VISA) {
    SeparateRegisters(allocated, program);
  }
  LaneProcessor processor(ConfigFor(pass_case));
  ProgramPictures pictures(pass_case.pictures, *program, &processor);
  const bool moves = MovesByItself(*program);
  Outcome outcome;
  for (int32_t y = 0; y < region.height; y += kLanes) {
    for (int32_t x = 0; x < region.width; x += kLanes) {
      // Its own loops visit the other sheets, so a start at another position would move it too
      // far.
      if (moves && (x > 0 || y > 0)) continue;
      // The position has to be set before the run, because ProgramPictures asks for it whenever
      // the program touches an image.
      processor.SetPosition(x, y);
      processor.SetIsFirst(x == 0, y == 0);
      // Keeps a sheet from reading what the sheet before it has left in registers.
      processor.ClearRegisters();
      if (translation::FindIfOnSymbol(*program, kPreamble) != nullptr) {
        // Defined anew before each run: true at the origin, false for the other sheets.
        program->DefineSymbol(kPreamble, x == 0 && y == 0);
      }
      const util::Status status = processor.Run(program);
      EXPECT_TRUE(status.ok()) << status << "\n" << program->ToString();
      // An empty outcome goes back, so the comparisons can report further failures after this one.
      if (!status.ok()) return outcome;
      // Has to happen before the position changes, because the place of a word in the picture is
      // derived from the current position.
      pictures.CollectPrivateOutputs();
    }
  }
  outcome.pictures = pictures.Written();
  outcome.printed = processor.printed();
  return outcome;
}

// --- Buffers whose elements the pass has split

constexpr int32_t kHalfWidth = 16;

// Finds buffers that have 32 bits before the pass and, under the same name, 16 bits after it. The
// pointers lead into the first program, which must outlive them.
std::vector<const ProgramBuffer*> FindSplitBuffers(const Program& before,
                                                   const Program& after) {
  std::vector<const ProgramBuffer*> split;
  for (const ProgramBuffer& buffer : before.buffers()) {
    const ProgramBuffer* const other = after.FindBuffer(buffer.name);
    if (other != nullptr && buffer.element_width == 2 * kHalfWidth &&
        other->element_width == kHalfWidth) {
      split.push_back(&buffer);
    }
  }
  return split;
}

// Component z of the split buffer is half z & 1 of component z >> 1. If component 1 holds 0x12345,
// components 2 and 3 give 0x2345 and 0x1. The picture is captured by value, because the caller
// puts the result in its place.
Picture InHalves(const Picture& picture) {
  return [picture](int64_t x, int64_t y, int64_t z) {
    return picture(x, y, z >> 1) >> (z & 1) * kHalfWidth & 0xFFFF;
  };
}

Elements JoinHalves(const Elements& halves, bool is_signed) {
  Elements elements;
  for (const auto& [element, value] : halves) {
    const auto [z, y, x] = element;
    // A new element begins with 0, so halves can come in any order and a missing one counts as 0.
    // The mask keeps the sign of a negative low half out of the high one.
    elements[{z >> 1, y, x}] |= (value & 0xFFFF) << (z & 1) * kHalfWidth;
  }
  for (auto& [element, value] : elements) {
    // The sign can be restored once both halves are there: 0xFFFE and 0xFFFF join to 0xFFFFFFFE,
    // which is -2 if signed.
    value = base::ExtendBits(value, 2 * kHalfWidth, is_signed);
  }
  return elements;
}

// Like Run(), but with the region, the allocated registers and the widths of elements that hold
// after the pass. The case is copied because the pictures of split inputs are replaced. Whether a
// joined element has a sign is taken from the buffer before the pass.
Outcome RunAfterPass(const PassCase& pass_case, const Program& before,
                     Program* after) {
  PassCase split_case = pass_case;
  const auto split_buffers = FindSplitBuffers(before, *after);
  for (const ProgramBuffer* const buffer : split_buffers) {
    const auto picture = split_case.pictures.find(buffer->name);
    if (picture != split_case.pictures.end()) {
      picture->second = InHalves(picture->second);
    }
  }
  Outcome outcome =
      Run(split_case, pass_case.region_after, pass_case.allocated, after);
  for (const ProgramBuffer* const buffer : split_buffers) {
    const auto written = outcome.pictures.find(buffer->name);
    if (written != outcome.pictures.end()) {
      written->second =
          JoinHalves(written->second, buffer->element.is_signed());
    }
  }
  return outcome;
}

// --- Comparisons

// Sums begin with 0. Some programs write those to which nobody has added.
void RemoveZeros(const Program& program, Outcome* outcome) {
  // Drops the zeros of buffers to which the program adds, so that a sum written as 0 equals one
  // that was not written. The same program has to be given for both outcomes, or one of them would
  // keep its zeros. Other buffers keep theirs.
  for (const Instruction* instruction : program.instructions()) {
    if ((instruction->Meta() & META_ACCUMULATE) == 0) continue;
    const auto sums = outcome->pictures.find(instruction->Input(0)->ToString());
    if (sums == outcome->pictures.end()) continue;
    for (auto element = sums->second.begin(); element != sums->second.end();) {
      // Erasing gives the next element, so the loop goes on without using an iterator that is no
      // longer valid.
      element = element->second == 0 ? sums->second.erase(element)
                                     : std::next(element);
    }
  }
}

// The first element that differs is enough to look for the reason.
void ExpectSameElements(const std::string& name, const Elements& expected,
                        const Elements& actual, const Program& program) {
  // Given both ends, std::mismatch stops at the shorter side. Missing or surplus elements thus
  // count as a difference, and both iterators are at their ends only if everything is equal.
  const auto difference = std::mismatch(expected.begin(), expected.end(),
                                        actual.begin(), actual.end());
  if (difference.first == expected.end() && difference.second == actual.end()) {
    return;
  }
  const auto print = [](const Elements& elements,
                        Elements::const_iterator element) {
    // One side can end before the other, and its end must not be read.
    if (element == elements.end()) return std::string("nothing more");
    const auto [z, y, x] = element->first;
    return std::to_string(element->second) + " at (" + std::to_string(x) +
           ", " + std::to_string(y) + ", " + std::to_string(z) + ")";
  };
  ADD_FAILURE() << name << " has " << print(actual, difference.second)
                << " in place of " << print(expected, difference.first) << "\n"
                << program.ToString();
}

// Compares written elements with the pictures that the case expects. Expected values are computed
// for just those places that were written, so this checks values but does not notice places left
// out.
void ExpectResults(const PassCase& pass_case, const Outcome& outcome,
                   const Program& program) {
  for (const auto& [name, picture] : pass_case.results) {
    const auto actual = outcome.pictures.find(name);
    if (actual == outcome.pictures.end()) {
      ADD_FAILURE() << name << " was not written";
      continue;
    }
    Elements expected;
    for (const auto& [element, value] : actual->second) {
      const auto [z, y, x] = element;
      expected[element] = picture(x, y, z);
    }
    ExpectSameElements(name, expected, actual->second, program);
  }
}

}  // namespace

// Both programs come from the same text, because the pass changes its program in place. The
// expected pictures are checked on the program before the pass; the one after it is then compared
// with that outcome.
void CheckPass(const PassCase& pass_case) {
  const std::unique_ptr<Program> before = ReadProgram(pass_case);
  const std::unique_ptr<Program> after = ReadProgram(pass_case);
  pass_case.pass(after.get());
  // Verification and the look at the code come before the run, which can renumber registers and
  // define symbols.
  translation::VerifyProgram(*after);
  EXPECT_THAT(CodeOf(*after), pass_case.code);

  // The first program has no registers chosen by the pass, so the allocated set is empty.
  Outcome expected = Run(pass_case, pass_case.region, {}, before.get());
  ExpectResults(pass_case, expected, *before);
  // Follows ExpectResults(), so a case can still state what a removed buffer held before the pass.
  for (const std::string& name : pass_case.removed_buffers) {
    expected.pictures.erase(name);
  }
  Outcome actual = RunAfterPass(pass_case, *before, after.get());
  RemoveZeros(*before, &expected);
  RemoveZeros(*before, &actual);
  EXPECT_EQ(actual.printed, expected.printed);
  // Two programs that leave nothing behind would be equal whatever the pass had done.
  EXPECT_FALSE(expected.pictures.empty() && expected.printed.empty())
      << "A program without results tells nothing";
  for (const auto& [name, elements] : expected.pictures) {
    const auto found = actual.pictures.find(name);
    // A buffer that is missing after the pass is compared as an empty one, so the message names
    // its first lost element.
    ExpectSameElements(
        name, elements,
        found == actual.pictures.end() ? Elements() : found->second, *after);
  }
  // The loop goes through the expected names, so buffers that the pass has added, or should have
  // removed, show up in this count.
  EXPECT_EQ(actual.pictures.size(), expected.pictures.size());
}

}  // namespace korvane
