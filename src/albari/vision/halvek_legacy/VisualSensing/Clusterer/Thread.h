#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_THREAD_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_THREAD_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// Clusterers work in the thread that calls them. Files of others may hold these
// two, which say how they would have shared the work.

class vcr_Thread : public ebs_TmplRecord<vcr_Thread> {
 public:
  FACE_CLASS_ID(vcr_Thread)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("id =        ", selfA.id);
    visitA("pool size = ", selfA.poolSize);
  }

  int32 id = 0;
  int32 poolSize = 0;
};

class vcr_ThreadPool : public ebs_TmplRecord<vcr_ThreadPool> {
 public:
  FACE_CLASS_ID(vcr_ThreadPool)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_CLUSTERER_THREAD_H_
