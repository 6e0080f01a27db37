#include "korvane/compiler/testing/pass_check.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <tuple>
#include <utility>

#include "base/check.h"
#include "gtest/gtest.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/execution/buffer_access.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/compiler/representation/test_programs.h"
#include "korvane/compiler/translation/util/program_verification.h"
#include "korvane/simulator/lane_processor.h"

namespace korvane {
namespace {

constexpr int32_t kLanes = 16;
constexpr int32_t kPictureWidth = 48;
constexpr int32_t kPictureHeight = 32;

ProcessorConfig Config() {
  ProcessorConfig config = LaneProcessor::ConfigForLanes(kLanes, kLanes);
  config.halo_x = config.halo_y = 4;
  config.lane_group_width = 4;
  config.lane_group_height = 2;
  config.isa_version = common::hardware::IsaVersion::PELMAR;
  return config;
}

using Element = std::tuple<int64_t, int64_t, int64_t>;  // z, y, x
using Elements = std::map<Element, int64_t>;

// What a program leaves behind.
struct Outcome {
  std::map<std::string, Elements> pictures;
  std::string printed;
};

// --- Buffers as the processor's memories see them

struct BufferMemory {
  DataMemory memory;
  ProgramBufferType type;
  int64_t elements;  // How many each buffer has.
};

constexpr BufferMemory kImages[] = {
    {DATA_MEMORY_INPUT, IO_INPUT, kMaxImageComponents},
    {DATA_MEMORY_OUTPUT, IO_OUTPUT, kMaxImageComponents},
    {DATA_MEMORY_ACCUMULATOR, IO_ACCUMULATOR, kMaxImageComponents}};
constexpr BufferMemory kTables[] = {
    {DATA_MEMORY_LOOKUP_TABLE, IO_LUT, kMaxTableEntries},
    {DATA_MEMORY_CONSTANT_TABLE, IO_CONSTANTS, kMaxTableEntries},
    {DATA_MEMORY_CONSTANT_TABLE, IO_BLOCK_CONSTANTS, kMaxTableEntries}};

const ProgramBuffer* FindBuffer(const Program& program,
                                const BufferMemory& memory, int32_t index) {
  for (const ProgramBuffer& buffer : program.buffers()) {
    if (buffer.type == memory.type &&
        buffer.type_index == index / memory.elements) {
      return &buffer;
    }
  }
  return nullptr;
}

// The first element of a sheet in the picture.
int32_t OriginOf(const BufferAxis& axis, int64_t position) {
  return static_cast<int32_t>(
      base::FloorOfRatio(position * axis.scale, axis.divisor));
}

std::optional<int64_t> ReadPicture(const PassCase& pass_case,
                                   const Program& program,
                                   const BufferMemory& memory,
                                   const SparseMemory::Place& place) {
  const ProgramBuffer* const buffer = FindBuffer(program, memory, place.index);
  if (buffer == nullptr) return {};
  const auto picture = pass_case.pictures.find(buffer->name);
  if (picture == pass_case.pictures.end()) {
    return memory.type == IO_ACCUMULATOR ? std::optional<int64_t>(0)
                                         : std::nullopt;
  }
  return picture->second(place.x, place.y,
                         place.index % memory.elements + buffer->min_z);
}

void ConnectPictures(const PassCase& pass_case, const Program& program,
                     LaneProcessor* processor) {
  for (const BufferMemory& image : kImages) {
    SparseMemory* const memory = processor->GetDataMemory(image.memory);
    memory->set_translation([&program, &image,
                             processor](const SparseMemory::Place& place) {
      const ProgramBuffer* const buffer =
          FindBuffer(program, image, place.index);
      if (buffer == nullptr) return place;
      return SparseMemory::Place{
          place.index, place.x + OriginOf(buffer->x, processor->GetPosition(0)),
          place.y + OriginOf(buffer->y, processor->GetPosition(1))};
    });
    if (image.type == IO_OUTPUT) continue;
    memory->set_source([&](const SparseMemory::Place& place) {
      return ReadPicture(pass_case, program, image, place);
    });
  }
  for (const DataMemory table :
       {DATA_MEMORY_LOOKUP_TABLE, DATA_MEMORY_CONSTANT_TABLE}) {
    processor->GetDataMemory(table)->set_source(
        [&pass_case, &program, table](const SparseMemory::Place& place) {
          std::optional<int64_t> value;
          for (const BufferMemory& memory : kTables) {
            if (memory.memory == table && !value) {
              value = ReadPicture(pass_case, program, memory, place);
            }
          }
          return value;
        });
  }
}

void AddPictures(const Program& program, LaneProcessor* processor,
                 Outcome* outcome) {
  for (const BufferMemory& image : kImages) {
    for (const auto& [place, value] :
         processor->GetDataMemory(image.memory)->Contents()) {
      const ProgramBuffer* const buffer =
          CHECK_NOTNULL(FindBuffer(program, image, place.index));
      const int64_t z = place.index % image.elements + buffer->min_z;
      outcome->pictures[buffer->name][{z, place.y, place.x}] = value;
    }
  }
}

// --- Programs

// Once values cross blocks through gates, one name can stand for several.
void SeparateRegisters(Program* program) {
  const auto number = [](Operand* operand) {
    switch (operand->RegisterType()) {
      case OPERAND_REGISTER_Temp:
      case OPERAND_REGISTER_Shift:
      case OPERAND_REGISTER_Predicate:
      case OPERAND_REGISTER_ScalarTemp:
      case OPERAND_REGISTER_ScalarPredicate:
        operand->SetIndex(operand->id());
        break;
      default:
        break;
    }
  };
  for (Instruction* instruction : program->instructions()) {
    std::for_each(instruction->Inputs().begin(), instruction->Inputs().end(),
                  number);
    std::for_each(instruction->Outputs().begin(), instruction->Outputs().end(),
                  number);
  }
}

bool MovesByItself(const Program& program) {
  return std::any_of(program.instructions().begin(),
                     program.instructions().end(), [](const Instruction* i) {
                       return i->Opcode() == OPCODE_loop &&
                              i->Output(1)->IsPosition();
                     });
}

std::unique_ptr<Program> ReadProgram(const PassCase& pass_case) {
  auto parsed = ParseProgramFromString(pass_case.program);
  CHECK(parsed.ok()) << parsed.status() << "\n" << pass_case.program;
  std::unique_ptr<Program> program = *std::move(parsed);
  MarkBlocks(program.get());
  for (const auto& [name, value] : pass_case.symbols) {
    program->DefineSymbol(name, value);
  }
  if (pass_case.prepare != nullptr) pass_case.prepare(program.get());
  return program;
}

Outcome Run(const PassCase& pass_case, Program* program) {
  if (program->has_block_gates() && program->Type() == PROGRAM_VISA) {
    SeparateRegisters(program);
  }
  LaneProcessor processor(Config());
  ConnectPictures(pass_case, *program, &processor);
  const bool moves = MovesByItself(*program);
  Outcome outcome;
  for (int32_t y = 0; y < kPictureHeight; y += kLanes) {
    for (int32_t x = 0; x < kPictureWidth; x += kLanes) {
      if (moves && (x > 0 || y > 0)) continue;
      processor.SetPosition(x, y);
      processor.SetIsFirst(x == 0, y == 0);
      processor.ClearRegisters();
      const util::Status status = processor.Run(program);
      EXPECT_TRUE(status.ok()) << status << "\n" << program->ToString();
      if (!status.ok()) return outcome;
    }
  }
  AddPictures(*program, &processor, &outcome);
  outcome.printed = processor.printed();
  return outcome;
}

// --- Comparisons

// The first element that differs is enough to look for the reason.
void ExpectSameElements(const std::string& name, const Elements& expected,
                        const Elements& actual, const Program& program) {
  const auto difference = std::mismatch(expected.begin(), expected.end(),
                                        actual.begin(), actual.end());
  if (difference.first == expected.end() && difference.second == actual.end()) {
    return;
  }
  const auto print = [](const Elements& elements,
                        Elements::const_iterator element) {
    if (element == elements.end()) return std::string("nothing more");
    const auto [z, y, x] = element->first;
    return std::to_string(element->second) + " at (" + std::to_string(x) +
           ", " + std::to_string(y) + ", " + std::to_string(z) + ")";
  };
  ADD_FAILURE() << name << " has " << print(actual, difference.second)
                << " in place of " << print(expected, difference.first) << "\n"
                << program.ToString();
}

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

void CheckPass(const PassCase& pass_case) {
  const std::unique_ptr<Program> before = ReadProgram(pass_case);
  const std::unique_ptr<Program> after = ReadProgram(pass_case);
  pass_case.pass(after.get());
  translation::VerifyProgram(*after);
  EXPECT_THAT(CodeOf(*after), pass_case.code);

  const Outcome expected = Run(pass_case, before.get());
  ExpectResults(pass_case, expected, *before);
  const Outcome actual = Run(pass_case, after.get());
  EXPECT_EQ(actual.printed, expected.printed);
  EXPECT_FALSE(expected.pictures.empty() && expected.printed.empty())
      << "A program without results tells nothing";
  for (const auto& [name, elements] : expected.pictures) {
    const auto found = actual.pictures.find(name);
    ExpectSameElements(
        name, elements,
        found == actual.pictures.end() ? Elements() : found->second, *after);
  }
  EXPECT_EQ(actual.pictures.size(), expected.pictures.size());
}

}  // namespace korvane
