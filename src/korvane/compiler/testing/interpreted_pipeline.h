#ifndef KORVANE_COMPILER_TESTING_INTERPRETED_PIPELINE_H_
#define KORVANE_COMPILER_TESTING_INTERPRETED_PIPELINE_H_

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "korvane/compiler/representation/program.h"
#include "korvane/compiler/testing/program_pictures.h"

namespace korvane {

// What a pipeline's programs make of its images, taken at their word: position
// by position, one instruction after the other. Of the compiler, it only has
// the parser.
//
//   InterpretedPipeline pipeline(programs);
//   pipeline.Show("__in", [](int64_t x, int64_t y, int64_t z) { ... });
//   pipeline.At("__out", 3, -1, 0);
//
// It does not know the instructions by which lanes see each other.
class InterpretedPipeline {
 public:
  // What programs name.
  struct Data {
    enum Kind {
      kImage,
      kTable,      // z counts its entries.
      kParameter,  // Has one value.
    };
    // For each position along an axis, scale / divisor elements are written.
    struct Axis {
      int64_t scale = 1;
      int64_t divisor = 1;
    };

    Kind kind = kImage;
    bool is_written = false;
    bool is_read = false;
    bool is_sum = false;    // Of cells.
    bool is_early = false;  // A parameter that the compiler must know.
    int32_t width = 16;     // Of its elements, in bits.
    int32_t most_bits = 0;  // That a program asks for. Sums have them.
    bool is_signed = false;
    bool is_float = false;
    Axis x, y;
    std::string border;  // A reader's enforce_padding_method, such as "zero".
  };

  // The host knows the values of parameters. Early ones are those that programs
  // use without declaring them.
  explicit InterpretedPipeline(
      const std::vector<std::string>& programs,
      std::function<int64_t(const std::string& name)> parameters = nullptr);
  ~InterpretedPipeline();
  InterpretedPipeline(const InterpretedPipeline&) = delete;
  InterpretedPipeline& operator=(const InterpretedPipeline&) = delete;

  const std::map<std::string, Data>& data() const { return data_; }

  // Comes from outside, or stands for what a program writes.
  void Show(const std::string& name, Picture picture);
  // 0 after a fault.
  int64_t At(const std::string& name, int64_t x, int64_t y, int64_t z);
  // What a program writes, even if something else stands for it.
  int64_t WrittenAt(const std::string& name, int64_t x, int64_t y, int64_t z);

  // What is wrong with the programs, such as registers that nobody has written.
  const std::string& fault() const { return fault_; }

 private:
  class Stage;

  void DefineEarlyParameters(
      const std::vector<std::unique_ptr<Program>>& programs);
  void AddFault(const std::string& fault);

  const std::function<int64_t(const std::string&)> parameters_of_host_;
  std::vector<std::unique_ptr<Stage>> stages_;
  std::map<std::string, Stage*> writers_;  // By image.
  std::map<std::string, Data> data_;
  std::map<std::string, Picture> pictures_;
  std::string fault_;  // The first one.
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_TESTING_INTERPRETED_PIPELINE_H_
