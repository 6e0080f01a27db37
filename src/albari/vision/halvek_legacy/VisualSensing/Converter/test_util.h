/*
 * Gives the converter tests a common start: vfx_initLib is handed to startBeforeTests, and a small
 * carrier is built with a grey image, a graph of one node and, on request, colour planes.
 */
#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_UTIL_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_UTIL_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/API/CommonDCR.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/UVByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_creators.h"

FACE_NAMESPACE_BEGIN

inline testing::Environment* const converterLibrary =
    startBeforeTests(&vfx_initLib);

// Approved. Of 32 x 24 pixels, with a landmark at x = 5.
inline epi_CommonDCR faceCarrier(bool inColorA) {
  epi_CommonDCR carrier;
  // The carrier holds its objects by id, so the next line reaches this same image to fill it.
  carrier.set<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).size(32, 24);
  carrier.object<eim_ByteImage>(epi_MAIN_BYTE_IMAGE).fill(100);
  if (inColorA) {
    // Has the size of the grey image, but its pixels are not filled here.
    carrier.set<eim_UVByteImage>(epi_MAIN_UV_IMAGE).size(32, 24);
  }
  carrier.set<egp_SpatialGraph>(epi_MAIN_SPATIAL_GRAPH).addNode(0, {5, 6, 0});
  carrier.setTopFlag(true);
  return carrier;
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CONVERTER_TEST_UTIL_H_
