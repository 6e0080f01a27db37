#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_IMAGETRAFOFVC_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_IMAGETRAFOFVC_H_

#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/ModelFvc.h"

FACE_NAMESPACE_BEGIN

// Has another creator describe the face in a transformed image.
class vfv_ImageTrafoCueModelFvc
    : public ebs_TmplRecord<vfv_ImageTrafoCueModelFvc, vfv_CueModelFvc> {
 public:
  FACE_CLASS_ID(vfv_ImageTrafoCueModelFvc)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("image trafo = ", selfA.imageTrafo);
    visitA("fvc =         ", selfA.fvc);
  }

  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;
  // Of the other creator, which needs to have one.
  const vfv_CueModel& cueModel() const override;
  void setCueModel(const vfv_CueModel& modelA) override;

  ebs_ObjectRef imageTrafo;  // If any.
  ebs_ObjectRef fvc;
};

// Describes a face by cues in an image that a transform has prepared. They are
// either fixed to its pixels, or mapped there from a reference graph.
class vfv_ImageTrafoFvc : public vfv_ModelFvc {
 public:
  // Returns how sure the features are.
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  ebs_ObjectRef imageTrafo;      // If any.
  bool symmetrizeModel = false;  // Joins each cue with its mirror image.
  // These change the features of each cue, tell how sure they are, and change
  // them all together.
  ebs_ObjectRef localVectorMap;
  ebs_ObjectRef confMap;
  ebs_ObjectRef globalVectorMap;

  // For mapped cues: the graph, the size it gets, and the node from which they
  // count, if any.
  ebs_ObjectRef refGraph;
  vde_RefDistance refDistance;
  int32 originId = -1;

  // For patches: turns them into features. Cues may have maps of their own.
  ebs_ObjectRef localImgVecMap;

 protected:
  virtual bool isMapped() const = 0;
  virtual ets_FloatVec featuresOf(const vfv_CueInfo& cueA,
                                  const eim_ByteImage& imageA) const = 0;

  ets_FloatVec jetOf(const vfv_CueInfo& cueA,
                     const eim_ByteImage& imageA) const;
  // These turn with the cue.
  ets_FloatVec patchOf(const vfv_CueInfo& cueA,
                       const eim_ByteImage& imageA) const;

 private:
  // From the reference graph to the landmarks.
  ege_RBFMap2D fitReference(const egp_SpatialGraph& graphA,
                            const char* functionA) const;
};

enum vfv_CuePlace { vfv_FIXED, vfv_MAPPED };
enum vfv_CueKind { vfv_GABOR, vfv_PATCH };

template <typename Self, vfv_CuePlace Place, vfv_CueKind Kind>
class vfv_TmplImageTrafoFvc : public ebs_TmplRecord<Self, vfv_ImageTrafoFvc> {
 public:
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Record, typename Visitor>
  static void forFields(Record& selfA, const Visitor& visitA) {
    visitA("image trafo =       ", selfA.imageTrafo);
    if constexpr (Place == vfv_MAPPED) {
      visitA("ref graph =         ", selfA.refGraph);
      visitA("ref distance =      ", selfA.refDistance);
      visitA("origin id =         ", selfA.originId);
    }
    visitA("cue model =         ", selfA.model);
    visitA("symmetrize model =  ", selfA.symmetrizeModel);
    if constexpr (Kind == vfv_PATCH) {
      visitA("local img vec map = ", selfA.localImgVecMap);
    }
    visitA("local vector map =  ", selfA.localVectorMap);
    visitA("conf map =          ", selfA.confMap);
    visitA("global vector map = ", selfA.globalVectorMap);
  }

 protected:
  bool isMapped() const override { return Place == vfv_MAPPED; }
  ets_FloatVec featuresOf(const vfv_CueInfo& cueA,
                          const eim_ByteImage& imageA) const override {
    return Kind == vfv_PATCH ? this->patchOf(cueA, imageA)
                             : this->jetOf(cueA, imageA);
  }
};

class vfv_ImageTrafoFixedGaborFvc
    : public vfv_TmplImageTrafoFvc<vfv_ImageTrafoFixedGaborFvc, vfv_FIXED,
                                   vfv_GABOR> {
 public:
  FACE_CLASS_ID(vfv_ImageTrafoFixedGaborFvc)
};

class vfv_ImageTrafoFixedPatchFvc
    : public vfv_TmplImageTrafoFvc<vfv_ImageTrafoFixedPatchFvc, vfv_FIXED,
                                   vfv_PATCH> {
 public:
  FACE_CLASS_ID(vfv_ImageTrafoFixedPatchFvc)
};

class vfv_ImageTrafoMappedGaborFvc
    : public vfv_TmplImageTrafoFvc<vfv_ImageTrafoMappedGaborFvc, vfv_MAPPED,
                                   vfv_GABOR> {
 public:
  FACE_CLASS_ID(vfv_ImageTrafoMappedGaborFvc)
};

class vfv_ImageTrafoMappedPatchFvc
    : public vfv_TmplImageTrafoFvc<vfv_ImageTrafoMappedPatchFvc, vfv_MAPPED,
                                   vfv_PATCH> {
 public:
  FACE_CLASS_ID(vfv_ImageTrafoMappedPatchFvc)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_IMAGETRAFOFVC_H_
