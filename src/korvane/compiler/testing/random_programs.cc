/*
 * Writes the text of random test programs, and puts barriers into code whose accesses to images
 * must not be mixed up. ProgramWriter appends statements to one string: first values for the
 * registers and the memory, then blocks of loops, branches and instructions, and at the end what
 * folds the registers into t0 and outputs it. Helpers that need a register for an offset or index
 * append its instruction themselves and return its name, so they have to run before the statement
 * that uses it is appended. BarrierInsertion works on the finished text, line by line.
 */
#include "korvane/compiler/testing/random_programs.h"

#include <algorithm>
#include <map>
#include <set>
#include <string_view>
#include <vector>

#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_split.h"

namespace korvane {
namespace {

// Loops and branches open at depths 0 to 2, so counters are st100 to st102. BarrierInsertion takes
// its number of passes from this, too.
constexpr int kMaxDepth = 3;
// Must be a power of two, because Index() masks with kMemorySize - 1. The mask 3 gives 0 to 3, but
// a size of 6 would mask with 5, which never gives 2 or 3.
constexpr int kMemorySize = 4;
// Vectors count up from t0 and helpers use t90 to t95, so the floats stay apart from both as long
// as options ask for at most 60 vectors.
constexpr int kFirstFloat = 60;  // Among the registers.
constexpr int kFloats = 3;

// How programs access an image: always in the same way.
struct Image {
  const char* name;
  const char* modifiers;
  const char* scale_x;
  const char* divisor_x;
  const char* scale_y;
  const char* divisor_y;
};
// The first entry is all that Images::kOneInput reads, so it must stay in front. Standing here
// twice, "__in" gets 2 of 8 draws.
constexpr Image kInputs[] = {{"__in", "", "1", "1", "1", "1"},
                             {"__in", "", "1", "1", "1", "1"},
                             {"__bytes", ".b8", "1", "1", "1", "1"},
                             {"__signed", ".s", "1", "1", "1", "1"},
                             {"__wide", ".b32", "1", "1", "1", "1"},
                             {"__twice", "", "2", "1", "2", "1"},
                             {"__half", "", "1", "2", "1", "2"},
                             {"__fraction", "", "3072", "4096", "1", "1"}};
constexpr Image kOwnImages[] = {{"__own", "", "1", "1", "1", "1"},
                                {"__own", "", "1", "1", "1", "1"},
                                {"__own_bytes", ".b8", "1", "1", "1", "1"},
                                {"__own_wide", ".b32", "1", "1", "1", "1"}};

class ProgramWriter {
 public:
  using Images = RandomProgramOptions::Images;

  ProgramWriter(std::mt19937* random, const RandomProgramOptions& options)
      : random_(*random), options_(options) {}

  // Registers and memory cells get their values before WriteBlock() may draw them. There must be
  // at least one vector and one scalar, since Number() divides by its limit.
  std::string Write() {
    for (int i = 0; i < options_.vectors; ++i) {
      absl::StrAppend(&code_, "add t", i, " <- ", Pick({"x", "y", "3"}), ", ",
                      Number(20), ";\n");
    }
    for (int i = 0; i < options_.scalars; ++i) {
      absl::StrAppend(&code_, "mov st", i, " <- ", Number(5), ";\n");
    }
    if (options_.uses_floats) {
      for (int i = 0; i < kFloats; ++i) {
        absl::StrAppend(&code_, "set.fp.b32 t", kFirstFloat + i, " <- ",
                        Number(20), ".0f;\n");
      }
    }
    if (options_.uses_memories) {
      for (int i = 0; i < kMemorySize; ++i) {
        absl::StrAppend(&code_, "store __memory, ", i, " <- ", Vector(), ";\n");
      }
    }
    // Adds whole blocks, so a program may get longer than options_.size but not shorter. The lines
    // written above count, too.
    do {
      WriteBlock(0);
    } while (std::count(code_.begin(), code_.end(), '\n') < options_.size);
    for (int i = 0; options_.uses_floats && i < kFloats; ++i) {
      absl::StrAppend(&code_, "f2i.s t94 <- t", kFirstFloat + i,
                      ", 32;\nmad t0 <- t0, 3, t94;\n");
    }
    // The order of registers counts: from t0 = 0, t1 = 1 and t2 = 2 give 1 and then 1 * 3 + 2 = 5,
    // but exchanged they give 2 and then 7. As 3 is odd, multiplying by it loses no bits even when
    // t0 wraps around.
    for (int i = 1; i < options_.vectors; ++i) {
      absl::StrAppend(&code_, "mad t0 <- t0, 3, t", i, ";\n");
    }
    for (int i = 0; i < options_.scalars; ++i) {
      absl::StrAppend(&code_, "mad t0 <- t0, 3, st", i, ";\n");
    }
    code_ += "output __out[x][y][0] <- t0;\n";
    // With other choices of images, "__out" is the only one written, once and at the end.
    return options_.images == Images::kAll ? AddBarriers(code_) : code_;
  }

 private:
  // Gives 0 to limit - 1, so the limit must be positive. A plain remainder is the same with each
  // standard library, which std::uniform_int_distribution does not promise.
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

  // WriteLoop() and WriteBranch() call this again one level deeper. At kMaxDepth neither is drawn
  // any more, which ends the recursion. The draws follow each other, so below that depth a loop
  // has a chance of 1/4, but a branch 3/4 * 1/5 = 3/20.
  void WriteBlock(int depth) {
    for (int count = 2 + Number(4); count > 0; --count) {
      if (depth < kMaxDepth && Number(4) == 0) {
        WriteLoop(depth);
      } else if (depth < kMaxDepth && Number(5) == 0) {
        WriteBranch(depth);
      } else if (options_.images != Images::kNone && Number(3) == 0) {
        WriteImageAccess();
      } else if (options_.uses_memories && Number(4) == 0) {
        WriteMemoryAccess();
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
    // Only loops that are still open are listed, so offsets never name a counter whose loop has
    // ended.
    counters_.push_back(100 + depth);
    WriteBlock(depth + 1);
    counters_.pop_back();
    absl::StrAppend(&code_, "endloop;\n");
  }

  void WriteBranch(int depth) {
    // Scalars get their values from numbers, other scalars and __constants, never from a vector,
    // so this condition does not depend on them either.
    absl::StrAppend(&code_, "slt sp", depth, " <- ", Scalar(), ", ", Number(9),
                    ";\nif <- sp", depth, ";\n");
    WriteBlock(depth + 1);
    absl::StrAppend(&code_, "endif;\n");
  }

  // A place near the lane's own. Vectors choose among few.
  std::string Offset() {
    // The masks keep registers small whatever went in: st90 is 0 to 3, t90 is 0 or 1. If both
    // offsets of an access use st90, the second assignment counts for both. Outside of loops,
    // cases 2 and 3 fall through to a number.
    switch (Number(8)) {
      case 0:
        absl::StrAppend(&code_, "and.s st90 <- ", Scalar(), ", 3;\n");
        return "st90";
      case 1:
        absl::StrAppend(&code_, "and.s t90 <- ", Vector(), ", 1;\n");
        return "t90";
      case 2:
      case 3:
        if (!counters_.empty()) {
          return absl::StrCat(
              "st", counters_[Number(static_cast<int>(counters_.size()))]);
        }
        [[fallthrough]];
      case 4:
        return absl::StrCat(options_.reads_far ? Number(9) - 4 : Number(5));
      default:
        return "0";
    }
  }

  // Never positive: counters start at 0 or more and go up, and 2 - Number(6) runs from 2 down to
  // -3 before std::min cuts it off at 0.
  std::string OffsetBefore() {
    if (!counters_.empty() && Number(4) == 0) {
      absl::StrAppend(&code_, "sub.s st92 <- 0, st",
                      counters_[Number(static_cast<int>(counters_.size()))],
                      ";\n");
      return "st92";
    }
    return absl::StrCat(std::min(0, 2 - Number(6)));
  }

  void WriteImageAccess() {
    if (options_.images == Images::kAll && Number(12) == 0) {
      code_ += "membarall;\n";
      return;
    }
    const bool is_own = options_.images == Images::kAll && Number(2) == 0;
    const Image& image = is_own ? kOwnImages[Number(std::size(kOwnImages))]
                         : options_.images == Images::kOneInput
                             ? kInputs[0]
                             : kInputs[Number(std::size(kInputs))];
    const auto place = [&image](const std::string& x, const std::string& y) {
      return absl::StrCat(image.name, ", x, ", image.scale_x, ", ", x, ", ",
                          image.divisor_x, ", y, ", image.scale_y, ", ", y,
                          ", ", image.divisor_y, ", 0");
    };
    if (is_own && Number(2) == 0) {
      absl::StrAppend(&code_, "output", image.modifiers, " ", place("0", "0"),
                      " <- ", Vector(), ";\n");
      return;
    }
    // What comes later is not yet there in images of its own.
    const std::string x = is_own ? OffsetBefore() : Offset();
    const std::string y = x != "0" && Number(3) != 0 ? "0"
                          : is_own                   ? OffsetBefore()
                                                     : Offset();
    absl::StrAppend(&code_, "input", image.modifiers, " ", Vector(), " <- ",
                    place(x, y), ";\n");
  }

  std::string Index() {
    switch (Number(4)) {
      case 0:
        absl::StrAppend(&code_, "and.s st91 <- ", Scalar(), ", ",
                        kMemorySize - 1, ";\n");
        return "st91";
      case 1:
        absl::StrAppend(&code_, "and.s t91 <- ", Vector(), ", ",
                        kMemorySize - 1, ";\n");
        return "t91";
      default:
        return absl::StrCat(Number(kMemorySize));
    }
  }

  void WriteMemoryAccess() {
    const std::string index = Index();
    // Without tables the draw starts at 2, which skips lut and ldc and leaves loads twice as
    // likely as stores.
    switch (options_.uses_tables ? Number(5) : 2 + Number(3)) {
      case 0:
        absl::StrAppend(&code_, "lut ", Vector(), " <- __lut, ", index, ";\n");
        return;
      case 1:
        absl::StrAppend(&code_, "ldc ", Scalar(), " <- __constants, ",
                        Number(kMemorySize), ";\n");
        return;
      case 2:
      case 3:
        absl::StrAppend(&code_, "load ", Vector(), " <- __memory, ", index,
                        ";\n");
        return;
      default:
        absl::StrAppend(&code_, "store __memory, ", index, " <- ", Vector(),
                        ";\n");
    }
  }

  // Divisors and distances that nobody can object to.
  void WriteDivisionOrShift(const std::string& modifiers) {
    if (Number(2) == 0) {
      absl::StrAppend(&code_, Pick({"shl", "shr"}), modifiers, " ", Vector(),
                      " <- ", Vector(), ", ", Number(7), ";\n");
    } else if (Number(2) == 0) {
      absl::StrAppend(&code_, Pick({"div", "rem"}), modifiers, " ", Vector(),
                      " <- ", Vector(), ", ", 1 + Number(20), ";\n");
    } else {
      // The or sets at least one bit, so the divisor is never 0, and it stays below 64: 64 & 63 is
      // 0, and 0 | 5 is 5.
      absl::StrAppend(&code_, "and t93 <- ", Vector(), ", 63;\nor t93 <- t93, ",
                      1 + Number(60), ";\n", Pick({"div", "rem"}), modifiers,
                      " ", Vector(), " <- ", Vector(), ", t93;\n");
    }
  }

  std::string Float() {
    return absl::StrCat("t", kFirstFloat + Number(kFloats));
  }
  std::string FloatValue() {
    return Number(4) == 0 ? absl::StrCat(Number(100) - 50, ".0f") : Float();
  }

  // Between instructions, float registers hold whole numbers from -63 to 63. Conversions and
  // sel.fp cannot leave that range, so they return at once, while computed results pass the check
  // at the end. Before it, madfp reaches at most 63 * 63 + 63 = 4032, far below 2^24, up to which
  // such floats hold every whole number.
  void WriteFloatInstruction() {
    const std::string result = Float();
    switch (Number(6)) {
      case 0:
        absl::StrAppend(&code_, "f2i.s ", Vector(), " <- ", result, ", 32;\n");
        return;
      case 1:
        absl::StrAppend(&code_, "and.s t94 <- ", Vector(), ", 63;\ni2f.s.b32 ",
                        result, " <- t94, 16;\n");
        return;
      case 2:
        absl::StrAppend(&code_, "sltfp.b32 p0 <- ", FloatValue(), ", ", Float(),
                        ";\nsel.fp.b32 ", result, " <- p0, ", FloatValue(),
                        ", ", FloatValue(), ";\n");
        return;
      case 3:
        absl::StrAppend(&code_, "madfp.b32 ", result, " <- ", Float(), ", ",
                        FloatValue(), ", ", FloatValue(), ";\n");
        break;
      default:
        absl::StrAppend(&code_, Pick({"addfp", "subfp", "mulfp"}), ".b32 ",
                        result, " <- ", Float(), ", ", FloatValue(), ";\n");
    }
    // Large numbers would lose their last digits.
    absl::StrAppend(&code_, "absfp.b32 t95 <- ", result,
                    ";\nsltfp.b32 p0 <- t95, 64.0f;\nsel.fp.b32 ", result,
                    " <- p0, ", result, ", 7.0f;\n");
  }

  void WriteInstruction() {
    if (options_.uses_floats && Number(3) == 0) return WriteFloatInstruction();
    const std::string modifiers =
        options_.mixes_types ? Pick({"", ".s", "", ".b8", ".s.b32"}) : "";
    if (options_.divides && Number(5) == 0) {
      WriteDivisionOrShift(modifiers);
    } else if (Number(5) == 0) {
      absl::StrAppend(&code_, Pick({"add", "sub", "mul", "max", "min"}),
                      modifiers, " ", Scalar(), " <- ", Scalar(), ", ",
                      Number(9), ";\n");
    } else if (Number(6) == 0) {
      // Sets p0 right before sel reads it, so all instructions can share this one predicate.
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
  std::vector<int> counters_;  // Of the loops around.
};

// What happened to an image since the last barrier.
struct Accesses {
  bool reads = false;
  bool writes = false;
};
using AccessesByImage = std::map<std::string, Accesses>;

void Merge(const AccessesByImage& from, AccessesByImage* into) {
  for (const auto& [image, accesses] : from) {
    (*into)[image].reads |= accesses.reads;
    (*into)[image].writes |= accesses.writes;
  }
}

// Finds "__bytes" in "input.b8 t3 <- __bytes, x, 1". The line must name an image: without "__",
// substr() throws.
std::string NameOfImage(std::string_view line) {
  const size_t begin = line.find("__");
  return std::string(
      line.substr(begin, line.find_first_of(",[", begin) - begin));
}

class BarrierInsertion {
 public:
  explicit BarrierInsertion(const std::string& code)
      : lines_(absl::StrSplit(code, '\n', absl::SkipEmpty())) {}

  // Take a loop that reads __own and then writes it. The first pass puts a barrier in front of the
  // write and notes at endloop that a write is pending. The second pass enters the loop with that
  // write, so the read gets a barrier, too. Passes only add barriers.
  std::string Run() {
    // What a round leaves behind comes before the next one.
    for (int i = 0; i <= kMaxDepth + 1; ++i) LookForBarriers();
    std::string code;
    for (size_t i = 0; i < lines_.size(); ++i) {
      if (barriers_.count(i) != 0) {
        absl::StrAppend(&code, "membar <- ", NameOfImage(lines_[i]), ";\n");
      }
      absl::StrAppend(&code, lines_[i], "\n");
    }
    return code;
  }

 private:
  void LookForBarriers() {
    struct Block {
      size_t start;
      AccessesByImage before;
    };
    std::vector<Block> blocks;
    AccessesByImage accesses;
    for (size_t i = 0; i < lines_.size(); ++i) {
      const std::string& line = lines_[i];
      if (absl::StartsWith(line, "loop") || absl::StartsWith(line, "if")) {
        // Keeps the state without what earlier rounds leave, for the path that skips the block.
        // Because of that path, a barrier inside the block does not settle what came before it.
        blocks.push_back({i, accesses});
        Merge(at_loop_ends_[i], &accesses);
      } else if (absl::StartsWith(line, "end")) {
        const Block& block = blocks.back();
        // Must come before the merge, since the next round follows the end of this one and not the
        // path around the loop.
        if (line == "endloop;") at_loop_ends_[block.start] = accesses;
        Merge(block.before, &accesses);
        blocks.pop_back();
      } else if (line == "membarall;") {
        accesses.clear();
      } else if (absl::StartsWith(line, "input") ||
                 absl::StartsWith(line, "output")) {
        const bool writes = line[0] == 'o';
        Accesses& image = accesses[NameOfImage(line)];
        // Two reads may change places, but not a read and a write, or two writes.
        if (image.writes || (writes && image.reads)) barriers_.insert(i);
        // A barrier from an earlier pass counts again. It settles this image only, while membarall
        // settles all.
        if (barriers_.count(i) != 0) image = {};
        (writes ? image.writes : image.reads) = true;
      }
    }
  }

  const std::vector<std::string> lines_;
  std::set<size_t> barriers_;                       // In front of these lines.
  std::map<size_t, AccessesByImage> at_loop_ends_;  // By the loop's line.
};

}  // namespace

// "__in" and "__own" come twice, as in the tables above. "__memory" is not among them, since
// programs fill it themselves.
std::vector<std::string> GetRandomProgramInputs() {
  std::vector<std::string> names = {"__lut", "__constants"};
  for (const Image& image : kInputs) names.emplace_back(image.name);
  for (const Image& image : kOwnImages) names.emplace_back(image.name);
  return names;
}

std::string AddBarriers(const std::string& code) {
  return BarrierInsertion(code).Run();
}

std::string MakeRandomProgram(std::mt19937* random,
                              const RandomProgramOptions& options) {
  return ProgramWriter(random, options).Write();
}

}  // namespace korvane
