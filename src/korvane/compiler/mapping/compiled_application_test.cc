/*
 * Checks how an application sorts blobs for an upload, finds them by processor and name, and keeps
 * parameter descriptions. The tests fill it through AddBlob, which completes a blob's locations
 * before handing it over, and read the scalar part of the index back as names.
 */
#include "korvane/compiler/mapping/compiled_application.h"

#include <initializer_list>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace korvane::mapping {
namespace {

using common::hardware::IpuMemoryType;
using common::hardware::IpuNodeIdentifier;

IpuNodeIdentifier Stp(int32_t id) { return {common::hardware::STP_NODE, id}; }

// Where one copy of a blob lies; the memory type is given once for all copies.
struct Place {
  int32_t stp_id;
  int32_t offset;
};

// Adds a blob with one parameter of the same name.
DataBlob* AddBlob(const std::string& name, IpuMemoryType memory,
                  std::initializer_list<Place> places,
                  CompiledApplication* application) {
  auto blob = std::make_unique<DataBlob>(name, name);
  // No extents are needed: a new blob has one entry, so entry 0 exists.
  EXPECT_TRUE(blob->AddParameter(name, 0).ok());
  // The index is built from the locations and only a new blob makes it stale, so they have to be
  // in place before AddDataBlob.
  for (const Place& place : places) {
    EXPECT_TRUE(
        blob->AddIpuLocation({{Stp(place.stp_id), memory}, place.offset}).ok());
  }
  return application->AddDataBlob(std::move(blob));
}

std::vector<std::string> ScalarNames(CompiledApplication* application,
                                     int32_t stp_id) {
  std::vector<std::string> names;
  // Asked for anew in each call, because a blob added in between makes the old index stale.
  const auto& scalar_data = application->GetIndex().scalar_data;
  // A processor without scalar data has no entry in the map and gives an empty list.
  if (const auto data = scalar_data.find(stp_id); data != scalar_data.end()) {
    for (const auto& [blob, location] : data->second) {
      names.push_back(blob->name());
    }
  }
  return names;
}

TEST(CompiledApplicationTest, SortsBlobsByProcessorAndOffset) {
  CompiledApplication application(PROGRAM_PISA);
  using namespace common::hardware;
  // Added first but at the higher offset on processor 3: 20 against 4 for "a", so it must come out
  // second there.
  AddBlob("b", STP_SCALAR_DATA_MEMORY, {{3, 20}, {1, 0}}, &application);
  AddBlob("curve", STP_VECTOR_BROADCAST_MEMORY, {{1, 0}, {2, 0}}, &application);
  AddBlob("a", STP_SCALAR_CONSTANT_MEMORY, {{3, 4}}, &application);
  // Instruction memory belongs to neither part of the index, so this name must appear nowhere.
  AddBlob("program", STP_INSTRUCTION_MEMORY, {{3, 0}}, &application);
  EXPECT_THAT(ScalarNames(&application, 1), testing::ElementsAre("b"));
  // Processor 2 holds only the curve, which is vector data.
  EXPECT_THAT(ScalarNames(&application, 2), testing::IsEmpty());
  EXPECT_THAT(ScalarNames(&application, 3), testing::ElementsAre("a", "b"));
  // The curve lies on two processors but counts once.
  ASSERT_EQ(application.GetIndex().vector_data.size(), 1);
  EXPECT_EQ(application.GetIndex().vector_data[0]->name(), "curve");

  // The index has been built by now, so this shows that a new blob is sorted in and, at offset 0,
  // goes to the front.
  AddBlob("late", STP_SCALAR_DATA_MEMORY, {{3, 0}}, &application);
  EXPECT_THAT(ScalarNames(&application, 3),
              testing::ElementsAre("late", "a", "b"));
}

TEST(CompiledApplicationTest, FindsBlobsByParameterAndProcessor) {
  CompiledApplication application(PROGRAM_PISA);
  constexpr auto kMemory = common::hardware::STP_SCALAR_DATA_MEMORY;
  DataBlob* const first = AddBlob("gain", kMemory, {{1, 0}}, &application);
  DataBlob* const second = AddBlob("gain", kMemory, {{2, 0}}, &application);
  EXPECT_THAT(application.GetDataBlobsWithParameter("gain"),
              testing::ElementsAre(first, second));
  EXPECT_EQ(second->id(), 1);
  // The first blob has the parameter too, but lies on another processor.
  EXPECT_EQ(application.FindDataBlob(Stp(2), "gain"), second);
  EXPECT_EQ(application.FindDataBlob(Stp(3), "gain"), nullptr);
  EXPECT_EQ(application.FindDataBlob(Stp(1), "bias"), nullptr);
  // The number alone is not enough: unit 1 of another type is another node.
  EXPECT_EQ(application.FindDataBlob({common::hardware::LBP_NODE, 1}, "gain"),
            nullptr);
}

TEST(CompiledApplicationTest, KeepsOneDescriptionOfEachParameter) {
  CompiledApplication application(PROGRAM_PISA);
  EXPECT_TRUE(application.AddParameterInfo("gain", {2, true, true, 0}));
  // The same description again is no conflict.
  EXPECT_TRUE(application.AddParameterInfo("gain", {2, true, true, 0}));
  // Differs only in whether it is scalar, and must leave the first description in place, as the
  // next check shows.
  EXPECT_FALSE(application.AddParameterInfo("gain", {2, true, false, 0}));
  EXPECT_TRUE(application.FindParameterInfo("gain")->scalar);
  EXPECT_EQ(application.FindParameterInfo("bias"), nullptr);
}

}  // namespace
}  // namespace korvane::mapping
