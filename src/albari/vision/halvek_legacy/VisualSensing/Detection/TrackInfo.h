#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TRACKINFO_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TRACKINFO_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/InfoArr.h"

FACE_NAMESPACE_BEGIN

// A face that a tracker follows, in one frame.
class vde_TrackInfo : public ebs_TmplRecord<vde_TrackInfo> {
 public:
  FACE_CLASS_ID(vde_TrackInfo)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("graph = ", selfA.graph);
    visitA("id =    ", selfA.id);
    visitA("conf = ", selfA.conf);
  }

  egp_SpatialGraph graph;  // With the pose of the head.
  int32 id = 0;            // The same in all frames.
  float conf = 0;
};

class vde_TrackInfoArr
    : public vde_TmplInfoArr<vde_TrackInfoArr, vde_TrackInfo> {
 public:
  FACE_CLASS_ID(vde_TrackInfoArr)
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_DETECTION_TRACKINFO_H_
