#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_KERNELMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_KERNELMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVecArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// Blend several maps, each of which is right for some kind of faces. Their
// weights depend on the vector itself. Before both, other maps may prepare it,
// one for the weights and one for the maps that are blended.

// Each local map counts as much as the vector resembles its reference vector.
class vfs_KernelMap : public ebs_TmplRecord<vfs_KernelMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_KernelMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec arr =    ", selfA.vecArr);
    visitA("kernel arr = ", selfA.kernelArr);
    visitA("map arr = ", selfA.mapArr);
    visitA("spheric = ", selfA.spheric);
    visitA("additive = ", selfA.additive);
    visitA("main pre map =   ", selfA.mainPreMap);
    visitA("weight pre map = ", selfA.weightPreMap);
    visitA("fixed map =      ", selfA.fixedMap);
    visitA("fixed weight =   ", selfA.fixedWeight);
    visitA("bypass weight = ", selfA.bypassWeight);
  }
  void free() override;

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  ets_FloatVecArr vecArr;   // The reference vector of each local map.
  ebs_ObjectArr kernelArr;  // What compares them. The last one serves the rest.
  ebs_ObjectArr mapArr;     // The local maps.
  bool spheric = false;     // Whether all has length 1, but for the bypass.
  bool additive = true;     // Whether parts are added, or follow one another.
  ebs_ObjectRef mainPreMap;
  ebs_ObjectRef weightPreMap;
  ebs_ObjectRef fixedMap;  // One more map, which always counts the same.
  float fixedWeight = 1;
  // Of the vector as it is; from 0 down it is left out.
  float bypassWeight = 0;

 private:
  ets_FloatVec localWeights(const ets_FloatVec& vecA) const;
};

// How much the vector resembles another one.
class vfs_KernelScalarMap
    : public ebs_TmplRecord<vfs_KernelScalarMap, ets_ScalarMap> {
 public:
  FACE_CLASS_ID(vfs_KernelScalarMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("kernel = ", selfA.kernel);
    visitA("vec =    ", selfA.vec);
  }

  float map(const ets_FloatVec& inVecA) const override;

  ebs_ObjectRef kernel;
  ets_FloatVec vec;
};

// One map with the weight that a scalar map gives, the other with the rest
// to 1.
class vfs_BiMap : public ebs_TmplRecord<vfs_BiMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_BiMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("scalar map = ", selfA.scalarMap);
    visitA("map Q =      ", selfA.mapQ);
    visitA("map R =      ", selfA.mapR);
    visitA("weight pre map = ", selfA.weightPreMap);
    visitA("main pre map =   ", selfA.mainPreMap);
  }
  // Keeps the maps that prepare the vector.
  void free() override;

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  ebs_ObjectRef scalarMap;
  ebs_ObjectRef mapQ;
  ebs_ObjectRef mapR;
  ebs_ObjectRef weightPreMap;
  ebs_ObjectRef mainPreMap;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_KERNELMAP_H_
