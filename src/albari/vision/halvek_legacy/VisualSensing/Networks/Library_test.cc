/*
 * Pins down which classes vin_create makes for the ids between 0x432000 and 0x432026, as one
 * string of names. The comparison is exact, so the order of the names and the blank behind each
 * one count too. A class that is added to the creator, removed or moved needs the same change
 * here.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Library.h"

#include <gmock/gmock.h>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/test_create.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/test_library.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(NetworksLibraryTest, CreatesItsClasses) {
  // Both features are expected only in builds that do not define FACE_NAMESPACE, so a change to
  // this list has to hold with and without it.
  EXPECT_EQ(
      createdClasses(&vin_create, 0x432000, 0x432026),
      "vin_ImageSize vin_Region vin_Image vin_ImageArr vin_NetStack "
      "vin_BiasedFermiLayer vin_BiasedTanhLayer vin_BundledConvLayer "
      "vin_BundledConvPoolFwdLayer vin_BundledMaxPoolLayer "
      "vin_BundledNormLayer vin_ClinActLayer vin_FullLayer vin_RlinActLayer "
      "vin_TanhLayer "
#ifndef FACE_NAMESPACE
      "vin_Feature "
#endif
      "vin_Int8Image vin_Int8ImageArr vin_Int8NetStack vin_BiasedTanhInt8Layer "
      "vin_BundledConvInt8Layer vin_BundledConvPoolInt8Layer "
      "vin_BundledMaxPoolInt8Layer vin_BundledNormInt8Layer "
      "vin_ClinActInt8Layer vin_FullInt8Layer "
#ifndef FACE_NAMESPACE
      "vin_Int8Feature "
#endif
      "vin_RlinActInt8Layer vin_TanhInt8Layer vin_NetTracer vin_TracerSequence "
      "vin_TileMergeScanTracer vin_TileMergeScanInt8Tracer vin_Int8NetDetector "
      "vin_HmsTracer vin_HmsTileMergeScanInt8Tracer ");
}

}  // namespace

FACE_NAMESPACE_END
