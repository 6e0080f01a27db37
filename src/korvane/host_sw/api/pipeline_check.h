#ifndef KORVANE_HOST_SW_API_PIPELINE_CHECK_H_
#define KORVANE_HOST_SW_API_PIPELINE_CHECK_H_

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "korvane/compiler/testing/interpreted_pipeline.h"
#include "korvane/host_sw/api/summing_graph.h"

namespace imx_internal {

// Whose compiled pipelines are compared with their programs.
inline constexpr korvane::Chip kCheckedChips[] = {
    korvane::kTavik,    korvane::kPelmar,  korvane::kLargePelmar,
    korvane::kMirlox,   korvane::kBorvell, korvane::kTravine,
    korvane::kFendrake, korvane::kOstrel};

struct PipelineOptions {
  int32_t stripe_width = 0;   // In positions, if images are cut into stripes.
  bool repeats_edge = false;  // Else, programs find a constant around inputs.
  // Around images between them, too. Else, programs go on writing there.
  bool has_inner_borders = false;
  // Of the host's images, in positions: no multiples of a sheet.
  int32_t width = 72;
  int32_t height = 40;
  bool mixes_sizes = false;  // Some images are larger or smaller than that.
  int32_t first = 0;         // The column and row where outputs begin.
};

struct PipelineResult {
  enum Kind {
    kRight,
    kWrongPixel,
    kRefused,  // By the compiler.
    kFailed,   // It was compiled, but the job did not run.
    kInvalid,  // The programs mean nothing.
  };
  Kind kind = kRight;
  std::string text;  // What happened, for all but the first.
};

// A pixel of an output. The pipeline knows the images that it reads.
using ExpectedPixel = std::function<int64_t(
    korvane::InterpretedPipeline* pipeline, int64_t x, int64_t y, int64_t z)>;

// Compiles programs, runs them on a simulated image processor, and compares the
// host's images with what the programs say. The host wants all images that no
// program reads, unless their names begin with "__unread", and those whose
// names begin with "__out".
//
// Everything else follows from the programs: what nobody writes comes from the
// host, with pixels of the size and sign that their readers ask for. So do
// tables and parameters. Where lanes look at each other, only the caller knows
// what to expect.
PipelineResult CheckPipeline(const std::vector<std::string>& programs,
                             const PipelineOptions& options,
                             const SummingGraph& summing,
                             const ExpectedPixel& expected = nullptr);

}  // namespace imx_internal

#endif  // KORVANE_HOST_SW_API_PIPELINE_CHECK_H_
