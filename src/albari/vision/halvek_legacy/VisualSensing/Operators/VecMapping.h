#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_VECMAPPING_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_VECMAPPING_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatVec.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/VectorMap.h"

FACE_NAMESPACE_BEGIN

// What maps of vectors do. Two families of classes do the same, since files
// name either: the operators, and those of quantised templates. So a mapping
// has the fields and the work, and a class adds its name:
//
//   class vop_ScaleVecMap
//       : public vop_TmplVecMap<vop_ScaleVecMap, vop_Scaling> {
//    public:
//     FACE_CLASS_ID(vop_ScaleVecMap)
//   };
//
// A mapping that fails says so in the name of the class.
template <typename Self, typename Mapping>
class vop_TmplVecMap : public ebs_TmplRecord<Self, ets_VectorMap>,
                       public Mapping {
 public:
  using Mapping::forFields;
  using Mapping::kRecord;

  ets_FloatVec map(const ets_FloatVec& inVecA) const override {
    return Mapping::image(inVecA, Self::staticClassId().name);
  }
  const ets_VectorMap& map(const ets_FloatVec& inVecA,
                           ets_FloatVec& outVecA) const override {
    outVecA = map(inVecA);
    return *this;
  }
};

// The base of mappings, for those that have no fields.
struct vop_Mapping {
  static constexpr ebs_RecordTraits kRecord{100};
  template <typename Self, typename Visitor>
  static void forFields(Self&, const Visitor&) {}
};

struct vop_Scaling : vop_Mapping {
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("factor = ", selfA.factor);
  }
  ets_FloatVec image(const ets_FloatVec& vecA, const char*) const {
    return vecA * factor;
  }

  float factor = 1;
};

struct vop_Addition : vop_Mapping {
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec = ", selfA.vec);
  }
  ets_FloatVec image(const ets_FloatVec& vecA, const char*) const {
    return vecA + vec;
  }

  ets_FloatVec vec;
};

// To length 1. What has next to none stays as it is.
struct vop_UnitLength : vop_Mapping {
  ets_FloatVec image(const ets_FloatVec& vecA, const char* classNameA) const;
};

// Some elements in a row. Raises if the vector does not have them all.
struct vop_Section : vop_Mapping {
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("offs = ", selfA.offs);
    visitA("size = ", selfA.size);
  }
  ets_FloatVec image(const ets_FloatVec& vecA, const char* classNameA) const;

  int32 offs = 0;
  int32 size = -1;  // -1 for all that follow.
};

// The means of elements that lie offs apart. The vector is seen as blocks of so
// many elements, of which the first belongs to the second, the third to the
// fourth, and so on.
struct vop_PairMeans : vop_Mapping {
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("offs = ", selfA.offs);
    visitA("phs avg = ", selfA.areAngles, 101);
  }
  ets_FloatVec image(const ets_FloatVec& vecA, const char* classNameA) const;

  int32 offs = -1;         // -1 for half of the vector.
  bool areAngles = false;  // In radians, whose mean lies on the shorter way.
};

// Takes the part of a vector out of it that lies in a sub-space.
struct vop_Projection : vop_Mapping {
  static constexpr ebs_RecordTraits kRecord{101};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("sub space =      ", selfA.subSpace);
    visitA("into sub space = ", selfA.isInside);
    visitA("adj vec =        ", selfA.offset);
  }
  // Old files also have the number of dimensions.
  static void readDimension(esm_InStream& inA, const char* classNameA);
  ets_FloatVec image(const ets_FloatVec& vecA, const char* classNameA) const;

  ebs_ObjectRef subSpace;  // An ets_FloatMat or ets_CompactMat of unit rows.
  // Vectors already lie in the sub-space and stay as they are. Without one,
  // they become 0.
  bool isInside = true;
  ets_FloatVec offset;  // Added at the end, if there is one.
};

template <typename Self>
class vop_TmplPrjVecMap : public vop_TmplVecMap<Self, vop_Projection> {
 public:
  esm_InStream& read(esm_InStream& inA) override {
    ets_VectorMap::read(inA);
    const int32 version =
        ebs_version(inA, Self::staticClassId(), Self::kRecord);
    this->forFields(*this, ebs_FieldReader{inA, version});
    if (version < 101) this->readDimension(inA, Self::staticClassId().name);
    return inA;
  }
};

// One map after the other. None changes nothing.
struct vop_MapChain : vop_Mapping {
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("vec map arr = ", selfA.maps);
  }
  // Old text has them without the label.
  void readMaps(esm_InStream& inA);
  ets_FloatVec image(const ets_FloatVec& vecA, const char* classNameA) const;

  ebs_ObjectArr maps;
};

// The results of all maps, one behind the other.
struct vop_ParallelMaps : vop_MapChain {
  ets_FloatVec image(const ets_FloatVec& vecA, const char* classNameA) const;
};

template <typename Self, typename Mapping>
class vop_TmplArrVecMap : public vop_TmplVecMap<Self, Mapping> {
 public:
  void collectivate() override { this->maps.collectivate(); }
  esm_InStream& read(esm_InStream& inA) override {
    ets_VectorMap::read(inA);
    ebs_version(inA, Self::staticClassId(), Self::kRecord);
    this->readMaps(inA);
    return inA;
  }
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_VECMAPPING_H_
