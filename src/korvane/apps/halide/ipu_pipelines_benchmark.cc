
/*
 * Times calls of the Laplace layer pipeline for a fine image of 1920 x 1080 on a fake of the image
 * processor's runtime. Memory is allocated once before the loop and freed after it, so neither is
 * measured.
 */
#include "benchmark/benchmark.h"
#include "ipu_runtime/device_interface.h"
#include "ipu_runtime/fake_imx.h"
#include "korvane/apps/halide/ipu_pipelines.h"

namespace {

// What the host does for each call, without the image processor's work.
void BM_LaplaceLayer(benchmark::State& state) {
  ipu_runtime::FakeImx fake;
  halide_dimension_t fine[] = {{0, 1920, 1}, {0, 1080, 1920}};
  halide_dimension_t coarse[] = {{0, 960, 1}, {0, 540, 960}};
  halide_buffer_t images[3] = {};
  for (halide_buffer_t& image : images) {
    image.type = halide_type_t(halide_type_uint, 8);
    image.dimensions = 2;
    image.dim = fine;
  }
  // The other two images share one array of dimensions; this one has half the width and height.
  images[1].dim = coarse;
  images[2].type = halide_type_t(halide_type_int, 16);
  for (halide_buffer_t& image : images) {
    halide_device_and_host_malloc(nullptr, &image,
                                  halide_ipu_device_interface());
  }
  for (auto _ : state) {
    if (ipu_PyramidLaplaceLayer(nullptr, &images[0], &images[1], &images[2]) !=
        0) {
      state.SkipWithError("The call failed");
      break;
    }
    // The fake notes calls as they come, and the list would otherwise grow with each iteration.
    fake.calls.clear();
  }
  for (halide_buffer_t& image : images) {
    halide_device_and_host_free(nullptr, &image);
  }
}
BENCHMARK(BM_LaplaceLayer);

}  // namespace
