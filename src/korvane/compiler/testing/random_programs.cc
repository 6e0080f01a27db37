#include "korvane/compiler/testing/random_programs.h"

#include <algorithm>

#include "absl/strings/str_cat.h"

namespace korvane {
namespace {

constexpr int kMaxDepth = 3;

class ProgramWriter {
 public:
  ProgramWriter(std::mt19937* random, const RandomProgramOptions& options)
      : random_(*random), options_(options) {}

  std::string Write() {
    for (int i = 0; i < options_.vectors; ++i) {
      absl::StrAppend(&code_, "add t", i, " <- ", Pick({"x", "y", "3"}), ", ",
                      Number(20), ";\n");
    }
    for (int i = 0; i < options_.scalars; ++i) {
      absl::StrAppend(&code_, "mov st", i, " <- ", Number(5), ";\n");
    }
    do {
      WriteBlock(0);
    } while (std::count(code_.begin(), code_.end(), '\n') < options_.size);
    for (int i = 1; i < options_.vectors; ++i) {
      absl::StrAppend(&code_, "mad t0 <- t0, 3, t", i, ";\n");
    }
    for (int i = 0; i < options_.scalars; ++i) {
      absl::StrAppend(&code_, "mad t0 <- t0, 3, st", i, ";\n");
    }
    return code_ + "output __out[x][y][0] <- t0;\n";
  }

 private:
  int Number(int limit) {
    return static_cast<int>(random_() % static_cast<unsigned>(limit));
  }
  std::string Pick(std::initializer_list<const char*> words) {
    return words.begin()[Number(static_cast<int>(words.size()))];
  }
  std::string Scalar() { return absl::StrCat("st", Number(options_.scalars)); }
  std::string Vector() { return absl::StrCat("t", Number(options_.vectors)); }
  std::string Value() {
    switch (Number(4)) {
      case 0:
        return Scalar();
      case 1:
        return absl::StrCat(Number(300) - 100);
      default:
        return Vector();
    }
  }

  void WriteBlock(int depth) {
    for (int count = 2 + Number(4); count > 0; --count) {
      if (depth < kMaxDepth && Number(4) == 0) {
        WriteLoop(depth);
      } else if (depth < kMaxDepth && Number(5) == 0) {
        WriteBranch(depth);
      } else {
        WriteInstruction();
      }
    }
  }

  // Counters are registers of their own, so that nothing else changes them.
  void WriteLoop(int depth) {
    absl::StrAppend(&code_, "loop st", 100 + depth, " <- ", Number(3), ", ",
                    Number(5), ", ", 1 + Number(2), ";\n");
    absl::StrAppend(&code_, "add ", Vector(), " <- ", Value(), ", st",
                    100 + depth, ";\n");
    WriteBlock(depth + 1);
    absl::StrAppend(&code_, "endloop;\n");
  }

  void WriteBranch(int depth) {
    absl::StrAppend(&code_, "slt sp", depth, " <- ", Scalar(), ", ", Number(9),
                    ";\nif <- sp", depth, ";\n");
    WriteBlock(depth + 1);
    absl::StrAppend(&code_, "endif;\n");
  }

  void WriteInstruction() {
    const std::string modifiers =
        options_.mixes_types ? Pick({"", ".s", "", ".b8", ".s.b32"}) : "";
    if (Number(5) == 0) {
      absl::StrAppend(&code_, Pick({"add", "sub", "mul", "max", "min"}),
                      modifiers, " ", Scalar(), " <- ", Scalar(), ", ",
                      Number(9), ";\n");
    } else if (Number(6) == 0) {
      absl::StrAppend(&code_, "slt p0 <- ", Value(), ", ", Vector(), ";\nsel ",
                      Vector(), " <- p0, ", Value(), ", ", Value(), ";\n");
    } else {
      absl::StrAppend(
          &code_,
          Pick({"add", "sub", "mul", "max", "min", "and", "or", "xor", "absd"}),
          modifiers, " ", Vector(), " <- ", Vector(), ", ", Value(), ";\n");
    }
  }

  std::mt19937& random_;
  const RandomProgramOptions options_;
  std::string code_;
};

}  // namespace

std::string MakeRandomProgram(std::mt19937* random,
                              const RandomProgramOptions& options) {
  return ProgramWriter(random, options).Write();
}

}  // namespace korvane
