#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_MODELMANAGER_MODELSIMMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_MODELMANAGER_MODELSIMMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/ClusterSizeMap.h"

FACE_NAMESPACE_BEGIN

// Makes similarities to models of all sizes comparable, and back. This one
// leaves them as they are.
class vmm_ModelSimMap : public ebs_TmplInterface<vmm_ModelSimMap> {
 public:
  FACE_CLASS_ID(vmm_ModelSimMap)

  virtual double map(double simA, double) const { return simA; }
  virtual double inverseMap(double valueA, double) const { return valueA; }
};

// Expects more of larger models, by the logarithm of their size.
class vmm_LogSizeSimMap
    : public ebs_TmplRecord<vmm_LogSizeSimMap, vmm_ModelSimMap> {
 public:
  FACE_CLASS_ID(vmm_LogSizeSimMap)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("cluster size cap = ", selfA.sizeMap.clusterSizeCap);
    visitA("a =                ", selfA.sizeMap.a);
    visitA("b =                ", selfA.sizeMap.b);
    visitA("t min =            ", selfA.sizeMap.tMin);
    visitA("t max =            ", selfA.sizeMap.tMax);
  }

  // Raises, with all written, if the map is inconsistent. The first values are.
  esm_OutStream& write(esm_OutStream& outA) const override;

  double map(double simA, double sizeA) const override {
    return sizeMap.map(simA, sizeA);
  }
  double inverseMap(double valueA, double sizeA) const override {
    return sizeMap.inverseMap(valueA, sizeA);
  }

  vfr_ClusterSizeMap sizeMap;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_MODELMANAGER_MODELSIMMAP_H_
