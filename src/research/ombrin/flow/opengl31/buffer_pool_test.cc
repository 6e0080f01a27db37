/*
 * Feeds ShareBuffers small schedules of programs and checks both of its results: the ids it writes
 * into the refs and the buffer sizes it returns. Each case lists what each program uses as pairs
 * of id and size.
 */
#include "research/ombrin/flow/opengl31/buffer_pool.h"

#include <string>

#include "gtest/gtest.h"

namespace research::ombrin::flow::opengl {
namespace {

struct Use {
  uint32_t id;
  size_t size;
};

struct SharingCase {
  const char* name;
  std::vector<std::vector<Use>> programs;
  std::vector<std::vector<uint32_t>> shared_ids;
  std::vector<size_t> sizes;
};

class ShareBuffersTest : public testing::TestWithParam<SharingCase> {};

TEST_P(ShareBuffersTest, GivesEachTensorABuffer) {
  const SharingCase& c = GetParam();
  std::vector<std::vector<BufferRef>> refs;
  for (const std::vector<Use>& uses : c.programs) {
    refs.emplace_back();
    // The binding is 0 throughout, as sharing does not depend on it.
    for (const Use& use : uses) refs.back().push_back({0, use.id, use.size});
  }
  // Must come before the ids are collected, since it replaces them in place.
  EXPECT_EQ(ShareBuffers(&refs), c.sizes);
  std::vector<std::vector<uint32_t>> shared_ids;
  for (const std::vector<BufferRef>& program : refs) {
    shared_ids.emplace_back();
    for (const BufferRef& ref : program) shared_ids.back().push_back(ref.id);
  }
  EXPECT_EQ(shared_ids, c.shared_ids);
}

// In ClosestSize, 36 is 64, 4 and 26 away from the free 100, 40 and 10, so it gets buffer 1; 90
// then gets buffer 0, which keeps its 100 bytes. In FirstOfTwoThatAreEquallyClose both are 10 away
// and the lower index wins.
INSTANTIATE_TEST_SUITE_P(
    BufferPool, ShareBuffersTest,
    testing::Values(
        SharingCase{"NeverTogether",
                    {{{10, 16}}, {{10, 16}}, {{11, 32}}, {{11, 32}}},
                    {{0}, {0}, {0}, {0}},
                    {32}},
        // Program 1 reads 10 while it writes 11.
        SharingCase{"OnlyAfterTheLastProgram",
                    {{{10, 16}}, {{10, 16}, {11, 16}}, {{11, 16}, {12, 16}}},
                    {{0}, {0, 1}, {1, 0}},
                    {16, 16}},
        SharingCase{"ClosestSize",
                    {{{1, 100}, {2, 40}, {3, 10}}, {{4, 36}}, {{5, 90}}},
                    {{0, 1, 2}, {1}, {0}},
                    {100, 40, 10}},
        SharingCase{"FirstOfTwoThatAreEquallyClose",
                    {{{1, 40}, {2, 20}}, {{3, 30}}},
                    {{0, 1}, {0}},
                    {40, 20}},
        SharingCase{"SeveralUsesInOneProgram",
                    {{{1, 8}, {1, 8}, {2, 8}}, {{3, 8}, {4, 8}}},
                    {{0, 0, 1}, {0, 1}},
                    {8, 8}}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace research::ombrin::flow::opengl
