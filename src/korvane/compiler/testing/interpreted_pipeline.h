#ifndef KORVANE_COMPILER_TESTING_INTERPRETED_PIPELINE_H_
#define KORVANE_COMPILER_TESTING_INTERPRETED_PIPELINE_H_

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/testing/program_pictures.h"

namespace korvane {

// What a pipeline's programs make of its images if nobody compiles them. Each
// runs for itself, wherever somebody looks at what it writes:
//
//   InterpretedPipeline pipeline(programs, {{"__in", [](x, y, z) { ... }}});
//   pipeline.At("__out", 3, -1, 0);
class InterpretedPipeline {
 public:
  // The programs need not declare their buffers. The pictures are images that
  // come from outside, or show others as their readers see them.
  InterpretedPipeline(const std::vector<std::string>& programs,
                      std::map<std::string, Picture> pictures);
  InterpretedPipeline(const InterpretedPipeline&) = delete;
  InterpretedPipeline& operator=(const InterpretedPipeline&) = delete;

  int64_t At(const std::string& image, int64_t x, int64_t y, int64_t z) const {
    return pictures_.at(image)(x, y, z);
  }
  // The same without a picture in its place.
  int64_t Compute(const std::string& image, int64_t x, int64_t y, int64_t z);

  // The names of those that some program reads, or writes.
  std::set<std::string> FindImages(ProgramBufferType type) const;

  // The programs with the declarations of their buffers.
  const std::vector<std::string>& texts() const { return texts_; }

  // What went wrong first, such as registers that nobody had written.
  const std::string& fault() const { return fault_; }

 private:
  struct Stage {
    std::unique_ptr<Program> program;
    std::set<std::pair<int32_t, int32_t>> sheets;  // Where it has run.
  };

  void Run(int32_t x, int32_t y, Stage* stage);

  std::vector<std::string> texts_;
  std::vector<std::unique_ptr<Stage>> stages_;
  std::map<std::string, Stage*> writers_;  // By image.
  std::map<std::string, Picture> pictures_;
  std::map<std::string, Elements> results_;
  std::string fault_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_INTERPRETED_PIPELINE_H_
