#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_PROJECTOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_PROJECTOR_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// Keep of a vector what lies in the space that other vectors span: the sum of
// (vec * basis[i]) * basis[i]. For a projection, the basis has to be
// orthonormal. Its vectors are as long as those to map; others raise.

// The rows of the matrix are the basis. Without any, all becomes empty.
class vfs_Projector : public ebs_TmplRecord<vfs_Projector, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_Projector)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("alt = ", selfA.basis);
  }

  // Takes a matrix, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  void free() override { basis.free(); }

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  ets_FloatMat basis;
};

// Weighs the parts along the basis vectors, and may keep what lies outside.
class vfs_LdpMap : public ebs_TmplRecord<vfs_LdpMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_LdpMap)
  static constexpr ebs_RecordTraits kRecord{103};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec arr =   ", selfA.basis, 102);
    visitA("diag arr =      ", selfA.weights);
    visitA("complementary = ", selfA.complementary);
    visitA("vec = ", selfA.translation, 101);
    visitA("bijective = ", selfA.bijective, 103);
  }
  esm_InStream& read(esm_InStream& inA) override;

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  ebs_ObjectArr basis;         // Float and compact vectors; others are ignored.
  ebs_FloatArr weights;        // One for each; empty for 1.
  bool complementary = false;  // Subtracts the parts from the vector.
  bool bijective = false;      // Replaces them in the vector.
  ets_FloatVec translation;    // Added to the result.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_PROJECTOR_H_
