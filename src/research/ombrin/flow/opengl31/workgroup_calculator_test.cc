/*
 * Tests the calculators through the two factory functions: first the rules for depth,
 * recommendation and limit, then the measured table. Gpu() and Shader() build the inputs; unless
 * told otherwise, a shader recommends nothing and consists of node 0. The fixture writes tables
 * into a FlatBuffers builder in memory, and the tests read them back from there, so the builder
 * has to live as long as a table is in use.
 */
#include "research/ombrin/flow/opengl31/workgroup_calculator.h"

#include <utility>

#include "gtest/gtest.h"
#include "research/ombrin/flow/opengl31/workgroup_table_generated.h"

namespace research::ombrin::flow::opengl {
namespace {

GpuInfo Gpu(GpuVendor vendor, int32_t max_invocations) {
  GpuInfo info;
  info.vendor = vendor;
  // The table tests find their entry by this name.
  info.renderer_name = "Measured";
  info.max_work_group_invocations = max_invocations;
  return info;
}

ShaderCode Shader(uint32_t depth, const uint3& recommended = {0, 0, 0},
                  NodeId node = 0) {
  ShaderCode code;
  code.workload = {10, 10, depth};
  code.workgroup = recommended;
  code.node_indices = {node};
  return code;
}

TEST(WorkgroupCalculatorTest, DepthDecides) {
  // The depths lie on or beside the thresholds: 64 reaches the deepest step, 63 must stay one
  // below. Adreno has no rule of its own and shares that of unknown vendors. A depth of 0 passes
  // all thresholds and gets the flat size.
  const struct {
    GpuVendor vendor;
    uint32_t depth;
    uint3 workgroup;
  } kCases[] = {
      {GpuVendor::kUnknown, 64, {4, 4, 64}},
      {GpuVendor::kUnknown, 63, {8, 4, 32}},
      {GpuVendor::kAdreno, 16, {8, 8, 16}},
      {GpuVendor::kUnknown, 15, {16, 8, 8}},
      {GpuVendor::kUnknown, 4, {16, 16, 4}},
      {GpuVendor::kUnknown, 3, {32, 16, 2}},
      {GpuVendor::kUnknown, 1, {32, 32, 1}},
      {GpuVendor::kUnknown, 0, {32, 32, 1}},
      {GpuVendor::kMali, 33, {2, 2, 32}},
      {GpuVendor::kMali, 31, {4, 2, 16}},
      {GpuVendor::kMali, 8, {4, 4, 8}},
      {GpuVendor::kMali, 7, {8, 4, 4}},
      {GpuVendor::kMali, 3, {8, 8, 2}},
      {GpuVendor::kMali, 1, {16, 8, 1}},
  };
  for (const auto& c : kCases) {
    SCOPED_TRACE(testing::Message() << "depth " << c.depth);
    // No size in the list has more than 1024 invocations, so nothing is halved and the depth rule
    // shows unchanged.
    const auto calculator = MakeDefaultWorkgroupCalculator(Gpu(c.vendor, 1024));
    EXPECT_EQ(calculator->Calculate(Shader(c.depth)), c.workgroup);
  }
}

TEST(WorkgroupCalculatorTest, RecommendationNeedsAGpuThatCan) {
  // Has 16 * 16 * 4 = 1024 invocations: just what the first GPU takes and twice what the second
  // does, which therefore gets the flat size for Mali.
  const ShaderCode code = Shader(1, {16, 16, 4});
  EXPECT_EQ(MakeDefaultWorkgroupCalculator(Gpu(GpuVendor::kUnknown, 1024))
                ->Calculate(code),
            (uint3{16, 16, 4}));
  EXPECT_EQ(MakeDefaultWorkgroupCalculator(Gpu(GpuVendor::kMali, 512))
                ->Calculate(code),
            (uint3{16, 8, 1}));
}

// Some GPUs take only 128 invocations, the least that OpenGL ES allows.
TEST(WorkgroupCalculatorTest, NeverAsksForMoreThanTheGpuCan) {
  // The recommended 1024 invocations exceed the limits used below, so each result is the size for
  // the depth, halved.
  const auto on_small_gpu = [](int32_t max_invocations, uint32_t depth) {
    return MakeDefaultWorkgroupCalculator(
               Gpu(GpuVendor::kUnknown, max_invocations))
        ->Calculate(Shader(depth, {16, 16, 4}));
  };
  // x and y are equal at 32, and x gives way first.
  EXPECT_EQ(on_small_gpu(512, 1), (uint3{16, 32, 1}));
  EXPECT_EQ(on_small_gpu(512, 4), (uint3{8, 16, 4}));
  // From {4, 4, 64} only z shrinks, over 32 and 16 to 8, where 4 * 4 * 8 = 128.
  EXPECT_EQ(on_small_gpu(128, 64), (uint3{4, 4, 8}));
}

// Builds a table: for each entry a size and the nodes that have it.
class WorkgroupTableTest : public testing::Test {
 protected:
  using Entry = std::pair<uint3, std::vector<uint32_t>>;

  flatbuffers::Offset<MeasuredGpu> BuildGpu(const char* name,
                                            const std::vector<Entry>& entries) {
    std::vector<flatbuffers::Offset<MeasuredWorkgroup>> workgroups;
    for (const auto& [size, nodes] : entries) {
      // FlatBuffers wants children finished before the table that refers to them, so everything is
      // written from the inside out.
      workgroups.push_back(CreateMeasuredWorkgroupDirect(
          builder_, CreateWorkgroupSize(builder_, size.x, size.y, size.z),
          &nodes));
    }
    return CreateMeasuredGpuDirect(builder_, name, &workgroups);
  }

  const WorkgroupTable& Finish(
      const std::vector<flatbuffers::Offset<MeasuredGpu>>& gpus) {
    builder_.Finish(CreateWorkgroupTableDirect(builder_, &gpus));
    // Points into the memory of `builder_`, so nothing more may be built while the table is in
    // use.
    return *GetWorkgroupTable(builder_.GetBufferPointer());
  }

  flatbuffers::FlatBufferBuilder builder_;
};

TEST_F(WorkgroupTableTest, FirstSizeOfANodeOnThisGpuCounts) {
  // Two entries carry the right name, and the first one counts. In it node 7 is listed twice and
  // keeps 2 x 3 x 4, while node 8 has a size with a zero, which is left out. Node 6 appears only
  // in the later entry, so it gets the flat size for Mali.
  const WorkgroupTable& table = Finish(
      {BuildGpu("Measured by others", {{{1, 1, 1}, {7}}}),
       BuildGpu("Measured",
                {{{2, 3, 4}, {5, 7}}, {{9, 9, 9}, {7}}, {{0, 8, 8}, {8}}}),
       BuildGpu("Measured", {{{6, 6, 6}, {6}}})});
  const auto calculator =
      MakeWorkgroupCalculator(table, Gpu(GpuVendor::kMali, 128));
  EXPECT_EQ(calculator->Calculate(Shader(1, {}, 7)), (uint3{2, 3, 4}));
  EXPECT_EQ(calculator->Calculate(Shader(1, {}, 6)), (uint3{16, 8, 1}));
  EXPECT_EQ(calculator->Calculate(Shader(1, {}, 8)), (uint3{16, 8, 1}));
  // 64 invocations fit into 128, so the recommendation beats the measured size.
  EXPECT_EQ(calculator->Calculate(Shader(1, {4, 4, 4}, 7)), (uint3{4, 4, 4}));
}

TEST_F(WorkgroupTableTest, HugeSizesShrink) {
  // 2^30 is still positive as a signed 32-bit number, so the size gets into the map. The product
  // of three, 2^90, would wrap to 0 in 64 bits and seem to fit. Halved in turn, the sides come
  // down to 4 * 4 * 4 = 64.
  constexpr uint32_t kHuge = 0x40000000;
  const WorkgroupTable& table =
      Finish({BuildGpu("Measured", {{{kHuge, kHuge, kHuge}, {0}}})});
  EXPECT_EQ(MakeWorkgroupCalculator(table, Gpu(GpuVendor::kMali, 64))
                ->Calculate(Shader(1)),
            (uint3{4, 4, 4}));
}

TEST_F(WorkgroupTableTest, UnknownGpuAndEmptyTableChangeNothing) {
  GpuInfo gpu = Gpu(GpuVendor::kMali, 128);
  gpu.renderer_name = "Unmeasured";
  const WorkgroupTable& table =
      Finish({BuildGpu("Measured", {{{2, 2, 2}, {0}}})});
  EXPECT_EQ(MakeWorkgroupCalculator(table, gpu)->Calculate(Shader(1)),
            (uint3{16, 8, 1}));
  flatbuffers::FlatBufferBuilder empty;
  // Leaves the list of GPUs out altogether, so that gpus() is null and not merely empty.
  empty.Finish(CreateWorkgroupTable(empty));
  EXPECT_EQ(
      MakeWorkgroupCalculator(*GetWorkgroupTable(empty.GetBufferPointer()), gpu)
          ->Calculate(Shader(1)),
      (uint3{16, 8, 1}));
}

}  // namespace
}  // namespace research::ombrin::flow::opengl
