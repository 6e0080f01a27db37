#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_VECMAPS_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_VECMAPS_H_

#include "albari/vision/halvek_legacy/VisualSensing/Operators/VecMapping.h"

FACE_NAMESPACE_BEGIN

// Maps of vectors, for module files to put together. What each does stands at
// its mapping.

// Changes nothing. Files have only its name.
class vop_IdentityVecMap : public ets_VectorMap {
 public:
  FACE_CLASS_ID(vop_IdentityVecMap)

  ebs_Object& operator=(const ebs_Object& objectA) override;
  ets_FloatVec map(const ets_FloatVec& inVecA) const override;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;
};

class vop_ScaleVecMap : public vop_TmplVecMap<vop_ScaleVecMap, vop_Scaling> {
 public:
  FACE_CLASS_ID(vop_ScaleVecMap)
};

class vop_AddVecMap : public vop_TmplVecMap<vop_AddVecMap, vop_Addition> {
 public:
  FACE_CLASS_ID(vop_AddVecMap)
};

class vop_L2NormVecMap
    : public vop_TmplVecMap<vop_L2NormVecMap, vop_UnitLength> {
 public:
  FACE_CLASS_ID(vop_L2NormVecMap)
};

class vop_SubVecMap : public vop_TmplVecMap<vop_SubVecMap, vop_Section> {
 public:
  FACE_CLASS_ID(vop_SubVecMap)
};

class vop_PairAvgVecMap
    : public vop_TmplVecMap<vop_PairAvgVecMap, vop_PairMeans> {
 public:
  FACE_CLASS_ID(vop_PairAvgVecMap)
};

class vop_PrjVecMap : public vop_TmplPrjVecMap<vop_PrjVecMap> {
 public:
  FACE_CLASS_ID(vop_PrjVecMap)
};

// To 1, all elements and all their products: (a, b) becomes
// (1, a, aa, ab, b, bb).
class vop_SquVecMap : public ebs_TmplRecord<vop_SquVecMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vop_SquVecMap)

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;
};

// The same with products of three behind those of two that they begin with.
class vop_CubVecMap : public ebs_TmplRecord<vop_CubVecMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vop_CubVecMap)

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;
};

class vop_VecMapArrChnVecMap
    : public vop_TmplArrVecMap<vop_VecMapArrChnVecMap, vop_MapChain> {
 public:
  FACE_CLASS_ID(vop_VecMapArrChnVecMap)

  // Takes a collection of maps, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
};

class vop_VecMapPrlArrVecMap
    : public vop_TmplArrVecMap<vop_VecMapPrlArrVecMap, vop_ParallelMaps> {
 public:
  FACE_CLASS_ID(vop_VecMapPrlArrVecMap)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_VECMAPS_H_
