#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/Settings.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(SettingsTest, StoresNamesInTextAndNumbersInBinaryData) {
  EXPECT_EQ(readFrom<vfr_SimNorm>("vfr_SIM_NORM_RMS"), vfr_SIM_NORM_RMS);
  EXPECT_EQ(written(vfr_SIM_NORM_RMS), "vfr_SIM_NORM_RMS");
  EXPECT_EQ(written(vfr_ABS_PHS_INTERL), "vfr_ABS_PHS_INTERL");
  EXPECT_EQ(vfr_cmplVecDataType("vfr_PHS_ONLY"), vfr_PHS_ONLY);
  EXPECT_EQ(vfr_groupSimType("vfr_GS_MED"), vfr_GS_MED);
  const std::string binary = written(vfr_GS_RMC, esm_IO_BINARY);
  EXPECT_EQ(binary, std::string("\2\0\0\0", 4));
  EXPECT_EQ(readFrom<vfr_GroupSimType>(binary, esm_IO_BINARY), vfr_GS_RMC);
}

TEST(SettingsTest, RefusesOtherNamesAndValues) {
  EXPECT_THAT(errorOf([] { vfr_simNorm("vfr_sim_norm_rms"); }),
              HasSubstr("vfr_SimNorm vfr_simNorm( const char* nameA ): could "
                        "not parse 'vfr_sim_norm_rms'"));
  const auto beyond = static_cast<vfr_CmplVecDataType>(4);
  EXPECT_THAT(errorOf([&] { written(beyond); }),
              HasSubstr("unhandled type value '4'"));
  EXPECT_EQ(written(beyond, esm_IO_BINARY), std::string("\4\0\0\0", 4));
}

}  // namespace

FACE_NAMESPACE_END
