#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_LANDMARKSEARCH_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_LANDMARKSEARCH_H_

#include <functional>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/FloatArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectRef.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/ByteImage.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/LandmarkTable.h"

FACE_NAMESPACE_BEGIN

struct vbs_Landmark {
  // So many pixels around the place where it should be.
  ets_IntRect around(int32 widthA, int32 heightA) const;

  ets_Float2DVec start;  // Where it should be, and where it is.
  ets_Float2DVec found;
  float confidence = 0;
  bool isDetected = false;
};

// Places landmarks one by one: turns the face upright, looks around the place
// where each should be, and bends the reference graph to what was found.
// Landmarks that were hard to see go with the others.
struct vbs_LandmarkSearch : vbs_LandmarkTable {
  // Looks for all of them in the upright face.
  using Look = std::function<void(const eim_ByteImage& faceA,
                                  std::vector<vbs_Landmark>& landmarksA)>;

  // Returns them in the order of the scan nodes. Around each, the function sees
  // so many pixels in all. Both graphs may be the same. The signature is for
  // errors.
  std::vector<vbs_Landmark> place(const eim_ByteImage& imageA,
                                  const egp_SpatialGraph& inGraphA,
                                  int32 widthA, int32 heightA,
                                  const Look& lookA,
                                  egp_SpatialGraph& outGraphA,
                                  const char* signatureA) const;
  // How a face that was placed is turned, by the angles that the features are
  // for, in degrees.
  ets_Float3DMat poseOf(const egp_SpatialGraph& faceA,
                        const ets_Float3DVec& anglesA) const;
  // The share of those that were seen, less if these were hard to see. Also
  // tells how sure it is of each.
  static float confidence(const std::vector<vbs_Landmark>& landmarksA,
                          ebs_FloatArr& activitiesA);

  bool interpolatedWarping = true;  // See eim_filterWarp, as for the next one.
  float warpScaleThreshold = 2;
  ebs_ObjectRef refGraph;  // An egp_SpatialGraph: the upright face.
  // How far a landmark may lie from where the others say. Negative for any.
  float outlierDistance = -1;
  bool resetUndetectedPositions = false;  // Or else leave them out.
  bool keepInputNodes = false;  // Also those that the reference graph lacks.
  ebs_ObjectRef shapeMap;       // An egp_SpatialMap for the result, or none.

 protected:
  // Whether outliers come last, or where their confidence puts them.
  bool doubtsOutliersE = false;

 private:
  // What the features look at. All but the map counts in its pixels.
  struct UprightFace {
    eim_ByteImage image;
    ets_Float2DAlt fromPicture;
    egp_SpatialGraph shape;  // The reference graph, bent to the face.
    ege_Cluster2D starts;    // Where the landmarks should be.
  };

  UprightFace turnUpright(const eim_ByteImage& imageA,
                          const egp_SpatialGraph& graphA, int32 widthA,
                          int32 heightA) const;
  void dropOutliers(std::vector<vbs_Landmark>& landmarksA) const;
  std::vector<vbs_Landmark> reliable(
      std::vector<vbs_Landmark> landmarksA) const;
  egp_SpatialGraph mapped(const egp_SpatialGraph& graphA,
                          const char* signatureA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CASCADE_LANDMARKSEARCH_H_
