/*
 * Checks the ring, the reuse of elements, typed copies and connections of a data series, through
 * its public methods and through its table of functions. Small helpers fetch the current interface
 * of a series and call its functions with it, so for a connected series they act on the shared
 * storage. Several tests of refused calls start a LogCapture after their setup and compare the
 * complete list of messages, so an extra or reordered message fails them. Parameterized tests
 * cover releases, array transfers and numeric element types, and one test runs a writer and a
 * reader side by side.
 */
#include "wireless/android/camera/common/data_series.h"

#include <algorithm>
#include <limits>
#include <memory>
#include <string>
#include <thread>
#include <typeinfo>
#include <utility>
#include <vector>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"

namespace wireless_android_camera {
namespace common {
namespace {

using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::StartsWith;

constexpr int64_t kMinId = std::numeric_limits<int64_t>::min();
constexpr int64_t kMaxId = std::numeric_limits<int64_t>::max();

int64_t BaseId(const DataSeriesBase& series) {
  DataInterface* const interface = series.GetDataInterface();
  return interface->get_base_id(interface);
}

uint32_t Size(const DataSeriesBase& series) {
  DataInterface* const interface = series.GetDataInterface();
  return interface->get_size(interface);
}

uint32_t Capacity(const DataSeriesBase& series) {
  DataInterface* const interface = series.GetDataInterface();
  return interface->get_capacity(interface);
}

void SetCapacity(DataSeriesBase& series, uint32_t capacity) {
  DataInterface* const interface = series.GetDataInterface();
  interface->set_capacity(interface, capacity);
}

void ReleaseBefore(DataSeriesBase& series, int64_t id) {
  DataInterface* const interface = series.GetDataInterface();
  interface->release_before(interface, id);
}

void Bind(DataSeriesBase& series, int64_t id, void* element) {
  DataInterface* const interface = series.GetDataInterface();
  interface->bind(interface, id, element);
}

// Works through the current interface: for a series that is already connected, this would connect
// the storage it leads to, with all that hangs on it. Tests that mean the series itself keep its
// own interface from before.
void Connect(DataSeriesBase& series, DataSeriesBase& other) {
  DataInterface* const interface = series.GetDataInterface();
  interface->connect(interface, other.GetDataInterface());
}

// The first and the last id of the ring.
std::pair<int64_t, int64_t> Ids(const DataSeriesBase& series) {
  // The sum is made in 64 bits, so an empty ring gives a last id one below the first, such as 3
  // and 2.
  return {BaseId(series), BaseId(series) + Size(series) - 1};
}

std::pair<int64_t, int64_t> From(int64_t first, int64_t last) {
  return {first, last};
}

// The base id is 0 from the start, but with no slots even id 0 is past the end.
TEST(GrowingRingTest, StartsEmpty) {
  const DataSeries<int32_t> series;
  EXPECT_EQ(Size(series), 0u);
  EXPECT_EQ(BaseId(series), 0);
  EXPECT_EQ(Capacity(series), 0u);
  EXPECT_EQ(series.Read(0), nullptr);
}

// Writing id 5 makes six slots but only one element. The ids in between read as null until they
// are written or bound themselves.
TEST(GrowingRingTest, ReachesAWrittenIdWithOneElement) {
  DataSeries<int32_t> series;
  int32_t* const element = series.Write(5);
  EXPECT_EQ(Ids(series), From(0, 5));
  EXPECT_EQ(Capacity(series), 1u);
  EXPECT_EQ(series.Read(5), element);
  EXPECT_EQ(series.Read(3), nullptr);
}

// Releasing 4 leaves the ring at 5 to 6, and writing 3 then puts two empty slots in front. The
// write succeeds in spite of the message, so operator[] adds none of its own.
TEST(GrowingRingTest, GrowsDownwardsWithAComplaint) {
  DataSeries<int32_t> series;
  series[6] = 60;
  ReleaseBefore(series, 4);
  const base::LogCapture log;
  series[3] = 30;
  EXPECT_THAT(log.Errors(),
              ElementsAre("Write to DataSeries with out of bound pos: 3"));
  EXPECT_EQ(Ids(series), From(3, 6));
  EXPECT_EQ(series[3], 30);
  EXPECT_EQ(series[6], 60);
}

// The ids lie far below and far above the ring, beyond what a growing ring may span. A refused
// write or bind must leave the ring and its values untouched.
TEST(GrowingRingTest, StrayIdsDoNotClaimAllMemory) {
  DataSeries<int32_t> series;
  series[1] = 10;
  int32_t callers = 0;
  for (int64_t id : {kMinId, kMinId / 1000, kMaxId / 1000, kMaxId}) {
    EXPECT_EQ(series.Write(id), nullptr);
    Bind(series, id, &callers);
    EXPECT_EQ(series.Read(id), nullptr);
  }
  EXPECT_EQ(Ids(series), From(0, 1));
  EXPECT_EQ(series[1], 10);
}

TEST(FixedRingTest, ForgetsTheOldestIds) {
  DataSeries<int32_t> series(3);
  EXPECT_EQ(Ids(series), From(0, 2));
  // Three ids that end with 7 make the ring 5 to 7.
  series[7] = 70;
  EXPECT_EQ(Ids(series), From(5, 7));
  ReleaseBefore(series, 6);
  EXPECT_EQ(Ids(series), From(7, 7));
  series[8] = 80;
  // The release left only id 7. It still fits into a ring of three together with 8, so it stays
  // and the ring is filled up to 9.
  EXPECT_EQ(Ids(series), From(7, 9));
  EXPECT_EQ(*series.Read(7), 70);
  series[12] = 120;
  // Here 7 to 9 all have to go, and their elements serve the new ids, so the capacity stays 3.
  EXPECT_EQ(Ids(series), From(10, 12));
  EXPECT_EQ(Capacity(series), 3u);
}

// The release stops when no slot is left, so the base ends at 3 and not at 101. Id 4 then fits
// into a new ring from 3 on; it does not pull the base back to 2.
TEST(FixedRingTest, StaysAfterAllIdsWereReleased) {
  DataSeries<int32_t> series(3);
  ReleaseBefore(series, 100);
  EXPECT_EQ(BaseId(series), 3);
  EXPECT_EQ(Size(series), 0u);
  series[4] = 40;
  EXPECT_EQ(Ids(series), From(3, 5));
}

// After id 7 the ring starts at 5, so 3 and 4 are gone for good. Unlike a growing ring, it must
// not move back for them.
TEST(FixedRingTest, RefusesIdsItHasLeftBehind) {
  DataSeries<int32_t> series(3);
  series[7] = 70;
  int32_t callers = 0;
  const base::LogCapture log;
  EXPECT_EQ(series.Write(3), nullptr);
  Bind(series, 4, &callers);
  EXPECT_THAT(log.Errors(),
              ElementsAre("Write to DataSeries with out of bound pos: 3",
                          "Bind to DataSeries with out of bound pos: 4"));
  EXPECT_EQ(Ids(series), From(5, 7));
}

TEST(FixedRingTest, BearsTheEndsOfTheIdRange) {
  DataSeries<int32_t> series(3);
  EXPECT_EQ(series.Write(kMinId), nullptr);
  // Refused without moving the ring, as the next line shows, whereas the id just below the maximum
  // is reached.
  EXPECT_EQ(series.Write(kMaxId), nullptr);
  EXPECT_EQ(Ids(series), From(0, 2));
  EXPECT_NE(series.Write(kMaxId - 1), nullptr);
  EXPECT_EQ(series.Read(kMinId), nullptr);
  EXPECT_EQ(series.Read(kMaxId), nullptr);
  // Each base id is at most kMaxId, so only running out of slots ends this release.
  ReleaseBefore(series, kMaxId);
  EXPECT_EQ(Size(series), 0u);
}

TEST(FixedRingTest, GoesOnWithOtherIds) {
  DataSeries<int32_t> series(3);
  for (const int64_t id : {6, 7, 8}) series[id] = 10 * id;
  DataInterface* const interface = series.GetDataInterface();
  interface->set_ready_id(interface, 8);
  // Gives up id 8 and shifts 6 and 7 to -2 and -1. The ready id falls from 8 to -1, which
  // set_ready_id alone could not do.
  series.Renumber(7, -1);
  EXPECT_EQ(Ids(series), From(-2, -1));
  EXPECT_EQ(*series.Read(-1), 70);
  EXPECT_EQ(interface->get_ready_id(interface), -1);
  for (const int64_t id : {0, 1, 2}) series[id] = id;
  EXPECT_EQ(Ids(series), From(0, 2));
  // The element of the dropped id 8 went back to the pool, so three new ids need no more than the
  // three elements.
  EXPECT_EQ(Capacity(series), 3u);
}

TEST(GrowingRingTest, GoesOnFarAwayWithoutItsElements) {
  constexpr int64_t kFar = int64_t{1} << 62;
  DataSeries<int32_t> series;
  series[5] = 50;
  // No id from 0 on is up to -1, so all six slots are given up and the base moves from 0 to kFar.
  // Without this move, kFar would be out of reach for a growing ring.
  series.Renumber(-1, kFar - 1);
  EXPECT_EQ(Size(series), 0u);
  series[kFar] = 1;
  EXPECT_EQ(Ids(series), From(kFar, kFar));
  // The element of the old id 5 serves kFar.
  EXPECT_EQ(Capacity(series), 1u);
}

// One release and the base id and size that the ring must have after it.
struct ReleaseCase {
  const char* name;
  int64_t id;
  int64_t base_id;
  uint32_t size;
};

class ReleaseBeforeTest : public testing::TestWithParam<ReleaseCase> {};

TEST_P(ReleaseBeforeTest, GivesUpTheIdAndAllBefore) {
  const ReleaseCase& c = GetParam();
  DataSeries<int32_t> series;
  for (int64_t id = 0; id < 10; ++id) series[id] = id;
  // Starts the ring at 2, so that the cases with 1 and -1 release ids which are already gone and
  // must change nothing. Releasing 5 from here leaves 6 to 9: base id 6 and size 4.
  ReleaseBefore(series, 1);
  ReleaseBefore(series, c.id);
  EXPECT_EQ(BaseId(series), c.base_id);
  EXPECT_EQ(Size(series), c.size);
  // On an empty ring, operator[] would write a new id instead of checking an old one.
  if (c.size > 0) {
    EXPECT_EQ(series[c.base_id], c.base_id);
  }
}

INSTANTIATE_TEST_SUITE_P(DataSeries, ReleaseBeforeTest,
                         testing::Values(ReleaseCase{"Middle", 5, 6, 4},
                                         ReleaseCase{"Last", 9, 10, 0},
                                         ReleaseCase{"PastTheEnd", 100, 10, 0},
                                         ReleaseCase{"Earlier", 1, 2, 8},
                                         ReleaseCase{"Negative", -1, 2, 8}),
                         [](const auto& info) {
                           // The name becomes the end of the test's name, so it has to be unique
                           // and made of letters, digits or underscores.
                           return std::string(info.param.name);
                         });

// With two elements in all, id 2 can only get the one that id 0 gave up, and id 3 the one of id 1.
// The value 10 shows that numbers are not cleared on the way.
TEST(ElementTest, GoesFromOldIdsToNewOnesInOrder) {
  DataSeries<int32_t> series(2);
  int32_t* const first = &series[0];
  int32_t* const second = &series[1];
  *first = 10;
  EXPECT_EQ(series.Write(2), first);
  EXPECT_EQ(*first, 10);
  EXPECT_EQ(series.Write(3), second);
}

// The address sanitizer would object.
TEST(ElementTest, OutlivesItsId) {
  // The pointer is taken before the pool grows many times over. Growing adds memory and moves no
  // existing element, so the pointer must stay good, even after its id was released.
  DataSeries<int32_t> series;
  int32_t* const element = &series[0];
  for (int64_t id = 0; id < 100; ++id) series.Write(id);
  ReleaseBefore(series, 99);
  *element = 5;
  // The release filled the pool in the order of the ids, so the element of id 0 is at its front
  // again and id 100 gets it, with the late value 5.
  EXPECT_EQ(series[100], 5);
}

// Binding sends the series' own element to the pool, which is why id 1 gets `owned` again. The
// caller's element must not enter the pool when its id is given up, or the series would hand it
// out as its own.
TEST(ElementTest, BoundOneStaysTheCallers) {
  DataSeries<int32_t> series(1);
  int32_t* const owned = &series[0];
  int32_t callers = 7;
  Bind(series, 0, &callers);
  EXPECT_EQ(series.Read(0), &callers);
  EXPECT_EQ(series.Write(0), &callers);
  EXPECT_EQ(series.Write(1), owned);
  Bind(series, 1, &callers);
  // Binding null leaves the slot without an element, so a read finds none and the next write takes
  // one from the pool.
  Bind(series, 1, nullptr);
  EXPECT_EQ(series.Read(1), nullptr);
  EXPECT_EQ(series.Write(1), owned);
  EXPECT_EQ(callers, 7);
}

TEST(CapacityTest, OnlyGrows) {
  DataSeries<unsigned long long[64]> series;
  // Nothing is free yet, so 0 asks for one element.
  SetCapacity(series, 0);
  EXPECT_EQ(Capacity(series), 1u);
  SetCapacity(series, 0);  // One is free.
  EXPECT_EQ(Capacity(series), 1u);
  SetCapacity(series, 4);
  // Less than the present capacity is ignored.
  SetCapacity(series, 2);
  EXPECT_EQ(Capacity(series), 4u);
  // The four writes use the elements made in advance, so the capacity must not rise again.
  for (int64_t id = 0; id < 4; ++id) series.Write(id);
  EXPECT_EQ(Capacity(series), 4u);
}

// A fixed ring also uses the capacity as its number of ids, so a change would widen the window.
// The request is refused with a message.
TEST(CapacityTest, IsFinalForFixedRings) {
  DataSeries<int32_t> series(3);
  const base::LogCapture log;
  SetCapacity(series, 60);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("Call SetCapacity for DataSeries with fixed size policy."));
  EXPECT_EQ(Capacity(series), 3u);
}

// The ready id is only information for readers: id 6 can be read although 5 is the newest complete
// one.
TEST(ReadyIdTest, NeverGoesDownAndHidesNothing) {
  DataSeries<int32_t> series;
  DataInterface* const interface = series.GetDataInterface();
  EXPECT_EQ(interface->get_ready_id(interface), -1);
  interface->set_ready_id(interface, 5);
  interface->set_ready_id(interface, 3);
  EXPECT_EQ(interface->get_ready_id(interface), 5);
  series[6] = 60;
  EXPECT_NE(series.Read(6), nullptr);
}

// A name that was never set reads as 0, and setting it again replaces the value without touching
// other names.
TEST(SideInfoTest, KeepsNamedNumbers) {
  DataSeries<float> series;
  EXPECT_EQ(series.GetSideInfo("width"), 0u);
  series.SetSideInfo("width", 1920);
  series.SetSideInfo("height", 1080);
  series.SetSideInfo("width", 640);
  EXPECT_EQ(series.GetSideInfo("width"), 640u);
  EXPECT_EQ(series.GetSideInfo("height"), 1080u);
}

// The stream id starts at 0 and is returned as it was set.
TEST(StreamIdTest, IsKept) {
  DataSeries<float> series;
  DataInterface* const interface = series.GetDataInterface();
  EXPECT_EQ(interface->get_stream_id(interface), 0u);
  interface->set_stream_id(interface, 12);
  EXPECT_EQ(interface->get_stream_id(interface), 12u);
}

TEST(AccessorTest, FallsBackToTheSpareElement) {
  DataSeries<float> series(3);
  const DataSeries<float>& reader = series;
  series[6] = 0.5f;
  const base::LogCapture log;
  // The ring is 4 to 6, so the write is refused and both WriteElement and operator[] complain. The
  // failed reads below add one message each.
  float& spare = series[2];
  spare = 7.5f;
  EXPECT_EQ(&reader[-1], &spare);
  // Id 5 lies inside the ring but has no element, which counts as a failed read too. All failures
  // share one spare element, so the addresses are equal.
  EXPECT_EQ(&reader[5], &spare);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("Write to DataSeries with out of bound pos: 2",
                  "DataSeries write operation failed at pos = 2. Returning "
                  "dummy data.",
                  "DataSeries read operation failed at pos = -1. Returning "
                  "dummy data.",
                  "DataSeries read operation failed at pos = 5. Returning "
                  "dummy data."));
  // Neither the failed read nor the spare element gave id 5 an element of its own.
  EXPECT_EQ(series.Read(5), nullptr);
  EXPECT_EQ(reader[6], 0.5f);
}

// The ring is 10 to 14 with elements at 11, 12 and 14. Thus 13 falls back to 12, ids past the end
// find 14, and 10 finds nothing although it is in the ring. The connected series must search the
// same storage and not its own ring of one id.
TEST(AccessorTest, FindsTheLatestElementUpToAnId) {
  DataSeries<int32_t> series(5), connected(1);
  EXPECT_EQ(series.FindLatest(4), nullptr);
  Connect(connected, series);
  for (const int64_t id : {12, 14}) series[id] = 10 * id;
  // A bound element has to be found like an owned one.
  int32_t callers = 110;
  Bind(series, 11, &callers);
  EXPECT_EQ(Ids(series), From(10, 14));
  for (const DataSeries<int32_t>* const reader : {&series, &connected}) {
    for (const int64_t id : {kMinId, int64_t{0}, int64_t{9}, int64_t{10}}) {
      EXPECT_EQ(reader->FindLatest(id), nullptr) << id;
    }
    EXPECT_EQ(*reader->FindLatest(11), 110);
    EXPECT_EQ(*reader->FindLatest(12), 120);
    EXPECT_EQ(*reader->FindLatest(13), 120);
    EXPECT_EQ(*reader->FindLatest(14), 140);
    EXPECT_EQ(*reader->FindLatest(kMaxId), 140);
  }
  ReleaseBefore(series, 14);
  EXPECT_EQ(series.FindLatest(14), nullptr);
}

// A transfer of `count` values from the scalar `offset` on, with the expected results of both
// directions for an element of four numbers.
struct TransferCase {
  const char* name;
  uint32_t count;
  uint32_t offset;
  std::vector<int> written;  // The element after writing 1.7, -2.2, 3, 4, 5.
  std::vector<float> read;   // Five floats after reading 10, 20, 30, 40.
};

class ArrayTransferTest : public testing::TestWithParam<TransferCase> {};

// Each transfer has to stop at the end of the element. With count 5 and offset 2, only two values
// fit, so a read gives 30 and 40 and a write sets the last two scalars. Both calls return true
// even if nothing fits.
TEST_P(ArrayTransferTest, LeavesOutWhatDoesNotFit) {
  const TransferCase& c = GetParam();
  DataSeries<int32_t[4]> series(1);
  for (int i = 0; i < 4; ++i) series[0][i] = 10 * (i + 1);

  // Filled with 0.5, which no element holds, so that floats left out by the read can be told
  // apart.
  std::vector<float> read(5, 0.5f);
  EXPECT_TRUE(series.ReadData(read.data(), kFloatCode, c.count, c.offset, 0));
  EXPECT_EQ(read, c.read);

  // Conversion to int32_t cuts off the fraction: 1.7 becomes 1 and -2.2 becomes -2. There are five
  // values, one more than the element can take.
  const float source[] = {1.7f, -2.2f, 3, 4, 5};
  EXPECT_TRUE(series.WriteData(source, kFloatCode, c.count, c.offset, 0));
  EXPECT_THAT(series[0], testing::ElementsAreArray(c.written));
}

INSTANTIATE_TEST_SUITE_P(
    DataSeries, ArrayTransferTest,
    testing::Values(
        TransferCase{"Part", 2, 1, {10, 1, -2, 40}, {20, 30, .5f, .5f, .5f}},
        TransferCase{"LongCount", 5, 0, {1, -2, 3, 4}, {10, 20, 30, 40, .5f}},
        TransferCase{
            "PastTheEnd", 5, 2, {10, 20, 1, -2}, {30, 40, .5f, .5f, .5f}},
        TransferCase{
            "FromTheEnd", 5, 4, {10, 20, 30, 40}, {.5f, .5f, .5f, .5f, .5f}},
        TransferCase{"FarOutside",
                     4294967295u,
                     4294967295u,
                     {10, 20, 30, 40},
                     {.5f, .5f, .5f, .5f, .5f}},
        TransferCase{
            "Nothing", 0, 0, {10, 20, 30, 40}, {.5f, .5f, .5f, .5f, .5f}}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(TransferTest, SaysWhyNothingWasCopied) {
  DataSeries<int32_t> series(1);
  int32_t value = 4;
  // Puts the ring of one id at 5, so that id 4 is out of reach below.
  series[5] = 5;
  const base::LogCapture log;
  EXPECT_FALSE(series.WriteData(nullptr, kInt32Code, 1, 0, 5));
  // A refused write leaves two messages, one from the ring and one from WriteData; the refused
  // read leaves just one.
  EXPECT_FALSE(series.WriteData(&value, kInt32Code, 1, 0, 4));
  EXPECT_FALSE(series.ReadData(&value, kInt32Code, 1, 0, 4));
  EXPECT_FALSE(series.ReadData(nullptr, kInt32Code, 1, 0, 5));
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("DataSeries::WriteData from a nullptr!",
                  "Write to DataSeries with out of bound pos: 4",
                  "DataSeries::WriteData failed in DataSeries at pos 4.",
                  "DataSeries::ReadData failed at position 4.",
                  "DataSeries::ReadData to a nullptr in DataSeries."));
  EXPECT_EQ(value, 4);
  EXPECT_EQ(series[5], 5);
}

TEST(ListTest, TakesTheLengthOfTheLastWrite) {
  DataSeries<std::vector<float>> series(3);
  EXPECT_EQ(series.GetCount(0), 0u);
  EXPECT_EQ(series.GetCount(-1), 0u);
  const int32_t source[] = {1, 2, 3, 4};
  // Offset 2 plus three values make a list of five, and the gap in front is filled with zeros.
  EXPECT_TRUE(series.WriteData(source, kInt32Code, 3, 2, 0));
  EXPECT_THAT(series[0], ElementsAre(0, 0, 1, 2, 3));
  // Four values from the start cut the list from five to four.
  EXPECT_TRUE(series.WriteData(source, kInt32Code, 4, 0, 0));
  EXPECT_THAT(series[0], ElementsAre(1, 2, 3, 4));
  // Even without any values, the offset sets the length: the four values stay and two zeros
  // follow.
  EXPECT_TRUE(series.WriteData(source, kInt32Code, 0, 6, 0));
  EXPECT_THAT(series[0], ElementsAre(1, 2, 3, 4, 0, 0));
  EXPECT_EQ(series.GetCount(0), 6u);
}

TEST(ListTest, ReadsWhatIsThere) {
  DataSeries<std::vector<float>> series(3);
  series[0] = {1, 2, 3};
  double read[] = {9, 9, 9};
  // Only two values follow offset 1, so the third place of the buffer keeps its 9.
  EXPECT_TRUE(series.ReadData(read, kDoubleCode, 3, 1, 0));
  EXPECT_THAT(read, ElementsAre(2, 3, 9));
  // An offset equal to the length leaves nothing to copy, and that is no failure.
  EXPECT_TRUE(series.ReadData(read, kDoubleCode, 3, 3, 0));
  EXPECT_THAT(read, ElementsAre(2, 3, 9));
}

TEST(ListTest, RefusesLengthsBeyondAllMemory) {
  DataSeries<std::vector<float>> series(3);
  series[0] = {1, 2, 3};
  const float source[] = {4, 5};
  const base::LogCapture log;
  // Offset plus count would wrap to 1 in 32 bits, and the list would be cut instead of refused.
  EXPECT_FALSE(series.WriteData(source, kFloatCode, 2, 4294967295u, 0));
  // Here the sum is 2^30 without wrapping, but so many floats of four bytes take 2^32 bytes. Both
  // refusals must come before the list is changed.
  EXPECT_FALSE(series.WriteData(source, kFloatCode, 2, (1u << 30) - 2, 0));
  EXPECT_THAT(log.Errors(),
              Each(StartsWith("DataSeries::WriteData cannot hold 2 values")));
  EXPECT_THAT(series[0], ElementsAre(1, 2, 3));
}

// A list that never got a value has no scalars to point at, so both directions fail, even a write
// of zero values. In an array a count of 0 succeeds.
TEST(ListTest, WithoutAnyValueHasNothingToRead) {
  DataSeries<std::vector<float>> series(3);
  series.Write(0);
  float value = 0;
  const base::LogCapture log;
  EXPECT_FALSE(series.ReadData(&value, kFloatCode, 1, 0, 0));
  EXPECT_FALSE(series.WriteData(&value, kFloatCode, 0, 0, 0));
  EXPECT_THAT(log.Errors(), ElementsAre("ArrayStaticCastCopy gets nullptr!",
                                        "ArrayStaticCastCopy gets nullptr!"));
}

// Only the pointer and the length are copied, so the view that is read leads to the caller's own
// text, which has to outlive its use. An element holds one view: the second one is left out, and a
// write at offset 1 succeeds without changing anything.
TEST(StringTest, IsCopiedAsAView) {
  DataSeries<StringView> series(1);
  char text[] = "gain = 2";
  const StringView source[] = {{text, 8}, {text, 4}};
  EXPECT_TRUE(series.WriteData(source, kStringViewCode, 2, 0, 0));
  StringView read;
  EXPECT_TRUE(series.ReadData(&read, kStringViewCode, 1, 0, 0));
  EXPECT_EQ(read.data, text);
  EXPECT_EQ(read.length, 8u);
  EXPECT_TRUE(series.WriteData(source, kStringViewCode, 1, 1, 0));
  EXPECT_EQ(series[0].length, 8u);
}

// Strings and numbers are not converted into each other. The message gives the type of the source
// first, so the two calls name the string's code on different sides.
TEST(StringTest, MeetsNoNumbers) {
  DataSeries<StringView> series(1);
  int32_t number = 3;
  const base::LogCapture log;
  EXPECT_FALSE(series.WriteData(&number, kInt32Code, 1, 0, 0));
  EXPECT_FALSE(series.ReadData(&number, kFloatCode, 1, 0, 0));
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("Call ArrayStaticCastCopy with imcompatible types: 1 vs. 5",
                  "Call ArrayStaticCastCopy with imcompatible types: 5 vs. 2"));
  // The write took an element for the id before the copy was refused, so the id holds one all the
  // same.
  EXPECT_NE(series.Read(0), nullptr);
}

// Read and operator[] hand over the pointer itself, but ReadData and WriteData refuse it, even
// where both sides have the same type code. Neither side may be changed by the attempt.
TEST(PointerTest, ReachesOnlyCallersInsideTheProcess) {
  DataSeries<short*> series(1);
  short buffer[3] = {1, 2, 3};
  series[7] = buffer;
  EXPECT_EQ(*series.Read(7), buffer);
  short* copy = nullptr;
  const base::LogCapture log;
  EXPECT_FALSE(series.ReadData(&copy, kReferenceCode, 1, 0, 7));
  EXPECT_FALSE(series.WriteData(&copy, kReferenceCode, 1, 0, 7));
  EXPECT_THAT(
      log.Errors(),
      Each("Call ArrayStaticCastCopy with imcompatible types: 9 vs. 9"));
  EXPECT_EQ(copy, nullptr);
  EXPECT_EQ(*series.Read(7), buffer);
}

// Their targets may be gone by then.
TEST(ElementTest, NewIdsSeeNoOldStringsAndPointers) {
  // In a ring of one id, id 1 has to reuse the element of id 0, so a value that was not cleared
  // would show up here.
  DataSeries<StringView> strings(1);
  strings[0] = {"old", 3};
  EXPECT_EQ(strings[1].data, nullptr);
  EXPECT_EQ(strings[1].length, 0u);
  DataSeries<short*> pointers(1);
  short buffer[1] = {};
  pointers[0] = buffer;
  EXPECT_EQ(pointers[1], nullptr);
}

TEST(ConnectionTest, SharesTheStorageOfTheOther) {
  DataSeries<int32_t> series, storage;
  series[1] = 10;
  Connect(series, storage);
  // The value 10 rests in the series' own storage and is out of sight while it is connected.
  EXPECT_EQ(series.Read(1), nullptr);
  // Writes and side values go to the shared storage, so both series see them and report the same
  // ring.
  series[7] = 70;
  series.SetSideInfo("width", 640);
  EXPECT_EQ(storage[7], 70);
  EXPECT_EQ(storage.GetSideInfo("width"), 640u);
  EXPECT_EQ(Ids(series), Ids(storage));
}

// Id 0 is behind the ring at 5, so both series fall back to a spare element. That one belongs to
// the DataSeries object and not to the storage, so the addresses must differ.
TEST(ConnectionTest, KeepsItsOwnSpareElement) {
  DataSeries<int32_t> series(1), storage(1);
  Connect(series, storage);
  storage.Write(5);
  EXPECT_NE(&series[0], &storage[0]);
}

// The length of an array is part of its type, so three and nine floats do not match. Two types
// with the same type code, the pointer and the frame, do not match either, since the type names
// are compared.
TEST(ConnectionTest, NeedsEqualElementTypes) {
  DataSeries<float[3]> three;
  DataSeries<float[9]> nine;
  DataSeries<short*> pointer;
  DataSeries<QuillFrame> frame;
  const base::LogCapture log;
  Connect(three, nine);
  Connect(pointer, frame);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("DataSeries<A3_f> cannot connect to DataSeries<A9_f>",
                  StartsWith("DataSeries<Ps> cannot connect to DataSeries<")));
  // After the refusal the series goes on with its own storage, and nothing reaches the other one.
  three.Write(0);
  EXPECT_EQ(nine.Read(0), nullptr);
}

TEST(ConnectionTest, TakesDescendantsAlong) {
  DataSeries<int32_t> a, b;
  a[0] = 1;
  b[0] = 2;
  {
    DataSeries<int32_t> c;
    c[0] = 3;
    Connect(a, b);
    // Moves `a` along with `b`, so that both lead straight to `c`. When `c` ends, each gets its
    // own interface back, and with it the value from before the connection.
    Connect(b, c);
    EXPECT_EQ(a[0], 3);
    EXPECT_EQ(b[0], 3);
  }
  EXPECT_EQ(a[0], 1);
  EXPECT_EQ(b[0], 2);
}

TEST(ConnectionTest, EndsWithEitherSide) {
  DataSeries<int32_t> storage;
  {
    DataSeries<int32_t> brief;
    Connect(brief, storage);
  }
  DataSeries<int32_t> other;
  // `brief` removed itself from the list of `storage` when it ended. An entry left behind would
  // make this call write into an object that is gone.
  Connect(storage, other);  // Does not touch `brief`.
  other[2] = 20;
  EXPECT_EQ(storage[2], 20);
}

// By its own interface, past the storage that it is connected to.
TEST(ConnectionTest, CanMoveToAnotherStorage) {
  DataSeries<int32_t> last;
  last[0] = 3;
  {
    DataSeries<int32_t> series;
    // Fetched before connecting, because afterwards GetDataInterface returns the interface of
    // `first`.
    DataInterface* const own = series.GetDataInterface();
    {
      DataSeries<int32_t> first;
      Connect(series, first);
      // Signs the series off from `first` before it joins `last`. Otherwise the end of `first`
      // would reset the series to its own empty storage, and the check below would fail.
      own->connect(own, last.GetDataInterface());
    }
    EXPECT_EQ(series[0], 3);
  }
  // The end of a connected series leaves the shared storage and its values alone.
  EXPECT_EQ(last[0], 3);
}

TEST(CanonicalizeTest, FollowsConnectionsStepByStep) {
  DataSeries<int32_t> a, b;
  DataInterface* const own = a.GetDataInterface();
  Connect(a, b);
  EXPECT_EQ(own->canonicalize(own, 0), b.GetDataInterface());
  // A limit of 1 allows no step at all, a limit of 2 allows one, and 0 follows connections to the
  // end.
  EXPECT_EQ(own->canonicalize(own, 1), own);
  EXPECT_EQ(own->canonicalize(own, 2), b.GetDataInterface());
}

TEST(CanonicalizeTest, NoticesCycles) {
  DataSeries<int32_t> a, b, c;
  DataInterface* const own_a = a.GetDataInterface();
  DataInterface* const own_b = b.GetDataInterface();
  Connect(b, c);
  // Uses the own interface of `b`, although `b` is connected to `c`, so that `a` leads to `b`
  // itself.
  own_a->connect(own_a, own_b);
  DataInterface* const own_c = c.GetDataInterface();
  own_c->connect(own_c, own_a);  // Takes b along, to which a leads.
  const base::LogCapture log;
  // Goes from `a` to `b` and back to `a`, which was visited before. The unlimited search has to
  // stop there with a message instead of running forever.
  own_a->canonicalize(own_a, 0);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("DataSeries<i>::Canonicalize Failed. Cycle detected."));
}

// The operations of one element type, given the interface of another.
TEST(DataInterfaceTest, PassesWrongCallsOn) {
  // The functions of the float series get the interface of the int32_t series. Each call must be
  // logged and still take effect on the right series, which the expectations between the calls
  // check.
  DataSeries<int32_t> series;
  DataSeries<float> stranger;
  DataInterface* const i = series.GetDataInterface();
  const DataInterface& other = *stranger.GetDataInterface();
  const SideValue width = {640};
  int32_t callers = 5;
  DataInterface* field = nullptr;

  const base::LogCapture log;
  other.set_capacity(i, 2);
  EXPECT_EQ(other.get_capacity(i), 2u);
  void* const element = other.write(i, 1);
  EXPECT_NE(element, nullptr);
  EXPECT_EQ(other.read(i, 1), element);
  other.bind(i, 1, &callers);
  // This access uses the series' own functions, so it adds no message to the log.
  EXPECT_EQ(series[1], 5);
  EXPECT_EQ(other.get_size(i), 2u);
  other.release_before(i, 0);
  EXPECT_EQ(other.get_base_id(i), 1);
  other.set_ready_id(i, 4);
  EXPECT_EQ(other.get_ready_id(i), 4);
  other.set_stream_id(i, 3);
  EXPECT_EQ(other.get_stream_id(i), 3u);
  other.set_side_info(i, "width", &width);
  EXPECT_EQ(other.get_side_info(i, "width").value, 640u);
  // Connecting a series to itself changes nothing.
  other.connect(i, i);
  // The entry has to be removed again: `field` ends before `series` does, and the destructor of
  // `series` writes to all registered fields.
  other.add_connected_decendent(i, &field, i);
  other.remove_connected_decendent(i, &field);
  EXPECT_EQ(other.canonicalize(i, 0), i);

  // The messages must come in the order of the calls above, so a call added there needs its entry
  // at the same place.
  std::vector<std::string> expected;
  for (const std::string operation :
       {"set_capacity", "get_capacity", "write", "read", "bind", "get_size",
        "release_before", "get_base_id", "set_ready_id", "get_ready_id",
        "set_stream_id", "get_stream_id", "set_side_info", "get_side_info",
        "connect", "add_connected_decendent", "remove_connected_decendent",
        "bind"}) {
    expected.push_back("Wrong call to " + operation +
                       ". Expected to call the " + operation +
                       " in the DataInterface.");
  }
  EXPECT_EQ(log.Errors(), expected);
}

TEST(ConcurrencyTest, OneThreadWritesWhileAnotherReadsOtherIds) {
  constexpr int64_t kIds = 2000;
  DataSeries<float[20]> series;
  DataInterface* const interface = series.GetDataInterface();
  std::thread writer([&] {
    for (int64_t id = 0; id < kIds; ++id) {
      std::fill_n(series[id], 20, static_cast<float>(id));
      // Comes after the values are written. The ready id is set and read under one lock, so a
      // reader that sees it also sees the values, which have no guard of their own.
      interface->set_ready_id(interface, id);
    }
  });
  // The reader waits for each id to become ready, checks its first and last value, whose sum is
  // twice the id, and only then goes on.
  for (int64_t id = 0; id < kIds; ++id) {
    while (interface->get_ready_id(interface) < id) std::this_thread::yield();
    const float* const element = *series.Read(id);
    EXPECT_EQ(*series.FindLatest(id), element);
    EXPECT_EQ(element[0] + element[19], 2.0f * id);
    // Done with the element by now: once released, it may be given to a new id and overwritten by
    // the writer at once.
    interface->release_before(interface, id);
  }
  writer.join();
}

// Describes one element type without being a template, so that a single parameterized test can run
// for all of them.
struct ElementTypeCase {
  template <typename T>
  static ElementTypeCase Of(const char* name, int32_t type_code,
                            uint32_t count) {
    // The lambda captures nothing and so converts to the plain function pointer make_series, which
    // carries the type T into the test.
    return {name, type_code, count, typeid(T).name(),
            []() -> std::unique_ptr<DataSeriesBase> {
              return std::make_unique<DataSeries<T>>(3);
            }};
  }

  std::string name;
  int32_t type_code;
  uint32_t count;
  std::string type_name;
  std::unique_ptr<DataSeriesBase> (*make_series)();
};

class NumericElementTest : public testing::TestWithParam<ElementTypeCase> {};

// Runs each numeric type through DataSeriesBase alone, with doubles as the type on the caller's
// side, so each copy but that of double converts twice.
TEST_P(NumericElementTest, CanBeBuiltWrittenAndRead) {
  const ElementTypeCase& c = GetParam();
  const std::unique_ptr<DataSeriesBase> series = c.make_series();
  EXPECT_EQ(series->GetTypeCode(), c.type_code);
  EXPECT_EQ(series->GetDataInterface()->type_name, c.type_name);
  // Elements of fixed length report their count for any id, even one below the ring.
  EXPECT_EQ(series->GetCount(-5), c.count);
  EXPECT_FALSE(series->HasVariableCount());

  std::vector<double> values(c.count);
  // Alternates 1 and 0, which bool and all the number types hold exactly, so the values must come
  // back equal.
  for (uint32_t i = 0; i < c.count; ++i) values[i] = i % 2 == 0;
  EXPECT_TRUE(series->WriteData(values.data(), kDoubleCode, c.count, 0, 8));
  // A write of no values succeeds too. It moves the ring of three from 6 to 8 on to 7 to 9, so id
  // 8 can still be read below.
  EXPECT_TRUE(series->WriteData(values.data(), kDoubleCode, 0, 0, 9));
  std::vector<double> read(c.count);
  EXPECT_TRUE(series->ReadData(read.data(), kDoubleCode, c.count, 0, 8));
  EXPECT_EQ(read, values);
}

// Each row gives the test's name, the expected type code and the expected number of scalars:
// float[884] must report kFloatCode and 884.
INSTANTIATE_TEST_SUITE_P(
    DataSeries, NumericElementTest,
    testing::Values(
        ElementTypeCase::Of<bool>("Bool", kBoolCode, 1),
        ElementTypeCase::Of<uint8_t>("Uint8", kUint8Code, 1),
        ElementTypeCase::Of<int32_t>("Int32", kInt32Code, 1),
        ElementTypeCase::Of<uint32_t>("Uint32", kUint32Code, 1),
        ElementTypeCase::Of<long long>("Int64", kInt64Code, 1),
        ElementTypeCase::Of<float>("Float", kFloatCode, 1),
        ElementTypeCase::Of<int32_t[2]>("Int32x2", kInt32Code, 2),
        ElementTypeCase::Of<int32_t[4]>("Int32x4", kInt32Code, 4),
        ElementTypeCase::Of<int32_t[10]>("Int32x10", kInt32Code, 10),
        ElementTypeCase::Of<int32_t[256]>("Int32x256", kInt32Code, 256),
        ElementTypeCase::Of<uint32_t[2]>("Uint32x2", kUint32Code, 2),
        ElementTypeCase::Of<uint32_t[4]>("Uint32x4", kUint32Code, 4),
        ElementTypeCase::Of<uint32_t[64]>("Uint32x64", kUint32Code, 64),
        ElementTypeCase::Of<long long[20]>("Int64x20", kInt64Code, 20),
        ElementTypeCase::Of<unsigned long long[64]>("Uint64x64", kUint64Code,
                                                    64),
        ElementTypeCase::Of<float[2]>("Floatx2", kFloatCode, 2),
        ElementTypeCase::Of<float[3]>("Floatx3", kFloatCode, 3),
        ElementTypeCase::Of<float[9]>("Floatx9", kFloatCode, 9),
        ElementTypeCase::Of<float[10]>("Floatx10", kFloatCode, 10),
        ElementTypeCase::Of<float[12]>("Floatx12", kFloatCode, 12),
        ElementTypeCase::Of<float[20]>("Floatx20", kFloatCode, 20),
        ElementTypeCase::Of<float[30]>("Floatx30", kFloatCode, 30),
        ElementTypeCase::Of<float[40]>("Floatx40", kFloatCode, 40),
        ElementTypeCase::Of<float[884]>("Floatx884", kFloatCode, 884),
        ElementTypeCase::Of<double[4]>("Doublex4", kDoubleCode, 4)),
    [](const auto& info) { return info.param.name; });

// These types do not fit the numeric test: strings and pointers take no doubles, and the length of
// a list depends on the id. A string counts as one scalar even where the id holds no element.
TEST(ElementTypeTest, OthersHaveCodesToo) {
  EXPECT_EQ(DataSeries<QuillFrame>().GetTypeCode(), kReferenceCode);
  EXPECT_EQ(DataSeries<short*>().GetTypeCode(), kReferenceCode);
  EXPECT_EQ(DataSeries<StringView>().GetTypeCode(), kStringViewCode);
  EXPECT_EQ(DataSeries<StringView>().GetCount(0), 1u);
  EXPECT_EQ(DataSeries<std::vector<float>>().GetTypeCode(), kFloatCode);
  EXPECT_TRUE(DataSeries<std::vector<float>>().HasVariableCount());
}

}  // namespace
}  // namespace common
}  // namespace wireless_android_camera
