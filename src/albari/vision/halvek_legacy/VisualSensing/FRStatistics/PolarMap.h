#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_POLARMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_POLARMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

// Tells the direction of a vector from its length, or puts them together again.
// Polar vectors hold an angle between -pi/2 and pi/2 for each dimension but the
// last two, one between -pi and pi, and the length: (3, -4) is (2.498, 5).
class vfs_PolarMap : public ebs_TmplRecord<vfs_PolarMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_PolarMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("to polar = ", selfA.toPolar);
  }

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  bool toPolar = true;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_POLARMAP_H_
