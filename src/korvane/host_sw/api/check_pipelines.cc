// Writes random pipelines of stage programs, compiles and runs each of them on
// a simulated image processor, and looks for pixels that are not what the
// programs say:
//
//   korvane_check_pipelines --pipelines=10000 --jobs=2
//
// For each failure it prints the seed, the processor, what happened, and the
// smallest pipeline that it finds with the same failure; at the end, how often
// each thing happened. The same seed gives the same pipeline:
//
//   korvane_check_pipelines --first=1234 --pipelines=1
//
// Or every pair of an instruction and one that reads what it computes:
//
//   korvane_check_pipelines --pairs --pipelines=4000 --jobs=2
//
// It also checks programs from files, or from all that a folder has:
//
//   korvane_check_pipelines --processor=Pelmar pipeline.visa
//   korvane_check_pipelines --jobs=8 src/korvane/host_sw/api/programs
//
// Images that no program reads are the host's. Parameters whose names end with
// a number, such as __late_3 and __early_n3, have the value 3 or -3.
//
// Each pipeline has a process of its own, which may crash or hang. The exit
// status is 1 if something failed. Refused pipelines alone are no failure.

#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iostream>
#include <iterator>
#include <map>
#include <memory>
#include <mutex>
#include <random>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "absl/algorithm/container.h"
#include "absl/strings/ascii.h"
#include "absl/strings/match.h"
#include "absl/strings/str_cat.h"
#include "absl/strings/str_join.h"
#include "absl/strings/str_replace.h"
#include "absl/strings/str_split.h"
#include "absl/strings/strip.h"
#include "base/flags.h"
#include "korvane/compiler/testing/instruction_pairs.h"
#include "korvane/compiler/testing/random_pipelines.h"
#include "korvane/host_sw/api/pipeline_check.h"

DEFINE_FLAG(int32_t, pipelines, 1000, "How many random pipelines to check.");
DEFINE_FLAG(int32_t, first, 1, "The seed of the first one.");
DEFINE_FLAG(int32_t, jobs, 1, "How many to check side by side.");
DEFINE_FLAG(std::string, processor, "",
            "Such as Tavik. Without it, all in turn.");
// For random pipelines, -1 keeps what ChooseHost draws; for a file it counts as 0.
DEFINE_FLAG(int32_t, stripe_width, -1,
            "Of the images; 0 for whole ones, -1 for some of each.");
DEFINE_FLAG(bool, repeats_edge, false, "For a file: of inputs.");
DEFINE_FLAG(int32_t, width, 72, "For a file: of the host's images.");
DEFINE_FLAG(int32_t, height, 40, "For a file, too.");
DEFINE_FLAG(bool, mixes_sizes, false, "For a file: some are larger.");
DEFINE_FLAG(int32_t, first_pixel, 0, "For a file: where outputs begin.");
DEFINE_FLAG(std::string, without, "",
            "Features that they do not have: \"windows,floats\" and so on; see "
            "random_pipelines.h.");
DEFINE_FLAG(int32_t, options_percent, 0,
            "The chance of each further option of the compiler.");
DEFINE_FLAG(bool, pairs, false, "Check pairs of instructions instead.");
DEFINE_FLAG(int32_t, max_seconds, 60,
            "Of processor time; then a pipeline counts as hanging.");
DEFINE_FLAG(bool, shrink, true, "Look for smaller pipelines that fail, too.");

namespace {

using imx_internal::PipelineOptions;
using imx_internal::PipelineResult;

constexpr int kMaxSeconds = 600;   // The machine may be busy.
constexpr int kMaxAttempts = 300;  // To make a pipeline smaller.

// Dereferences what FindChip returns, so it relies on main having called CheckFlags, which refuses
// unknown names.
std::vector<korvane::Chip> ChooseProcessors() {
  if (!FLAGS_processor.empty()) return {*korvane::FindChip(FLAGS_processor)};
  return {std::begin(imx_internal::kCheckedChips),
          std::end(imx_internal::kCheckedChips)};
}

struct Pipeline {
  korvane::Chip processor = korvane::kTavik;
  PipelineOptions options;
  std::vector<std::string> lines;

  // Cuts the list at lines that begin with [ and drops what comes before the first of them. If
  // Shrinking removes such a line, what followed it joins the program above.
  std::vector<std::string> Programs() const {
    std::vector<std::string> programs;
    for (const std::string& line : lines) {
      if (absl::StartsWith(line, "[")) programs.emplace_back();
      if (!programs.empty()) absl::StrAppend(&programs.back(), line, "\n");
    }
    return programs;
  }
};

// With the flags that show the same from a file.
std::string Describe(const Pipeline& pipeline) {
  // Names the fields in the order of their declaration. One field more or less stops this from
  // compiling until it is dealt with here.
  const auto [stripe_width, repeats_edge, has_inner_borders, width, height,
              mixes_sizes, first] = pipeline.options;
  std::string text =
      absl::StrCat("--processor=", korvane::NameOfChip(pipeline.processor));
  const PipelineOptions usual;
  if (stripe_width > 0)
    absl::StrAppend(&text, " --stripe_width=", stripe_width);
  if (repeats_edge) text += " --repeats_edge";
  if (width != usual.width) absl::StrAppend(&text, " --width=", width);
  if (height != usual.height) absl::StrAppend(&text, " --height=", height);
  if (mixes_sizes) text += " --mixes_sizes";
  if (first != 0) absl::StrAppend(&text, " --first_pixel=", first);
  return text;
}

struct Outcome {
  std::string kind;
  std::string text;
};
constexpr char kRight[] = "right";
constexpr char kWrongPixel[] = "wrong pixel";
constexpr char kInvalid[] = "no valid pipeline";

const char* NameOf(PipelineResult::Kind kind) {
  switch (kind) {
    case PipelineResult::kRight:
      return kRight;
    case PipelineResult::kWrongPixel:
      return kWrongPixel;
    case PipelineResult::kRefused:
      return "refused";
    case PipelineResult::kFailed:
      return "did not run";
    case PipelineResult::kInvalid:
      return kInvalid;
  }
  return "";
}

// --- One pipeline in a process of its own

constexpr char kMark[] = "\nRESULT ";

// Runs in the child and ends it. It sets limits, sends all output to the report, where FindCause
// can look for messages, checks the pipeline, and writes the mark and the result last.
[[noreturn]] void RunAndExit(const Pipeline& pipeline, std::FILE* report) {
  const auto seconds = static_cast<rlim_t>(FLAGS_max_seconds);
  // At the soft limit the kernel sends SIGXCPU; a child that survives it gets SIGKILL a second of
  // processor time later. Run takes both for a hang.
  const rlimit limit = {seconds, seconds + 1};
  const rlimit no_core = {0, 0};
  setrlimit(RLIMIT_CPU, &limit);
  setrlimit(RLIMIT_CORE, &no_core);
  // Counts elapsed time, so that a child that waits without using the processor, as in a deadlock,
  // ends too.
  alarm(kMaxSeconds);
  dup2(fileno(report), STDOUT_FILENO);
  dup2(fileno(report), STDERR_FILENO);
  const imx_internal::SummingGraph summing(pipeline.processor);
  const PipelineResult result = imx_internal::CheckPipeline(
      pipeline.Programs(), pipeline.options, summing);
  const std::string text =
      absl::StrCat(kMark, NameOf(result.kind), "\n", result.text);
  // The result goes straight to the descriptor, so buffered output has to be written before it:
  // _exit would drop it. Unlike exit, _exit runs no handlers inherited from the parent.
  std::fflush(nullptr);
  _exit(write(fileno(report), text.data(), text.size()) < 0);
}

std::string ReadAll(std::FILE* file) {
  std::string text;
  // Parent and child share one file position, which the child's writing has moved.
  std::rewind(file);
  char buffer[4096];
  for (size_t size; (size = std::fread(buffer, 1, sizeof(buffer), file)) > 0;) {
    text.append(buffer, size);
  }
  return text;
}

// Why it died: what it has said about that, or else its signal.
std::string FindCause(const std::string& report, int status) {
  for (const absl::string_view line : absl::StrSplit(report, '\n')) {
    if (absl::StrContains(line, "Check failed")) return std::string(line);
  }
  return WIFSIGNALED(status) ? strsignal(WTERMSIG(status)) : "It has left";
}

// Forks a child, waits for it and turns its report into an outcome. A crash thus becomes a result
// to count and does not end the other checks.
Outcome Run(const Pipeline& pipeline) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> report(std::tmpfile(),
                                                               &std::fclose);
  if (report == nullptr) return {"no file for a report", ""};
  const pid_t child = fork();
  if (child == 0) RunAndExit(pipeline, report.get());
  int status = 0;
  // The test for a failed fork must come first: waitpid with -1 would wait for any child and could
  // take one that belongs to another worker.
  if (child < 0 || waitpid(child, &status, 0) != child) {
    return {"no process", ""};
  }
  const std::string text = ReadAll(report.get());
  if (WIFSIGNALED(status)) {
    const bool hangs = WTERMSIG(status) == SIGXCPU ||
                       WTERMSIG(status) == SIGALRM ||
                       WTERMSIG(status) == SIGKILL;
    if (hangs) return {"hang", ""};
  }
  const size_t mark = text.rfind(kMark);
  if (mark == std::string::npos) {
    return {"dead process", FindCause(text, status)};
  }
  // Skips the mark without its terminating zero and splits at the first newline only: "wrong
  // pixel", a newline and two more lines give the kind "wrong pixel" and a text of two lines.
  const std::pair<std::string, std::string> result = absl::StrSplit(
      text.substr(mark + sizeof(kMark) - 1), absl::MaxSplits('\n', 1));
  return {result.first, result.second};
}

// --- Smaller pipelines

// In one line, without the numbers and instructions by which texts for one
// cause differ.
std::string Generalize(std::string text) {
  text.resize(std::min(text.size(), text.find(" in ")));
  std::string general;
  for (const char c : absl::StrReplaceAll(text.substr(0, 120), {{"\n", " "}})) {
    const bool is_digit = c >= '0' && c <= '9';
    if (!is_digit) general += c;
    if (is_digit && !absl::EndsWith(general, "#")) general += '#';
  }
  return general;
}

// Greedy: pipeline_ is the smallest one yet that was seen to fail like the first, and a candidate
// replaces it only after Try has run it. So the search can stop at any point and still have an
// answer.
class Shrinking {
 public:
  Shrinking(Pipeline pipeline, const Outcome& outcome)
      : pipeline_(std::move(pipeline)),
        kind_(outcome.kind),
        text_(Generalize(outcome.text)) {}

  Pipeline Run() {
    TryOptions();
    // Goes on while a round gains something. With 10 lines it tries to remove 5 at a time, then 2,
    // then 1. An instruction replaced by a number needs no operands, so the next round may remove
    // the lines that computed them.
    for (bool goes_on = true; goes_on && attempts_ < kMaxAttempts;) {
      const size_t size = pipeline_.lines.size();
      for (size_t count = size / 2; count > 0; count /= 2) RemoveLines(count);
      RemoveBlocks();
      const bool is_simpler = ReplaceInstructions();
      goes_on = is_simpler || pipeline_.lines.size() < size;
    }
    return pipeline_;
  }

 private:
  bool Try(const Pipeline& smaller) {
    if (++attempts_ > kMaxAttempts) return false;
    const Outcome outcome = ::Run(smaller);
    // For wrong pixels the kind is enough, since place and values may change with the pipeline.
    // Other failures need the same general text, or the search could slide from one error to
    // another.
    if (outcome.kind != kind_ ||
        (kind_ != kWrongPixel && Generalize(outcome.text) != text_)) {
      return false;
    }
    pipeline_ = smaller;
    return true;
  }

  void TryOptions() {
    // Takes a pointer to a member, so it serves numbers and flags alike. An option that already
    // has its usual value costs no attempt.
    const auto try_usual = [this](auto option) {
      Pipeline plain = pipeline_;
      plain.options.*option = PipelineOptions().*option;
      if (plain.options.*option != pipeline_.options.*option) Try(plain);
    };
    try_usual(&PipelineOptions::stripe_width);
    try_usual(&PipelineOptions::repeats_edge);
    try_usual(&PipelineOptions::width);
    try_usual(&PipelineOptions::height);
    try_usual(&PipelineOptions::mixes_sizes);
    try_usual(&PipelineOptions::first);
  }

  void RemoveLines(size_t count) {
    for (size_t i = 0; i + count <= pipeline_.lines.size();) {
      Pipeline smaller = pipeline_;
      const auto first = smaller.lines.begin() + static_cast<ptrdiff_t>(i);
      smaller.lines.erase(first, first + static_cast<ptrdiff_t>(count));
      if (!Try(smaller)) i += count;
    }
  }

  // Keeps what was inside.
  void RemoveBlocks() {
    // Places of blocks still open, innermost last, so that an end meets its own start.
    std::vector<size_t> starts;
    for (size_t i = 0; i < pipeline_.lines.size(); ++i) {
      const std::string& line = pipeline_.lines[i];
      if (absl::StartsWith(line, "loop") || absl::StartsWith(line, "if")) {
        starts.push_back(i);
      } else if (absl::StartsWith(line, "end") && !starts.empty()) {
        Pipeline smaller = pipeline_;
        const auto at = [&smaller](size_t place) {
          return smaller.lines.begin() + static_cast<ptrdiff_t>(place);
        };
        // The end goes first: erasing the start would shift the end by one place.
        smaller.lines.erase(at(i));
        smaller.lines.erase(at(starts.back()));
        starts.pop_back();
        // The places in starts no longer fit the shorter pipeline. The next round of Run looks for
        // further blocks.
        if (Try(smaller)) return;
      }
    }
  }

  // By a number, so that what they needed can go.
  bool ReplaceInstructions() {
    bool has_replaced = false;
    for (size_t i = 0; i < pipeline_.lines.size(); ++i) {
      const std::string& line = pipeline_.lines[i];
      const std::vector<std::string> words = absl::StrSplit(line, ' ');
      // Takes lines such as "add st2 <- st1, 4;", which becomes "mov st2 <- 1;". Lines that begin
      // with mov are left alone, or each round could replace them again and Run would go on until
      // its attempts are spent.
      if (words.size() < 4 || words[2] != "<-" ||
          absl::StartsWith(line, "mov") || absl::StartsWith(line, "loop")) {
        continue;
      }
      const bool is_scalar = absl::StartsWith(words[1], "st");
      if (!is_scalar && words[1][0] != 't') continue;
      Pipeline smaller = pipeline_;
      // Wrong pixels show where they differ. Other errors may come from numbers
      // that can be anything.
      const bool can_be_x = !is_scalar && kind_ == kWrongPixel;
      smaller.lines[i] =
          absl::StrCat("mov ", words[1], " <- ", can_be_x ? "x" : "1", ";");
      has_replaced |= Try(smaller);
    }
    return has_replaced;
  }

  Pipeline pipeline_;
  // Of the failure that started the search. Comparing with it, not with the last candidate, keeps
  // small differences from adding up.
  const std::string kind_;
  const std::string text_;
  int attempts_ = 0;
};

// What a report says of it. With fewer lines, a pipeline that means nothing
// would do so for other reasons.
std::string FindSmaller(const Pipeline& pipeline, const Outcome& outcome) {
  const Pipeline small = FLAGS_shrink && outcome.kind != kInvalid
                             ? Shrinking(pipeline, outcome).Run()
                             : pipeline;
  return absl::StrCat("On ", Describe(small), ":\n\n",
                      absl::StrJoin(small.lines, "\n"), "\n");
}

// --- Many

// Of the numbers from 0 to below the count, several side by side.
void ForEach(int32_t count, const std::function<void(int32_t)>& check) {
  // Workers draw a new number when they are done with one, so a slow pipeline does not hold up the
  // rest. With 5 numbers and 2 jobs the counter ends at 7. As check runs on several threads at
  // once, it must guard what it shares.
  std::atomic<int32_t> next{0};
  std::vector<std::thread> workers;
  for (int32_t job = 0; job < FLAGS_jobs; ++job) {
    workers.emplace_back([&] {
      for (int32_t i; (i = next++) < count;) check(i);
    });
  }
  for (std::thread& worker : workers) worker.join();
}

// The order of the draws is part of what a seed means: MakePipeline hands the same generator on to
// MakeRandomPipeline, so a draw more or less here changes the programs that a seed gives.
PipelineOptions ChooseHost(std::mt19937* random) {
  const auto chance = [random](uint32_t one_in) {
    return (*random)() % one_in == 0;
  };
  PipelineOptions options;
  options.stripe_width = chance(3) ? 32 : 0;
  options.repeats_edge = chance(2);
  // Most faults show in few sheets, which take less time.
  if (!chance(3)) options.width = 40, options.height = 22;
  if (chance(12)) options.width = chance(2) ? 1 : 19;
  if (chance(12)) options.height = chance(2) ? 1 : 7;
  // All are cut into as many stripes.
  options.mixes_sizes = options.stripe_width == 0 && chance(3);
  options.first = chance(8) ? 8 : 0;
  return options;
}

std::string MakePairs(int32_t number) {
  // Made once, by whichever worker comes first, while others wait. The fixed seed lets a number
  // stand for the same pair in each run; numbers past the end start over.
  static const std::vector<std::string> programs = [] {
    std::mt19937 random(1);
    return korvane::MakeInstructionPairs(&random);
  }();
  return programs[number % programs.size()];
}

Pipeline MakePipeline(int32_t seed) {
  std::mt19937 random(static_cast<uint32_t>(seed));
  Pipeline pipeline;
  const std::vector<korvane::Chip> processors = ChooseProcessors();
  // From the seed and not from the generator: naming one with --processor leaves the options and
  // programs of a seed as they were.
  pipeline.processor = processors[seed % processors.size()];
  pipeline.options = ChooseHost(&random);
  korvane::RandomPipelineOptions options;
  options.without = absl::StrSplit(FLAGS_without, ',');
  options.options_percent = FLAGS_options_percent;
  const std::string text =
      FLAGS_pairs
          ? MakePairs(seed)
          : absl::StrJoin(korvane::MakeRandomPipeline(&random, options), "");
  pipeline.lines = absl::StrSplit(absl::StripSuffix(text, "\n"), '\n');
  if (FLAGS_stripe_width >= 0) {
    pipeline.options.stripe_width = FLAGS_stripe_width;
  }
  return pipeline;
}

// Workers share counts_, has_failed_ and std::cout under mutex_. Check holds it only to count and
// to print, as shrinking in between can take hundreds of runs.
class Campaign {
 public:
  // Whether nothing failed.
  bool Run() {
    // ForEach has joined its workers when it returns, so the counts are read without the lock.
    ForEach(FLAGS_pipelines, [this](int32_t i) { Check(FLAGS_first + i); });
    for (const auto& [what, count] : counts_) {
      std::printf("%6d %5.2f %%  %s\n", count, 100.0 * count / FLAGS_pipelines,
                  what.c_str());
    }
    return !has_failed_;
  }

 private:
  void Check(int32_t seed) {
    const Pipeline pipeline = MakePipeline(seed);
    const Outcome outcome = ::Run(pipeline);
    const bool is_right = outcome.kind == kRight;
    const std::string general =
        outcome.kind == kWrongPixel
            ? outcome.kind
            : absl::StrCat(outcome.kind, is_right ? "" : ": ",
                           Generalize(outcome.text));
    int count;
    {
      const std::lock_guard<std::mutex> lock(mutex_);
      count = ++counts_[general];
      has_failed_ |= !is_right && outcome.kind != "refused";
    }
    if (is_right) return;
    std::string report =
        absl::StrCat("\nSeed ", seed, ", ", Describe(pipeline), ": ",
                     outcome.kind, ". ", outcome.text, "\n");
    constexpr int kMaxExamples = 3;  // Of one text.
    // Wrong pixels have one count together, which says nothing about their causes, so each is made
    // smaller. Of other general texts, only the first three are.
    if (outcome.kind == kWrongPixel || count <= kMaxExamples) {
      report += FindSmaller(pipeline, outcome);
    }
    const std::lock_guard<std::mutex> lock(mutex_);
    std::cout << report << std::flush;
  }

  std::mutex mutex_;
  std::map<std::string, int> counts_;
  bool has_failed_ = false;
};

// --- Files

bool CheckFile(const std::string& path) {
  std::ifstream file(path);
  if (!file) {
    std::cout << path + " cannot be read\n";
    return false;
  }
  Pipeline pipeline;
  for (std::string line; std::getline(file, line);) {
    // Indented lines would otherwise escape the tests for [, loop, if and end, which look at how a
    // line begins.
    pipeline.lines.emplace_back(absl::StripLeadingAsciiWhitespace(line));
  }
  if (pipeline.Programs().empty()) {
    std::cout << path + " has no program that begins with its [name]\n";
    return false;
  }
  pipeline.options = {std::max(FLAGS_stripe_width, 0),
                      FLAGS_repeats_edge,
                      /*has_inner_borders=*/false,
                      FLAGS_width,
                      FLAGS_height,
                      FLAGS_mixes_sizes,
                      FLAGS_first_pixel};
  bool is_right = true;
  for (const korvane::Chip processor : ChooseProcessors()) {
    pipeline.processor = processor;
    const Outcome outcome = Run(pipeline);
    std::string report = absl::StrCat(Describe(pipeline), " ", path, ": ",
                                      outcome.kind, ". ", outcome.text, "\n");
    const bool fails = outcome.kind != kRight;
    if (fails && FLAGS_shrink) report += FindSmaller(pipeline, outcome);
    std::cout << report << std::flush;
    is_right &= !fails;
    if (outcome.kind == kInvalid) break;  // On no processor.
  }
  return is_right;
}

// Instead of a folder, its programs.
std::vector<std::string> FindFiles(int argc, char** argv) {
  std::vector<std::string> files;
  for (int i = 1; i < argc; ++i) {
    if (!std::filesystem::is_directory(argv[i])) {
      files.emplace_back(argv[i]);
      continue;
    }
    // Looks at direct entries only, not into folders below. A file named by itself is taken
    // whatever its extension.
    for (const auto& entry : std::filesystem::directory_iterator(argv[i])) {
      if (entry.path().extension() == ".visa") files.push_back(entry.path());
    }
  }
  // The order of a directory_iterator is unspecified.
  absl::c_sort(files);
  return files;
}

bool CheckFiles(const std::vector<std::string>& files) {
  if (files.empty()) std::cout << "No .visa file there\n";
  // Begins as false without files, so that a folder without programs does not pass. Workers only
  // change it to false, so their order does not matter.
  std::atomic<bool> are_right{!files.empty()};
  ForEach(static_cast<int32_t>(files.size()), [&](int32_t i) {
    if (!CheckFile(files[i])) are_right = false;
  });
  return are_right;
}

// Says what is unknown or out of range.
bool CheckFlags() {
  bool are_good =
      FLAGS_processor.empty() || korvane::FindChip(FLAGS_processor).has_value();
  if (!are_good) {
    std::cerr << "No processor: " << FLAGS_processor << ". There are";
    for (const korvane::Chip chip : imx_internal::kCheckedChips) {
      std::cerr << " " << korvane::NameOfChip(chip);
    }
    std::cerr << "\n";
  }
  for (const absl::string_view name :
       absl::StrSplit(FLAGS_without, ',', absl::SkipEmpty())) {
    const bool is_known =
        absl::c_linear_search(korvane::kPipelineFeatures, name);
    if (!is_known) std::cerr << "No feature: " << name << "\n";
    are_good &= is_known;
  }
  // With 0 jobs, for example, ForEach would start no worker, and a campaign that checked nothing
  // would count as success.
  const std::pair<const char*, int32_t> counts[] = {
      {"pipelines", FLAGS_pipelines},
      {"jobs", FLAGS_jobs},
      {"width", FLAGS_width},
      {"height", FLAGS_height},
      {"max_seconds", FLAGS_max_seconds}};
  for (const auto& [name, count] : counts) {
    if (count > 0) continue;
    std::cerr << "--" << name << "=" << count << ", and not above 0\n";
    are_good = false;
  }
  return are_good;
}

}  // namespace

int main(int argc, char** argv) {
  ParseFlagArguments(&argc, &argv, /*remove_flags=*/true);
  // Has to come before ChooseProcessors runs. The status 2 tells a wrong flag from a failed
  // pipeline, which gives 1.
  if (!CheckFlags()) return 2;
  const bool is_right =
      argc > 1 ? CheckFiles(FindFiles(argc, argv)) : Campaign().Run();
  return is_right ? 0 : 1;
}
