#include "korvane/compiler/testing/random_programs.h"

#include "absl/strings/str_cat.h"

namespace korvane {
namespace {

constexpr int kVectors = 6;  // t0 to t5
constexpr int kScalars = 3;  // st0 to st2
constexpr int kMaxDepth = 3;

class ProgramWriter {
 public:
  explicit ProgramWriter(std::mt19937* random) : random_(*random) {}

  std::string Write() {
    for (int i = 0; i < kVectors; ++i) {
      absl::StrAppend(&code_, "add t", i, " <- ", Pick({"x", "y", "3"}), ", ",
                      Number(20), ";\n");
    }
    for (int i = 0; i < kScalars; ++i) {
      absl::StrAppend(&code_, "mov st", i, " <- ", Number(5), ";\n");
    }
    WriteBlock(0);
    absl::StrAppend(&code_, "add t0 <- t0, t1;\nadd t0 <- t0, st0;\n",
                    "output __out[x][y][0] <- t0;\n");
    return code_;
  }

 private:
  int Number(int limit) {
    return static_cast<int>(random_() % static_cast<unsigned>(limit));
  }
  std::string Pick(std::initializer_list<const char*> words) {
    return words.begin()[Number(static_cast<int>(words.size()))];
  }
  std::string Scalar() { return absl::StrCat("st", Number(kScalars)); }
  std::string Vector() { return absl::StrCat("t", Number(kVectors)); }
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
    absl::StrAppend(&code_, "loop st", 10 + depth, " <- ", Number(3), ", ",
                    Number(5), ", ", 1 + Number(2), ";\n");
    absl::StrAppend(&code_, "add ", Vector(), " <- ", Value(), ", st",
                    10 + depth, ";\n");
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
    const std::string modifiers = Pick({"", ".s", "", ".b8", ".s.b32"});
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
  std::string code_;
};

}  // namespace

std::string MakeRandomProgram(std::mt19937* random) {
  return ProgramWriter(random).Write();
}

}  // namespace korvane
