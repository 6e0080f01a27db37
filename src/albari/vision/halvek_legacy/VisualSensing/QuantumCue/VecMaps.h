#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_VECMAPS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_VECMAPS_H_

#include "albari/vision/halvek_legacy/VisualSensing/Operators/Fd2AbsVecMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Operators/VecMapping.h"

FACE_NAMESPACE_BEGIN

// What files of quantisers name to prepare vectors. The operators have the same
// maps under other names.

struct vqc_Identity : vop_Mapping {
  ets_FloatVec image(const ets_FloatVec& vecA, const char*) const {
    return vecA;
  }
};

class vqc_IdentityVecMap
    : public vop_TmplVecMap<vqc_IdentityVecMap, vqc_Identity> {
 public:
  FACE_CLASS_ID(vqc_IdentityVecMap)
};

class vqc_ScaleVecMap : public vop_TmplVecMap<vqc_ScaleVecMap, vop_Scaling> {
 public:
  FACE_CLASS_ID(vqc_ScaleVecMap)
};

class vqc_AddVecMap : public vop_TmplVecMap<vqc_AddVecMap, vop_Addition> {
 public:
  FACE_CLASS_ID(vqc_AddVecMap)
};

class vqc_L2NormVecMap
    : public vop_TmplVecMap<vqc_L2NormVecMap, vop_UnitLength> {
 public:
  FACE_CLASS_ID(vqc_L2NormVecMap)
};

// Of the section, what the vector has.
struct vqc_Section : vop_Section {
  ets_FloatVec image(const ets_FloatVec& vecA, const char*) const {
    return vecA.part(size == -1 ? vecA.size() : size, offs);
  }
};

class vqc_SubVecMap : public vop_TmplVecMap<vqc_SubVecMap, vqc_Section> {
 public:
  FACE_CLASS_ID(vqc_SubVecMap)
};

class vqc_PairAvgVecMap
    : public vop_TmplVecMap<vqc_PairAvgVecMap, vop_PairMeans> {
 public:
  FACE_CLASS_ID(vqc_PairAvgVecMap)
};

class vqc_PrjVecMap : public vop_TmplPrjVecMap<vqc_PrjVecMap> {
 public:
  FACE_CLASS_ID(vqc_PrjVecMap)
};

class vqc_Fd2AbsVecMap : public vop_TmplFd2AbsVecMap<vqc_Fd2AbsVecMap> {
 public:
  FACE_CLASS_ID(vqc_Fd2AbsVecMap)
};

class vqc_VecMapArrChnVecMap
    : public vop_TmplArrVecMap<vqc_VecMapArrChnVecMap, vop_MapChain> {
 public:
  FACE_CLASS_ID(vqc_VecMapArrChnVecMap)
};

class vqc_VecMapPrlArrVecMap
    : public vop_TmplArrVecMap<vqc_VecMapPrlArrVecMap, vop_ParallelMaps> {
 public:
  FACE_CLASS_ID(vqc_VecMapPrlArrVecMap)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_QUANTUMCUE_VECMAPS_H_
