#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_RIGIDFIT_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_RIGIDFIT_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Interface.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"

FACE_NAMESPACE_BEGIN

// Finds the turn in space, with a scale and a translation, that takes one face
// to another.
class egp_RigidFit : public ebs_TmplInterface<egp_RigidFit> {
 public:
  FACE_CLASS_ID(egp_RigidFit)

  virtual ets_Float3DAlt alt(const egp_SpatialGraph& srcA,
                             const egp_SpatialGraph& dstA) const = 0;
};

// By the nodes that both have. Depths can be left out, but not only those of
// the source.
class egp_StdRigidFit : public ebs_TmplRecord<egp_StdRigidFit, egp_RigidFit> {
 public:
  FACE_CLASS_ID(egp_StdRigidFit)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("limit src to xy = ", selfA.limitSrcToXY);
    visitA("limit dst to xy = ", selfA.limitDstToXY);
  }
  // Fields that are missing in text keep their value.
  esm_InStream& read(esm_InStream& inA) override;

  ets_Float3DAlt alt(const egp_SpatialGraph& srcA,
                     const egp_SpatialGraph& dstA) const override;

  bool limitSrcToXY = false;
  bool limitDstToXY = false;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_GRAPH_RIGIDFIT_H_
