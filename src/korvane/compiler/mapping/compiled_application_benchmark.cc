/*
 * Times the search for a blob by processor and parameter name plus the write of one 16-bit value
 * into its host copy. The twelve blobs are made before the timed loop, so only FindDataBlob and
 * UpdateParameter count.
 */
#include <cstdint>
#include <vector>

#include "benchmark/benchmark.h"
#include "korvane/compiler/mapping/compiled_application.h"

namespace korvane::mapping {
namespace {

// What a job does for each parameter that changes from stripe to stripe: ten on
// each of twelve processors.
void BM_PatchParameters(benchmark::State& state) {
  constexpr int kProcessors = 12, kParameters = 10;
  CompiledApplication application(PROGRAM_PISA);
  std::vector<std::string> names;
  for (int i = 0; i < kParameters; ++i) {
    // The names differ only at their ends, so comparisons in the parameter map have to read
    // through the long common start.
    names.push_back("__halve.in.input.left." + std::to_string(i));
  }
  for (int stp_id = 1; stp_id <= kProcessors; ++stp_id) {
    auto blob = std::make_unique<DataBlob>("halve.data", "halve.ipu_params");
    blob->set_data_type(common::software::DATA_TYPE_INT16);
    // Must come before the parameters, whose entries are checked against the extents.
    bool ok = blob->SetExtents({kParameters}).ok();
    ok &= blob->AddIpuLocation({{{common::hardware::STP_NODE, stp_id},
                                 common::hardware::STP_SCALAR_DATA_MEMORY},
                                0})
              .ok();
    for (int i = 0; i < kParameters; ++i) {
      ok &= blob->AddParameter(names[i], i).ok();
    }
    if (!ok) state.SkipWithError("Refused");
    // Two bytes for each 16-bit entry; a shorter buffer would make updates of the last entries
    // fail.
    blob->SetHostBuffer(std::vector<uint8_t>(2 * kParameters));
    application.AddDataBlob(std::move(blob));
  }
  for (auto _ : state) {
    for (int stp_id = 1; stp_id <= kProcessors; ++stp_id) {
      for (const std::string& name : names) {
        const util::Status status =
            application
                .FindDataBlob({common::hardware::STP_NODE, stp_id}, name)
                ->UpdateParameter(name, 7);
        if (!status.ok()) state.SkipWithError("Refused");
      }
    }
  }
  // One iteration makes 12 * 10 = 120 updates.
  state.SetItemsProcessed(state.iterations() * kProcessors * kParameters);
}
BENCHMARK(BM_PatchParameters);

}  // namespace
}  // namespace korvane::mapping
