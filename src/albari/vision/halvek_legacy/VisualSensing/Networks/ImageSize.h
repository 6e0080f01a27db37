#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_IMAGESIZE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_IMAGESIZE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec2D.h"

FACE_NAMESPACE_BEGIN

// A place in a map of numbers: its column and row.
using vin_Offset = ets_Int2DVec;

// The size of a map, or of a window in it. All values that a place has stand
// side by side, and each is a column.
class vin_ImageSize : public ebs_TmplRecord<vin_ImageSize> {
 public:
  FACE_CLASS_ID(vin_ImageSize)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("w = ", selfA.w);
    visitA("h = ", selfA.h);
  }

  vin_ImageSize() = default;
  vin_ImageSize(int32 wA, int32 hA) : w(wA), h(hA) {}

  bool is(int64 wA, int64 hA) const { return w == wA && h == hA; }

  int32 w = 0;
  int32 h = 0;
};

// A window. Files may hold it; nothing uses it.
class vin_Region : public ebs_TmplRecord<vin_Region> {
 public:
  FACE_CLASS_ID(vin_Region)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("offset = ", selfA.offset);
    visitA("size =   ", selfA.size);
  }

  vin_Offset offset;
  vin_ImageSize size;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_NETWORKS_IMAGESIZE_H_
