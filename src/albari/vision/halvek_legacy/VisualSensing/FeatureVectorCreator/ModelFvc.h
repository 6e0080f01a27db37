#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_MODELFVC_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_MODELFVC_H_

#include <string>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Geometry/RBFMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/CueModel.h"
#include "albari/vision/halvek_legacy/VisualSensing/FeatureVectorCreator/CueView.h"

FACE_NAMESPACE_BEGIN

// What creators have in common that look for the cues of a model.
class vfv_ModelFvc : public vfv_CueModelFvc {
 public:
  const vfv_CueModel& cueModel() const override {
    return model.object<vfv_CueModel>();
  }
  void setCueModel(const vfv_CueModel& modelA) override { model.set(modelA); }

  ebs_ObjectRef model;

 protected:
  // For errors, since the class of the creator stands in it.
  std::string processSignature() const;
  // All cues, in pairs each with its mirror image at a vertical line behind it.
  std::vector<vfv_CueInfo> cues(const char* functionA, bool inPairsA,
                                float xCenterA = 0) const;
};

// A face, prepared to look for cues in it.
struct vfv_SeenFace {
  // Of an image, a model in space, and where its nodes are in the image.
  vfv_SeenFace(const eim_ByteImage& imageA, egp_SpatialGraph modelA,
               const egp_SpatialGraph& graphA, bool equalizeA);

  vfv_CueView view(const vfv_CueInfo& cueA, float maxDepthAngleA = 180) const {
    return vfv_CueView(cueA, pose, map, maxDepthAngleA);
  }
  // How far the cue faces the camera, from -1 to 1.
  float frontality(const vfv_CueInfo& cueA) const {
    return -pose.mat.mapVec(cueA.surface).normalize().z;
  }

  eim_ByteImage image;
  ets_Float3DAlt pose;  // Takes the model close to the image,
  ege_RBFMap2D map;     // and this one all the way.
};

// Compares a face with a reference graph, about whose centre the cues count.
class vfv_RefGraphFvc : public vfv_ModelFvc {
 public:
  float process(const eim_Image& imageA, const egp_SpatialGraph& graphA,
                ets_FloatVec& vecA) const override;

  ebs_ObjectRef refGraph;
  float eyeDistance = 0;  // That it gets, in the unit of the cues.
  bool histEqualization = false;
  ebs_ObjectRef vectorMap;  // What changes the features, if anything.

 protected:
  virtual std::vector<vfv_CueInfo> usedCues(const char* functionA) const = 0;
  virtual ets_FloatVec features(
      const eim_ByteImage& imageA, const egp_SpatialGraph& graphA,
      const egp_SpatialGraph& refGraphA,
      const std::vector<vfv_CueInfo>& cuesA) const = 0;
};

// Sees the face as large as the reference, in its depth but upright, and takes
// each cue together with its mirror image: the more a side faces the camera,
// the more it counts.
class vfv_PairFvc : public vfv_RefGraphFvc {
 public:
  vfv_PairFvc() {
    eyeDistance = 50;
    histEqualization = true;
  }

  float border = 0;           // Around the cues.
  float maxDepthAngle = 200;  // See vfv_CueView.
  float weightExp = 1;  // How much it matters which side faces the camera.

 protected:
  std::vector<vfv_CueInfo> usedCues(const char* functionA) const override {
    return cues(functionA, true);
  }
  ets_FloatVec features(const eim_ByteImage& imageA,
                        const egp_SpatialGraph& graphA,
                        const egp_SpatialGraph& refGraphA,
                        const std::vector<vfv_CueInfo>& cuesA) const override;
  virtual ets_FloatVec featuresOf(const vfv_CueInfo& cueA,
                                  const vfv_CueView& viewA,
                                  const eim_ByteImage& imageA) const = 0;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_FEATUREVECTORCREATOR_MODELFVC_H_
