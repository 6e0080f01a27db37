#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_HIGHRESFEATUREVECTORCREATOR_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_HIGHRESFEATUREVECTORCREATOR_H_

#include "albari/vision/halvek_legacy/VisualSensing/FaceRec/FeatureVectorCreator.h"

FACE_NAMESPACE_BEGIN

// Describes the fine texture of a face by the spectra of patches around some of
// its nodes: the magnitudes of a band of frequencies, each times its frequency.
// How much that counts depends on how the texture fades towards high
// frequencies, which tells sharp pictures from others.
class vfr_HighResFeatureVectorCreator
    : public ebs_TmplRecord<vfr_HighResFeatureVectorCreator,
                            vfr_FeatureVectorCreator> {
 public:
  FACE_CLASS_ID(vfr_HighResFeatureVectorCreator)
  static constexpr ebs_RecordTraits kRecord{102};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("ref graph =    ", selfA.refGraph);
    visitA("eye distance = ", selfA.eyeDistance);
    visitA("patch width =  ", selfA.patchWidth);
    visitA("patch bit =    ", selfA.patchBit);
    visitA("warp image =   ", selfA.warpImage, 102);
    visitA("f min =        ", selfA.fMin);
    visitA("f max =        ", selfA.fMax);
    visitA("normalize vector = ", selfA.normalizeVector);
    visitA("vector map =       ", selfA.vectorMap);
    visitA("frq profile vec =   ", selfA.frqProfile, 101);
    visitA("conf fermi factor = ", selfA.confFermiFactor, 101);
  }

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  // How many numbers describe a patch.
  int32 bandSize() const;

  ebs_ObjectRef refGraph;  // An egp_SpatialGraph.
  float eyeDistance = 100;
  int32 patchWidth = 32;  // In pixels: a power of two, at least 8.
  int32 patchBit = 12;    // The group of nodes with patches; -1 for all.
  // Whether the face is bent to the reference, or the reference to the face.
  bool warpImage = true;
  float fMin = 0.5f;  // The band, in radians per pixel.
  float fMax = 1.5f;
  bool normalizeVector = true;  // To length 1.
  ebs_ObjectRef vectorMap;      // An ets_VectorMap, or none.
  // How strong each range of frequencies is in sharp pictures. Without it, all
  // count the same.
  ets_FloatVec frqProfile;
  float confFermiFactor = 1;  // How much that decides.

 private:
  struct Face;
  struct Profile;

  Face align(const eim_ByteImage& imageA, const egp_SpatialGraph& graphA) const;
  template <typename Visitor>
  void forFrequencies(const Visitor& visitA) const;
  bool isInBand(float distanceA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FACEREC_HIGHRESFEATUREVECTORCREATOR_H_
