#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_FD2ABSVECMAP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_FD2ABSVECMAP_H_

#include "albari/vision/halvek_legacy/VisualSensing/Operators/VecMapping.h"

FACE_NAMESPACE_BEGIN

// Describes the texture of a square patch, given row by row, whatever small
// shift it has: the magnitudes of its frequencies in a ring about 0, each times
// its distance from there, as a vector of length 1. Before, the patch fades to
// its mean outside a disc.
struct vop_RingSpectrum : vop_Mapping {
  // Text may do without the width.
  void writeFields(esm_OutStream& outA) const;
  void readFields(esm_InStream& inA);
  // Raises unless the side is a power of two from 8 on.
  ets_FloatVec image(const ets_FloatVec& vecA, const char* classNameA) const;

  int32 width = -1;  // Of the patch, -1 for any.
  // In radians per pixel. Those in one row of the patch never count.
  float fMin = 0;
  float fMax = 3.14159265f;
};

template <typename Self>
class vop_TmplFd2AbsVecMap : public vop_TmplVecMap<Self, vop_RingSpectrum> {
 public:
  esm_OutStream& write(esm_OutStream& outA) const override {
    ets_VectorMap::write(outA);
    ebs_writeVersion(outA, Self::staticClassId(), Self::kRecord);
    this->writeFields(outA);
    return outA;
  }
  esm_InStream& read(esm_InStream& inA) override {
    ets_VectorMap::read(inA);
    ebs_version(inA, Self::staticClassId(), Self::kRecord);
    this->readFields(inA);
    return inA;
  }
};

class vop_Fd2AbsVecMap : public vop_TmplFd2AbsVecMap<vop_Fd2AbsVecMap> {
 public:
  FACE_CLASS_ID(vop_Fd2AbsVecMap)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_FD2ABSVECMAP_H_
