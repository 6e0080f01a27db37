/*
 * Checks which classes vqc_create() makes over two ranges of ids, and how some vector maps treat
 * sections and offsets at the limits of a vector.
 */
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/Library.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/VecMaps.h"
#include "albari/vision/halvek_legacy/VisualSensing/QuantumCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

TEST(LibraryTest, CreatesItsClasses) {
  // Relators without weights cannot be read again.
  EXPECT_EQ(createdClasses(&vqc_create, 0x423000, 0x423002),
            "vqc_Converter vqc_Cue ");
  // The id 0x423003, between the two ranges, is not tried.
  EXPECT_EQ(createdClasses(&vqc_create, 0x423004, 0x423010),
            "vqc_Quantizer vqc_VecMapArrChnVecMap vqc_VecMapPrlArrVecMap "
            "vqc_SubVecMap vqc_PrjVecMap vqc_L2NormVecMap vqc_PairAvgVecMap "
            "vqc_AddVecMap vqc_ScaleVecMap vqc_IdentityVecMap "
            "vqc_Fd2AbsVecMap vqc_CueCreator vqc_AdvancedCue ");
}

// Their mappings are tested with the operators.
TEST(VecMapsTest, DifferFromTheOperators) {
  EXPECT_EQ(written(vqc_IdentityVecMap()), "vqc_IdentityVecMap 1.00\n");
  ets_FloatVec vec;
  for (const float element : {1.f, 2.f, 3.f, 4.f}) vec.append(element);
  EXPECT_THAT(vqc_IdentityVecMap().map(vec), ElementsAre(1, 2, 3, 4));
  vqc_SubVecMap section;
  // Ten elements are asked for from element 1 on, but three are left: the section is cut to 2, 3,
  // 4.
  section.offs = 1;
  section.size = 10;
  EXPECT_THAT(section.map(vec), ElementsAre(2, 3, 4));
  // Beginning behind the four elements gives an empty vector and no error.
  section.offs = 5;
  section.size = -1;
  EXPECT_EQ(section.map(vec).size(), 0);
  vqc_PairAvgVecMap means;
  // An offset of 0 is refused. The message calls the field offsE.
  means.offs = 0;
  EXPECT_THAT(errorOf([&] { means.map(vec); }),
              HasSubstr("const ets_VectorMap& vqc_PairAvgVecMap::map( const "
                        "ets_FloatVec& inVecA, ets_FloatVec& outVecA ) "
                        "const:\noffsE == 0"));
}

}  // namespace

FACE_NAMESPACE_END
