#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_PATCHSIZE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_PATCHSIZE_H_

#include <cstdlib>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"

FACE_NAMESPACE_BEGIN

// The size of an image patch in pixels, for each family of detectors. Text may
// be short: "( 24, 32 )". Self is the class derived from this one, which lists
// the fields.
template <typename Self>
class vbs_TmplPatchSize : public ebs_TmplRecord<Self> {
 public:
  vbs_TmplPatchSize() = default;
  vbs_TmplPatchSize(int32 widthA, int32 heightA)
      : width(widthA), height(heightA) {}

  esm_InStream& read(esm_InStream& inA) override {
    if (inA.isText() && inA.accept("(")) {
      inA >> width;
      inA.expect(",");
      inA >> height;
      inA.expect(")");
    } else {
      ebs_TmplRecord<Self>::read(inA);
    }
    // Some sizes may be -1.
    if (std::abs(int64{width}) > eim_MAX_SIDE ||
        std::abs(int64{height}) > eim_MAX_SIDE) {
      inA.raiseParseError("%i x %i is no size of a patch", width, height);
    }
    return inA;
  }

  int32 width = 0;
  int32 height = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_PATCHSIZE_H_
