/*
 * Reads vector maps from text, applies them to the numbers 1 to 5 and compares either the mapped
 * vector or the error message. Input and output are the same vector in each table case, so the
 * cases also check that a map reads all it needs before it overwrites anything. A last test writes
 * a vfs_SplitMap as text and sends it through the binary form and back.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/SplitMap.h"

#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/FRStatistics/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

struct SliceCase {
  const char* name;
  const char* map;  // As a file has it.
  std::vector<float> expected;
  // A piece of the message is enough, as it is looked for as a substring.
  const char* error = "";
};

class SliceTest : public testing::TestWithParam<SliceCase> {};

TEST_P(SliceTest, MapsOneToFive) {
  ebs_ObjectRef map;
  readFrom(GetParam().map, map);
  // Kept apart because vec itself is overwritten by the mapping.
  const ets_FloatVec before = floatVec({1, 2, 3, 4, 5});
  ets_FloatVec vec = before;
  const std::string error =
      errorOf([&] { map.object<ets_VectorMap>().map(vec, vec); });
  EXPECT_THAT(error, HasSubstr(GetParam().error));
  const std::vector<float> unchanged(before.begin(), before.end());
  // After an error the vector must still hold 1 to 5, so a map may not write part of a result
  // before it raises.
  EXPECT_THAT(vec, testing::ElementsAreArray(error.empty() ? GetParam().expected
                                                           : unchanged));
}

// "EmptyRest" and "BehindTheEnd" mark the border: offset 5 leaves an empty slice, 6 raises. In
// "OverlappingParts" the first slice gives 2, 3, 4 and the second 1 + 10 and 2 + 10.
// "PartWithoutMapTooLong" raises for 3 + 3 > 5 although nothing would be mapped. In "Blocks" the
// NULL drops 1 and 2, but their size still moves the next block to 3. "NegativeBlock" has the
// right sum and is refused all the same. "BlockWithoutElement" shows that a NULL element is fine
// while an absent one raises.
INSTANTIATE_TEST_SUITE_P(
    SplitMap, SliceTest,
    testing::Values(
        SliceCase{"Rest", "vfs_SubVecMap 1.00 offset = 2 size = -1", {3, 4, 5}},
        SliceCase{"Middle", "vfs_SubVecMap 1.00 offset = 1 size = 2", {2, 3}},
        SliceCase{"EmptyRest", "vfs_SubVecMap 1.00 offset = 5 size = -1", {}},
        SliceCase{"BehindTheEnd",
                  "vfs_SubVecMap 1.00 offset = 6 size = -1",
                  {},
                  "input vector too small"},
        SliceCase{"TooLong",
                  "vfs_SubVecMap 1.00 offset = 2 size = 4",
                  {},
                  "input vector too small"},
        SliceCase{"BeyondAllNumbers",
                  "vfs_SubVecMap 1.00 offset = 2147483647 size = 2147483647",
                  {},
                  "input vector too small"},
        SliceCase{"BeforeTheStart",
                  "vfs_SubVecMap 1.00 offset = -1 size = 2",
                  {},
                  "input vector too small"},
        SliceCase{"Moved",
                  "vfs_TransVecMap 1.00 vec = ets_FloatVec ( 1 1 0 0 -5 )",
                  {2, 3, 3, 4, 0}},
        SliceCase{"MovedByTooFew",
                  "vfs_TransVecMap 1.00 vec = ets_FloatVec ( 1 1 )",
                  {},
                  "floatVecA.sizeE (2) != sizeE (5)"},
        SliceCase{"OverlappingParts",
                  "vfs_SplitMap 1.00 offs 1 = 1 size 1 = 3 offs 2 = 0 "
                  "size 2 = 2 map 1 = vfs_IdentityMap 1.00 map 2 = "
                  "vfs_TransVecMap 1.00 vec = ets_FloatVec ( 10 10 )",
                  {2, 3, 4, 11, 12}},
        SliceCase{"PartsWithoutMaps",
                  "vfs_SplitMap 1.00 offs 1 = 0 size 1 = 5 offs 2 = 0 "
                  "size 2 = 0 map 1 = NULL map 2 = NULL",
                  {}},
        SliceCase{"PartWithoutMapTooLong",
                  "vfs_SplitMap 1.00 offs 1 = 3 size 1 = 3 offs 2 = 0 "
                  "size 2 = 0 map 1 = NULL map 2 = NULL",
                  {},
                  "input vector size too small"},
        SliceCase{"Blocks",
                  "vfs_LocalMapArr 1.00 size arr = ebs_IntArr ( 2 3 ) "
                  "map arr = ebs_ObjectArr { NULL vfs_IdentityMap 1.00 }",
                  {3, 4, 5}},
        SliceCase{"BlocksOfAnotherSize",
                  "vfs_LocalMapArr 1.00 size arr = ebs_IntArr ( 2 4 ) "
                  "map arr = ebs_ObjectArr { NULL NULL }",
                  {},
                  "input vector size (5) differs from local size sum (6)"},
        SliceCase{"NegativeBlock",
                  "vfs_LocalMapArr 1.00 size arr = ebs_IntArr ( -1 6 ) "
                  "map arr = ebs_ObjectArr { NULL NULL }",
                  {},
                  "input vector size (5)"},
        SliceCase{"BlockWithoutElement",
                  "vfs_LocalMapArr 1.00 size arr = ebs_IntArr ( 2 3 ) "
                  "map arr = ebs_ObjectArr { vfs_IdentityMap 1.00 }",
                  {},
                  "there is no element '1'"}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(SplitMapTest, KeepsItsFieldsInFiles) {
  vfs_SplitMap map;
  map.offset1 = 1;
  map.size1 = 2;
  // Just one of the two maps is set, so the text shows both a filled and a NULL reference.
  map.map2.set(vfs_IdentityMap());
  // Written references carry "ebs_ObjectRef to", which the table's texts leave out: reading takes
  // both forms.
  const std::string text =
      "vfs_SplitMap 1.00\noffs 1 = 1\nsize 1 = 2\noffs 2 = 0\nsize 2 = 0\n"
      "map 1 = ebs_ObjectRef to NULL \n"
      "map 2 = ebs_ObjectRef to vfs_IdentityMap 1.00\n\n";
  EXPECT_EQ(written(map), text);
  // The mode has to be given for writing and for reading. The copy is compared by its text, which
  // names each field that forFields visits.
  EXPECT_EQ(written(readFrom<vfs_SplitMap>(written(map, esm_IO_BINARY),
                                           esm_IO_BINARY)),
            text);
}

}  // namespace

FACE_NAMESPACE_END
