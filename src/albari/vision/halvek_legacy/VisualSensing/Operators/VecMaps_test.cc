/*
 * Tests the vector maps by reading them from text as module files hold them, applying them to
 * short vectors and comparing the results. A table of cases drives the parameterised test, which
 * also writes every map and reads it back as text and binary. The other tests cover maps that must
 * refuse their input, compact matrices, the stored form, assignment of collections to chains, and
 * damaged data.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Operators/VecMaps.h"

#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_damage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/SparseMat.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAreArray;
using testing::EndsWith;
using testing::FloatNear;
using testing::HasSubstr;
using testing::Pointwise;

// As a file has it, in place.
ebs_ObjectRef mapOf(const std::string& textA) {
  return readFrom<ebs_ObjectRef>(textA);
}

// One row of the table: the test's name, the map as text, the vector that goes in and the one
// expected out.
struct MapCase {
  const char* name;
  const char* map;
  std::vector<float> in, out;
};

class VecMapTest : public testing::TestWithParam<MapCase> {};

TEST_P(VecMapTest, MapsVectors) {
  const MapCase& c = GetParam();
  const ebs_ObjectRef map = mapOf(c.map);
  ets_FloatVec vec;
  for (const float element : c.in) vec.append(element);
  // The same vector is input and output, so a map that wrote its result before it had finished
  // reading would fail here.
  map.object<ets_VectorMap>().map(vec, vec);
  EXPECT_THAT(vec, Pointwise(FloatNear(1e-6f), c.out));

  // Compared with what is written and not with c.map, because old forms are accepted but written
  // in the current one: a vop_PairAvgVecMap read as 1.00 comes back as 1.01. The text must then
  // survive a second pass unchanged, and so must a detour through binary.
  const std::string text = written(*map.object());
  EXPECT_EQ(written(*mapOf(text).object()), text);
  ebs_ObjectRef binary;
  readFrom(written(*map.object(), esm_IO_BINARY), binary, esm_IO_BINARY);
  EXPECT_EQ(written(*binary.object()), text);
}

// Some cases pin down edges. MeansOfHalves has 5 elements, so half is 2: 1 pairs with 3, 2 with 4,
// and the 9 is dropped. MeansOfAngles has 3 and -3, more than pi apart, and so gets -pi instead of
// 0. OldChain lacks the label and shows the order: (2, 3) becomes (3, 4), then (6, 8), then (0.6,
// 0.8).
const MapCase kMapCases[] = {
    {"Identity", "vop_IdentityVecMap", {1, 2}, {1, 2}},
    {"Scale", "vop_ScaleVecMap 1.00 factor = 2", {1, 2}, {2, 4}},
    {"Add", "vop_AddVecMap 1.00 vec = ets_FloatVec (1 2)", {3, 4}, {4, 6}},
    {"L2Norm", "vop_L2NormVecMap 1.00", {3, 4}, {0.6f, 0.8f}},
    {"L2NormOfZero", "vop_L2NormVecMap 1.00", {0, 0}, {0, 0}},
    {"Squ", "vop_SquVecMap 1.00", {2, 3}, {1, 2, 4, 6, 3, 9}},
    {"SquOfNothing", "vop_SquVecMap 1.00", {}, {1}},
    {"Cub", "vop_CubVecMap 1.00", {2, 3}, {1, 2, 4, 8, 12, 6, 18, 3, 9, 27}},
    {"SubToTheEnd", "vop_SubVecMap 1.00 offs = 1 size = -1", {1, 2, 3}, {2, 3}},
    {"Sub", "vop_SubVecMap 1.00 offs = 0 size = 2", {1, 2, 3}, {1, 2}},
    {"MeansOfHalves",
     "vop_PairAvgVecMap 1.01 offs = -1 phs avg = false",
     {1, 2, 3, 4, 9},
     {2, 3}},
    {"MeansOfNeighbours",
     "vop_PairAvgVecMap 1.00 offs = 1",
     {1, 3, 5, 7},
     {2, 6}},
    {"MeansOfBlocks",
     "vop_PairAvgVecMap 1.00 offs = 2",
     {0, 1, 2, 3, 4, 5, 6, 7},
     {1, 2, 5, 6}},
    {"MeansOfDistantOnes",
     "vop_PairAvgVecMap 1.00 offs = 3",
     {0, 1, 2, 3},
     {1.5f}},
    {"MeansOfAngles",
     "vop_PairAvgVecMap 1.01 offs = -1 phs avg = true",
     {3, 1, -3, 2},
     {static_cast<float>(-M_PI), 1.5f}},
    {"OutOfSubSpace",
     "vop_PrjVecMap 1.01 sub space = ets_FloatMat ets_FloatVecArr version = "
     "1.00 size = 1 ( ets_FloatVec (1 0) ) "
     "into sub space = false adj vec = ets_FloatVec (1 1)",
     {2, 3},
     {1, 4}},
    {"InsideSubSpace",
     "vop_PrjVecMap 1.01 sub space = ets_FloatMat ets_FloatVecArr version = "
     "1.00 size = 1 ( ets_FloatVec (1 0) ) "
     "into sub space = true adj vec = ets_FloatVec ()",
     {2, 3},
     {2, 3}},
    {"InsideNoSubSpace",
     "vop_PrjVecMap 1.00 sub space = NULL into sub space = true adj vec = "
     "ets_FloatVec () "
     "sub space dim = -1",
     {2, 3},
     {0, 0}},
    {"Chain",
     "vop_VecMapArrChnVecMap 1.00 vec map arr = ebs_ObjectArr { "
     "vop_ScaleVecMap 1.00 factor = 2 vop_AddVecMap 1.00 vec = ets_FloatVec (1 "
     "1) }",
     {1, 2},
     {3, 5}},
    {"OldChain",
     "vop_VecMapArrChnVecMap 1.00 vop_AddVecMap 1.00 vec = ets_FloatVec (1 1) "
     "vop_ScaleVecMap 1.00 factor = 2 vop_L2NormVecMap 1.00 end_of_list",
     {2, 3},
     {0.6f, 0.8f}},
    {"EmptyChain",
     "vop_VecMapArrChnVecMap 1.00 vec map arr = ebs_ObjectArr {}",
     {1, 2},
     {1, 2}},
    {"Parallel",
     "vop_VecMapPrlArrVecMap 1.00 vec map arr = ebs_ObjectArr { "
     "vop_IdentityVecMap vop_ScaleVecMap 1.00 factor = 2 }",
     {1, 2},
     {1, 2, 2, 4}},
};

INSTANTIATE_TEST_SUITE_P(Operators, VecMapTest, testing::ValuesIn(kMapCases),
                         [](const auto& info) {
                           // The names become part of the test names, so they have to be unique
                           // and made of letters, digits or underscores.
                           return std::string(info.param.name);
                         });

// Expects an error whose text contains the given part, for a vector of three elements unless said
// otherwise.
TEST(VecMapsTest, RefuseWhatTheyCannotMap) {
  const struct {
    const char *map, *error;
  } kCases[] = {
      {"vop_AddVecMap 1.00 vec = ets_FloatVec (1 2)", "(2) != sizeE (3)"},
      {"vop_SubVecMap 1.00 offs = 2 size = 2",
       "const ets_VectorMap& vop_SubVecMap::map( const ets_FloatVec& inVecA, "
       "ets_FloatVec& outVecA ) const:\noffs(2) + size(2) > inVecA.size()(3)"},
      {"vop_SubVecMap 1.00 offs = 4 size = -1", "no -1 elements from 4 on"},
      {"vop_SubVecMap 1.00 offs = -1 size = 2", "no 2 elements from -1 on"},
      {"vop_SubVecMap 1.00 offs = 2 size = 2147483647", "> inVecA.size()(3)"},
      {"vop_PairAvgVecMap 1.00 offs = 0", "offsE == 0"},
      {"vop_PairAvgVecMap 1.00 offs = 4", "3 elements have no pairs 4 apart"},
      {"vop_PairAvgVecMap 1.00 offs = -2", "3 elements have no pairs -2 apart"},
      {"vop_PrjVecMap 1.01 sub space = ets_FloatMat ets_FloatVecArr version = "
       "1.00 size = 1 ( ets_FloatVec (1 0 0 0) ) "
       "into sub space = false adj vec = ets_FloatVec ()",
       "(3) < sizeE (4)"},
      {"vop_PrjVecMap 1.01 sub space = NULL into sub space = false adj vec = "
       "ets_FloatVec ()",
       "no sub-space"},
      {"vop_PrjVecMap 1.01 sub space = ebs_IntObj 1 into sub space = false "
       "adj vec = ets_FloatVec ()",
       "invalid sub-space object 'ebs_IntObj'"},
      {"vop_VecMapArrChnVecMap 1.00 NULL end_of_list", "0"},
      {"vop_VecMapPrlArrVecMap 1.00 ebs_IntObj 1 end_of_list", "ebs_IntObj"},
  };
  for (const auto& c : kCases) {
    // Loading stands outside errorOf, so these maps must load without complaint and fail only when
    // they are applied. That holds even for a NULL or an integer object among the maps of a chain.
    const ebs_ObjectRef map = mapOf(c.map);
    EXPECT_THAT(errorOf([&] {
                  map.object<ets_VectorMap>().map(floatVec({1, 2, 3}));
                }),
                HasSubstr(c.error))
        << c.map;
  }
  ets_FloatVec many;
  // The cubic map would need 2001 * 2002 * 2003 / 6 = 1337337001 terms, far above the limit of
  // 2^26, and must raise before it asks for the memory.
  many.size(2000, true);
  EXPECT_THAT(errorOf([&] { vop_CubVecMap().map(many); }),
              HasSubstr("no room for 1.33"));
  // Blocks that do not fill the vector.
  vop_PairAvgVecMap means;
  // Six elements make three pairs. The third starts at 2 + 2 = 4 and would need element 6, one
  // past the end.
  means.offs = 2;
  EXPECT_THAT(errorOf([&] {
                means.map(floatVec({1, 2, 3, 4, 5, 6}));
              }),
              HasSubstr("6 elements have no pairs 2 apart"));
}

TEST(VecMapsTest, ProjectWithCompactMatrices) {
  // Made as files have it: there is no other way.
  const auto compact = readFrom<ets_CompactMat>(
      "ets_CompactMat 1.00 width = 3 height = 1 vec arr = ebs_ObjectArr { " +
      written(ets_CompactVec(floatVec({0.6f, 0.8f}), 16)) +
      "} offs arr = ebs_IntArr (1)");
  vop_PrjVecMap map;
  map.subSpace.set(compact);
  // With the default of true the vector would come back unchanged, and the matrix would not be
  // looked at. The row holds 0.6 and 0.8 from column 1 on, so its product with (7, 3, 4) is 1.8 +
  // 3.2 = 5, and taking away 5 * (0, 0.6, 0.8) leaves (7, 0, 0).
  map.isInside = false;
  EXPECT_THAT(map.map(floatVec({7, 3, 4})),
              Pointwise(FloatNear(1e-3f), {7, 0, 0}));
}

TEST(VecMapsTest, HaveTheirStoredForm) {
  // The identity is no record, so it has no version number behind its name.
  EXPECT_EQ(written(vop_IdentityVecMap()), "vop_IdentityVecMap ");
  EXPECT_EQ(written(vop_PairAvgVecMap()),
            "vop_PairAvgVecMap 1.01\noffs = -1\nphs avg = false\n");
  // Version 1.00 is below 101, so the number of dimensions is read, too, and anything but -1
  // raises. The message has to name the concrete class, although a shared mapping throws it.
  EXPECT_THAT(errorOf([] {
                mapOf(
                    "vop_PrjVecMap 1.00 sub space = NULL into sub space = "
                    "true adj vec = ets_FloatVec () sub space dim = 3");
              }),
              EndsWith("esm_InStream& vop_PrjVecMap::read( esm_InStream& inA "
                       "):subSpaceDim != -1 no longer supported"));
}

TEST(VecMapsTest, ChainsTakeCollections) {
  ebs_ObjectArr maps;
  maps.append().set(vop_L2NormVecMap());
  vop_VecMapArrChnVecMap chain;
  // Through the base class, the virtual assignment still has to reach the override of the chain,
  // which takes the collection apart.
  static_cast<ebs_Object&>(chain) = maps;
  EXPECT_FLOAT_EQ(chain.map(floatVec({3, 4}))[1], 0.8f);
  EXPECT_THAT(
      errorOf([&] { static_cast<ebs_Object&>(chain) = vop_L2NormVecMap(); }),
      HasSubstr("ebs_Object& vop_VecMapArrChnVecMap::operator=( const "
                "ebs_Object& objectA ) : cannot convert class "
                "'vop_L2NormVecMap&' into 'vop_VecMapArrChnVecMap&'"));
}

// Undamaged, the chain cuts (2, 3, 4, 5) out of the six elements, averages neighbours to (2.5,
// 4.5), removes the first axis and adds (1, 1), which gives (1, 5.5). Damage can reach offsets,
// sizes, class names and the nesting of the maps.
TEST(VecMapsTest, SurviveDamagedFiles) {
  const ebs_ObjectRef chain = mapOf(
      "vop_VecMapArrChnVecMap 1.00 vop_SubVecMap 1.00 offs = 1 size = 4 "
      "vop_PairAvgVecMap 1.01 offs = 1 phs avg = true vop_PrjVecMap 1.01 "
      "sub space = ets_FloatMat ets_FloatVecArr version = 1.00 size = 1 ( "
      "ets_FloatVec (1 0) ) into sub space = false adj vec = ets_FloatVec (1 "
      "1) "
      "end_of_list");
  forDamagedData(
      *chain.object(), [](const std::string& dataA, esm_IOType ioTypeA) {
        // The outcome is ignored: a damaged map may raise or still work, as long as the program
        // survives loading and applying it.
        errorOf([&] {
          ebs_ObjectRef ref;
          readFrom(dataA, ref, ioTypeA);
          ref.object<ets_VectorMap>().map(floatVec({1, 2, 3, 4, 5, 6}));
        });
      });
}

}  // namespace

FACE_NAMESPACE_END
