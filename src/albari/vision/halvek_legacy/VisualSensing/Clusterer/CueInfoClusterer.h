#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CUEINFOCLUSTERER_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CUEINFOCLUSTERER_H_

#include <atomic>

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Clusterer.h"
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/Clustering.h"

FACE_NAMESPACE_BEGIN

enum vcr_ClusterFunction : int32 { vcr_CREATE, vcr_ASSIGN, vcr_MERGE };

// Such as "createClusters".
const char* vcr_name(vcr_ClusterFunction functionA);
// The pairs that do not matter to it.
vcr_PairFilter vcr_pairFilter(vcr_ClusterFunction functionA);

// What a const operation tells about itself afterwards. Copies don't get it.
template <typename Value>
struct vcr_LastValue {
  vcr_LastValue() = default;
  vcr_LastValue(const vcr_LastValue&) {}
  vcr_LastValue& operator=(const vcr_LastValue&) { return *this; }

  std::atomic<Value> value{0};
};

// What the clusterers of this folder have in common: all but where they get the
// similarities from.
class vcr_CueInfoClusterer : public evc_Clusterer {
 public:
  int32 threads() const override { return threadCount; }
  void setThreads(int32 threadsA) override { threadCount = threadsA; }
  int64 memoryUsage() const override { return cacheBytesE.value; }

  // Left to the fallback clusterer.
  int32 createClusterSubSet(const ebs_ObjectCollection& cueArrA,
                            const evc_Relator& relatorA, int32 countA,
                            ebs_IntArr& indexArrA) const override;

  // Return how many clusters are new, how many cues have found one, and how
  // many clusters are gone. -1 if the similarities can't be had.
  bool hasCueInfoSupport() const override { return true; }
  int32 createClusters(const evc_Relator& relatorA, float thrA,
                       evc_CueInfoArr& cueInfoArrA) const override;
  int32 assignClusters(const evc_Relator& relatorA, float thrA,
                       evc_CueInfoArr& cueInfoArrA) const override;
  int32 mergeClusters(const evc_Relator& relatorA, float thrA,
                      evc_CueInfoArr& cueInfoArrA) const override;
  using evc_Clusterer::assignClusters;
  using evc_Clusterer::createClusters;

  // The same in a base, where the first one makes all clusters anew. The last
  // two return 0 when they are done.
  int32 createClusters(float thrA, vcr_CueInfoBase& cueInfoBaseA) const;
  int32 assignClusters(float thrA, vcr_CueInfoBase& cueInfoBaseA) const;
  int32 mergeClusters(float thrA, vcr_CueInfoBase& cueInfoBaseA) const;

  float minSimThr = 0.7f;   // For callers who name no threshold.
  float maxSimThr = 0.98f;  // Above it are copies.
  int32 threadCount = 0;    // Only noted: there is one.
  ebs_ObjectRef cache;      // Settings for the one to use. May be empty.
  ebs_ObjectRef fallbackClusterer;

 protected:
  // Finds the pairs above neighboursA.thr. Returns false if that can't be done.
  virtual bool findNeighbours(vcr_ClusterFunction functionA,
                              const vcr_CueInfoBase& cueInfoBaseA,
                              vcr_Neighbours& neighboursA) const = 0;

  // The example in the cache reference. Null if there is none; raises if it is
  // one of another class.
  template <typename Cache>
  const Cache* cacheSettings(const ebs_String& functionA) const {
    const ebs_Object* const object = cache.object();
    const Cache* const settings = object ? ebs_cast<Cache>(*object) : nullptr;
    if (object != nullptr && settings == nullptr) {
      throw ert_Error("%s:\ninvalid cache object (%s)", functionA.c_str(),
                      object->classId().name);
    }
    return settings;
  }

  // Of the last operation.
  mutable vcr_LastValue<int64> cacheBytesE;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_CUEINFOCLUSTERER_H_
