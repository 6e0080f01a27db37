#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_SPLITMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_SPLITMAP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

// The features of a face are often many short vectors in one. These maps take
// them apart, so that each part can have its own map. Slices that reach out of
// a vector raise.

class vfs_IdentityMap : public ebs_TmplRecord<vfs_IdentityMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_IdentityMap)

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;
};

// A slice of the vector.
class vfs_SubVecMap : public ebs_TmplRecord<vfs_SubVecMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_SubVecMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("offset = ", selfA.offset);
    visitA("size =   ", selfA.size);
  }

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  int32 offset = 0;
  int32 size = -1;  // -1 for all that follows.
};

// Adds a vector.
class vfs_TransVecMap : public ebs_TmplRecord<vfs_TransVecMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_TransVecMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec = ", selfA.vec);
  }

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  ets_FloatVec vec;
};

// Maps two slices, which may overlap, and puts what they become one after the
// other. A slice without a map is left out.
class vfs_SplitMap : public ebs_TmplRecord<vfs_SplitMap, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_SplitMap)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("offs 1 = ", selfA.offset1);
    visitA("size 1 = ", selfA.size1);
    visitA("offs 2 = ", selfA.offset2);
    visitA("size 2 = ", selfA.size2);
    visitA("map 1 = ", selfA.map1);
    visitA("map 2 = ", selfA.map2);
  }

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  int32 offset1 = 0;
  int32 size1 = 0;
  int32 offset2 = 0;
  int32 size2 = 0;
  ebs_ObjectRef map1;
  ebs_ObjectRef map2;
};

// The same for any number of slices, which follow one another and fill the
// vector. Each needs its element among the maps, which may be empty.
class vfs_LocalMapArr : public ebs_TmplRecord<vfs_LocalMapArr, ets_VectorMap> {
 public:
  FACE_CLASS_ID(vfs_LocalMapArr)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("size arr = ", selfA.sizeArr);
    visitA("map arr =  ", selfA.mapArr);
  }
  void free() override;

  using ets_VectorMap::map;
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override;

  ebs_IntArr sizeArr;
  ebs_ObjectArr mapArr;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FRSTATISTICS_SPLITMAP_H_
