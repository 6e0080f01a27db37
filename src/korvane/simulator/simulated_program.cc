/*
 * Turns the bytes in a processor's instruction memory into something that can be given turns.
 * MakeProgramRunner hands out a function around one ProgramRunner, which keeps a Run for each
 * processor and reads the memory again when the processor's start count has changed. The beginning
 * of the memory decides whether a HostKernelProgram calls a C++ function or a LaneProgram works
 * through parsed text or disassembled words. If reading fails, the processor gets a turn that
 * waits for good.
 */
#include "korvane/simulator/simulated_program.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <utility>

#include "absl/strings/numbers.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"
#include "absl/strings/string_view.h"
#include "absl/strings/strip.h"
#include "base/log.h"
#include "korvane/compiler/assembler/disassembler.h"
#include "korvane/compiler/representation/isa_parser.h"
#include "korvane/simulator/lane_program.h"
#include "util/task/statusor.h"

namespace korvane {
namespace {

constexpr char kHostKernelPrefix[] = "//<HostKernel>";
constexpr char kTextPrefix[] = "//<FakeBinaryPisa>";

// Gives a program a turn.
using Turn = std::function<SimulatedProgramState(SimulatedUnits*)>;

// A read pointer that is not given stays 0. For outputs it is not used.
struct LineBufferReference {
  int32_t pool_id = 0;
  int32_t line_buffer_id = 0;
  int32_t read_pointer = 0;
};

// "0:3:1", or "0:3" for an output.
std::optional<LineBufferReference> ParseReference(absl::string_view text) {
  const std::vector<std::string> parts = absl::StrSplit(text, ':');
  LineBufferReference reference;
  int32_t* const fields[] = {&reference.pool_id, &reference.line_buffer_id,
                             &reference.read_pointer};
  // Has to come before the loop, as fields has three entries. "0:3:1" gives pool 0, line buffer 3
  // and read pointer 1, while "3" and "0:x" give nothing.
  if (parts.size() < 2 || parts.size() > 3) return std::nullopt;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (!absl::SimpleAtoi(parts[i], fields[i])) return std::nullopt;
  }
  return reference;
}

class HostKernelProgram {
 public:
  // The first word names the function, references up to "->" are inputs and those behind it
  // outputs. The kernel is copied, so the program does not depend on the map afterwards.
  static util::StatusOr<HostKernelProgram> Parse(
      absl::string_view line,
      const std::map<std::string, HostKernel>& kernels) {
    HostKernelProgram program;
    std::vector<LineBufferReference>* references = &program.inputs_;
    bool is_name = true;
    for (const absl::string_view word :
         absl::StrSplit(line, ' ', absl::SkipEmpty())) {
      if (std::exchange(is_name, false)) {
        const auto kernel = kernels.find(std::string(word));
        if (kernel == kernels.end()) {
          return util::NotFoundError(absl::StrCat("No function ", word));
        }
        program.kernel_ = kernel->second;
      } else if (word == "->") {
        references = &program.outputs_;
      } else if (const auto reference = ParseReference(word)) {
        references->push_back(*reference);
      } else {
        return util::InvalidArgumentError(
            absl::StrCat("No line buffer: ", word));
      }
    }
    // Still true if the line held no words at all, since the loop then never ran.
    if (is_name) return util::InvalidArgumentError("No function is named");
    return program;
  }

  // Does all or nothing: every buffer is checked before the kernel runs, so a turn that waits has
  // changed none of them and the next one simply starts over. One start handles one image.
  SimulatedProgramState Work(int32_t stp_id, SimulatedUnits* units) const {
    HostKernelCall call = {&units->processor(stp_id), {}, {}};
    for (const LineBufferReference& input : inputs_) {
      call.inputs.push_back(Find(input, units));
      // A line buffer that cannot be found counts as one that is not ready.
      if (!call.inputs.back() ||
          !call.inputs.back()->CanBeRead(input.read_pointer)) {
        return SimulatedProgramState::kWaits;
      }
    }
    for (const LineBufferReference& output : outputs_) {
      call.outputs.push_back(Find(output, units));
      if (!call.outputs.back() || !call.outputs.back()->CanBeFilled()) {
        return SimulatedProgramState::kWaits;
      }
    }
    kernel_(call);
    // Comes after the kernel, because SetRead gives the input away and SetFilled shows the output
    // to its readers.
    for (size_t i = 0; i < inputs_.size(); ++i) {
      call.inputs[i]->SetRead(inputs_[i].read_pointer);
    }
    for (SimulatedLineBuffer* const output : call.outputs) output->SetFilled();
    return SimulatedProgramState::kEnds;
  }

 private:
  static SimulatedLineBuffer* Find(const LineBufferReference& reference,
                                   SimulatedUnits* units) {
    return units->FindLineBuffer(reference.pool_id, reference.line_buffer_id);
  }

  HostKernel kernel_;
  std::vector<LineBufferReference> inputs_;
  std::vector<LineBufferReference> outputs_;
};

// Up to the first 0.
absl::string_view TextOf(const std::vector<uint8_t>& instructions) {
  const auto end = std::find(instructions.begin(), instructions.end(), 0);
  // The view points into the processor's memory and is valid only while that is left alone.
  return {reinterpret_cast<const char*>(instructions.data()),
          static_cast<size_t>(end - instructions.begin())};
}

// Without the words of 0 behind the last one.
std::vector<uint8_t> WordsOf(const std::vector<uint8_t>& instructions) {
  // The last word may itself end in zeros, so the count is rounded up to a whole word: with words
  // of 16 bytes, 21 used bytes keep 32. This stays inside the memory as long as its size is a
  // whole number of words.
  constexpr size_t kWordBytes = assembler::InstructionWord::kBytes;
  const auto last = std::find_if(instructions.rbegin(), instructions.rend(),
                                 [](uint8_t byte) { return byte != 0; });
  const auto used = static_cast<size_t>(instructions.rend() - last);
  return {
      instructions.begin(),
      instructions.begin() + (used + kWordBytes - 1) / kWordBytes * kWordBytes};
}

// Text is cut behind its last line break, so a last line without one is dropped: "a\nb" leaves
// "a\n". With no line break at all, rfind gives npos, npos + 1 is 0, and the text is empty.
util::StatusOr<std::unique_ptr<Program>> ReadProgram(
    const SimulatedProcessor& stp, absl::string_view text) {
  if (absl::ConsumePrefix(&text, kTextPrefix)) {
    // Uploads may have filled up the last line.
    return ParseProgramFromString({text.data(), text.rfind('\n') + 1});
  }
  assembler::AssembledProgram assembled;
  assembled.name = "words";
  // Takes the memory itself and not the text, which ends at the first 0 while machine words may
  // contain zeros anywhere.
  assembled.binary =
      WordsOf(stp.memories[common::hardware::STP_INSTRUCTION_MEMORY]);
  if (assembled.binary.empty()) {
    return util::FailedPreconditionError("There is no program");
  }
  assembler::AssemblerOptions options;
  options.isa_version = stp.description.isa_version;
  return assembler::Disassembler(options).Disassemble(assembled);
}

class ProgramRunner {
 public:
  explicit ProgramRunner(const std::map<std::string, HostKernel>& kernels)
      : kernels_(kernels) {}

  SimulatedProgramState Work(int32_t stp_id, SimulatedUnits* units) {
    SimulatedProcessor& stp = units->processor(stp_id);
    Run& run = runs_[stp_id];
    // A new start replaces the turn and all the state it held. A fresh Run has number 0 and no
    // turn, so this relies on a processor having been started before it gets one.
    if (run.number != stp.num_starts) {
      run = {stp.num_starts, Begin(stp_id, &stp)};
    }
    return run.turn(units);
  }

 private:
  struct Run {
    int32_t number = 0;  // SimulatedProcessor::num_starts.
    Turn turn;
  };

  Turn Begin(int32_t stp_id, SimulatedProcessor* stp) const {
    absl::string_view text =
        TextOf(stp->memories[common::hardware::STP_INSTRUCTION_MEMORY]);
    util::Status status;
    if (absl::ConsumePrefix(&text, kHostKernelPrefix)) {
      // The line ends at the first line break, or with the text if there is none.
      const auto program =
          HostKernelProgram::Parse(text.substr(0, text.find('\n')), kernels_);
      if (program.ok()) {
        return [stp_id, program = *program](SimulatedUnits* units) {
          return program.Work(stp_id, units);
        };
      }
      status = program.status();
    } else {
      auto program = ReadProgram(*stp, text);
      if (program.ok()) {
        // Shared, because a std::function may be copied: all copies then go on with the same
        // LaneProgram from turn to turn.
        const auto lanes =
            std::make_shared<LaneProgram>(stp_id, stp, *std::move(program));
        return [lanes](SimulatedUnits* units) { return lanes->Work(units); };
      }
      status = program.status();
    }
    // Logged once per start, since the turn returned below is kept and Begin is not called again
    // until the next one.
    LOG(ERROR) << "The program of processor " << stp_id
               << " cannot be run: " << status;
    return [](SimulatedUnits*) { return SimulatedProgramState::kWaits; };
  }

  const std::map<std::string, HostKernel> kernels_;
  std::map<int32_t, Run> runs_;  // By processor.
};

}  // namespace

SimulatedIpu::ProgramRunner MakeProgramRunner(
    const std::map<std::string, HostKernel>& kernels) {
  // Copies of the returned function share this runner, and with it the runs of all processors.
  const auto runner = std::make_shared<ProgramRunner>(kernels);
  return [runner](int32_t stp_id, SimulatedUnits* units) {
    return runner->Work(stp_id, units);
  };
}

}  // namespace korvane
