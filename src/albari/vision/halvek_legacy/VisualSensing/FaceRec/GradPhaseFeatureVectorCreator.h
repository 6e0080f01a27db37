#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_GRADPHASEFEATUREVECTORCREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_GRADPHASEFEATUREVECTORCREATOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/JetCreator.h"

FACE_NAMESPACE_BEGIN

// Describes a face by how phases change around its nodes. From a node to each
// point of a ring, the phase of a wavelet turns by as much as its wave does on
// that way, and by a rest, which tells of the face. The vector has these rests
// in radians: node by node, level by level, point by point.
class vfr_GradPhaseFeatureVectorCreator
    : public ebs_TmplRecord<vfr_GradPhaseFeatureVectorCreator, vfr_JetCreator> {
 public:
  FACE_CLASS_ID(vfr_GradPhaseFeatureVectorCreator)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("gabor param =            ", selfA.gaborParam);
    visitA("ref graph =              ", selfA.refGraph);
    visitA("filter bit =             ", selfA.filterBit);
    visitA("mirror bit =             ", selfA.mirrorBit);
    visitA("eye distance =           ", selfA.eyeDistance);
    visitA("work width =             ", selfA.workWidth);
    visitA("background suppression = ", selfA.backgroundSuppression, 102);
    visitA("hist equalization =      ", selfA.histEqualization);
    visitA("radius =                 ", selfA.radius);
    visitA("displacements =          ", selfA.displacements);
    visitA("triangles =              ", selfA.triangles, 101);
    visitA("vector map =             ", selfA.vectorMap);
  }

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  float radius = 0;         // Of the ring, in wavelengths.
  int32 displacements = 0;  // How many points are on the ring.
  bool triangles = false;   // Also from each point to the one before it.

 private:
  struct Level;

  void addRests(const Level& levelA, const ets_Float2DVec& nodeA,
                bool isMirroredA, ets_FloatVec& vecA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_GRADPHASEFEATUREVECTORCREATOR_H_
