#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_DETECTION_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_DETECTION_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectKeySet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Alt2D.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/FloatMat.h"

FACE_NAMESPACE_BEGIN

// Where detectors saw the nodes of a face in an image, and how sure they are.
// Nodes may have been seen several times, or never.
//
// Each time has a precision, which is the inverse of a covariance matrix: that
// of x, of x with y, and of y. An index is a place among the ids.
class vtp_Detection : public ebs_TmplRecord<vtp_Detection> {
 public:
  FACE_CLASS_ID(vtp_Detection)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id arr =     ", selfA.idArr);
    visitA("det arr =    ", selfA.detArr);
    visitA("detections = ", selfA.detections);
    visitA("positions =  ", selfA.positions);
  }

  vtp_Detection() = default;
  explicit vtp_Detection(const ebs_IntArr& idsA) { ids(idsA); }

  // Raises unless there is one list for each id, of whole detections.
  esm_InStream& read(esm_InStream& inA) override;

  // Begins with nothing seen of these nodes.
  void ids(const ebs_IntArr& idsA);
  // Begins with the nodes of a graph as they lie there, all with the same
  // standard deviation. 0 stands for one without end.
  void set(const ebs_IntArr& idsA, const egp_SpatialGraph& graphA,
           float stdDevA);
  // Keeps the ids.
  void clear();
  // All of one node, if there is any.
  void remove(int32 idA);

  void add(int32 indexA, float xA, float yA, float pxxA, float pxyA,
           float pyyA);
  // Leaves out what has a singular covariance.
  void addCovariance(int32 indexA, float xA, float yA, float cxxA, float cxyA,
                     float cyyA);
  // What another one saw of these nodes.
  void merge(const vtp_Detection& detectionA);

  // The mean of all places where nodes were seen, or the origin.
  ets_Float2DVec center() const;
  void map(const ets_Float2DAlt& altA);
  // As in an image of that width whose left and right change places.
  void mirror(int32 widthA);
  // Replaces the ids that the map has.
  void relabel(const ebs_ObjectISet& mapA);

  // For least squares over all nodes: x, y and z of each, one after the other.
  void addPrecision(ets_FloatMat& matA) const;
  void addWeightedPositions(ets_FloatVec& vecA) const;
  // The same with the mean precision of x and y, each coordinate by itself.
  void addIsotropicWeights(ets_FloatMat& matA) const;
  void isotropicPositions(ets_FloatVec& xVecA, ets_FloatVec& yVecA) const;

  ebs_IntArr idArr;
  // For each node a list of five numbers each time: x, y and the precision.
  ets_FloatVecArr detArr;
  int32 detections = 0;  // In all lists together.
  int32 positions = 0;   // How many lists are not empty.

 private:
  template <typename Function>
  void forEach(const Function& functionA) const;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TOPOLOGY_DETECTION_H_
