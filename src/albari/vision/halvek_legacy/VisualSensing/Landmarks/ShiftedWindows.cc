/*
 * Cuts a face with a border out of an image once, then averages a feature's weight over the window
 * positions in that cutout. The constructor checks its arguments, lets the transform fill the
 * image, and builds the integral images on which the patch works; mean can then be called for one
 * feature after another.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ShiftedWindows.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/ImageTrafo.h"

FACE_NAMESPACE_BEGIN

vlf_ShiftedWindows::vlf_ShiftedWindows(const eim_Image& imageA,
                                       const egp_SpatialGraph& graphA,
                                       const ebs_ObjectRef& trafoA,
                                       const vlf_PatchSize& sizeA,
                                       int32 borderA, const char* functionA)
    : patchE(sizeA.width, sizeA.height) {
  const ert_Require require{functionA};
  require(ebs_cast<eim_ByteImage>(imageA) != nullptr,
          "imageA must be eim_ByteImage");
  require(bool(trafoA.ptr), "patch trafo missing");
  const auto* const trafo = ebs_cast<vde_ImageTrafo>(*trafoA.ptr);
  require(trafo != nullptr, "invalid patch trafo");
  // Computed in 64 bits so that a huge border cannot overflow before it is compared with the
  // limit. A 24 pixel patch with border 2 needs 28.
  const int64 width = sizeA.width + int64{2} * borderA;
  const int64 height = sizeA.height + int64{2} * borderA;
  require(sizeA.width > 0 && sizeA.height > 0 && borderA >= 0 &&
              std::max(width, height) <= eim_MAX_FACE_SIDE,
          "invalid patch size");
  imageE.size(static_cast<int32>(width), static_cast<int32>(height));
  trafo->process(imageA, graphA, imageE);
  require(imageE.width() == width && imageE.height() == height,
          "patch trafo gives another size");
  // Must follow the transform, since the sums are taken from the pixels it wrote.
  sumsE.build(imageE);
  static_cast<void>(patchE.setImage(imageE, sumsE));
}

float vlf_ShiftedWindows::mean(const vlf_Feature& featureA,
                               float stageBaseA) const {
  // Moves a copy, so patchE stays at the corner for the next call.
  vlf_Patch patch = patchE;
  vlf_Opinion opinion;
  float sum = 0;
  int32 count = 0;
  for (int32 y = 0; patch.moveTo(0, y); ++y) {
    do {
      sum += vlf_weigh(featureA, patch, stageBaseA, opinion);
      ++count;
    } while (patch.stepRight());
  }
  return sum / static_cast<float>(count);
}

FACE_NAMESPACE_END
