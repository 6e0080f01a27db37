#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CLUSTERING_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CLUSTERING_H_

#include <vector>

#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/ClustererCache.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/SimCache.h"

FACE_NAMESPACE_BEGIN

// The records that each one is similar to. Those whose rows are not in memory
// are measured again each time.
struct vcr_Neighbours {
  float thr = 0;                           // Similarities are above it.
  std::vector<const vcr_IdxSimArr*> rows;  // Of the first records.
  ebs_ObjectPtr owner;                     // Of the rows.
  // Whether short lists spare the look at all records for the next one, at the
  // price of another order between equals. Without them, the first one counts.
  bool useShortLists = false;
};

// Puts the records of a base into clusters. Seeds are sown where most records
// are similar to each other; then always that record joins which is most
// similar to one in a cluster. Records that repel each other never meet.
class vcr_Clustering {
 public:
  // Similarities above maxSimThrA are those of copies, and say less.
  vcr_Clustering(const vcr_Neighbours& neighboursA, float maxSimThrA,
                 vcr_CueInfoBase& baseA);

  // Makes clusters of records that have none. Returns how many.
  int32 create();
  // Adds records that have none to those that there are.
  void assign();
  // For each cluster, the record most similar to its others; -1 if it has none.
  // Nothing if there are records without a cluster.
  std::vector<int32> centres();

 private:
  using Order = std::vector<int32>;  // Of records, by index.

  // Calls functionA( index, sim ) for each neighbour that is wanted, in the
  // order of their indices.
  template <typename Wanted, typename Function>
  void forNeighbours(int32 indexA, const Wanted& wantedA,
                     const Function& functionA) const;
  float weight(float simA) const;

  void findBestNeighbours();
  void sow(Order& orderA);
  void sowFromList(Order& orderA);
  int32 findDensest(Order& leftA) const;
  void plant(int32 indexA, int32 clusterA);
  void grow(Order& orderA);
  void growInOrder(Order& orderA);
  void growFromList(const Order& orderA);
  bool offer(int32 indexA, int32 placedA, float simA);
  // Calls joinedA( index, sim ) for those that accept.
  template <typename Function>
  void offerToNeighbours(int32 placedA, const Function& joinedA);
  void joinBestPlaced(int32 indexA);
  void evictRivals(int32 placedA);
  void joinBestNeighbours(const Order& orderA);
  int32 renumber();

  const vcr_Neighbours& neighboursE;
  const float maxSimThrE;
  vcr_CueInfoBase& baseE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CLUSTERING_H_
