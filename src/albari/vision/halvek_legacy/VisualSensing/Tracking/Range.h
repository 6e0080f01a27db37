#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_RANGE_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_RANGE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"

FACE_NAMESPACE_BEGIN

// An interval. Where a setting from 0 to 1 chooses a value, 0 gives the largest
// and 1 the smallest. Text files may write "[ 0.2, 0.8 ]".
class vtr_Range : public ebs_TmplRecord<vtr_Range> {
 public:
  FACE_CLASS_ID(vtr_Range)
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("min = ", selfA.min);
    visitA("max = ", selfA.max);
  }

  vtr_Range() = default;
  vtr_Range(float minA, float maxA) : min(minA), max(maxA) {}

  esm_InStream& read(esm_InStream& inA) override;

  float at(float settingA) const { return max + (min - max) * settingA; }
  float extent() const { return max - min; }

  float min = 0;
  float max = 0;
};

// Reads version and fields of records whose binary data has the version twice
// where it is 1.00.
template <typename Record>
void vtr_readFields(Record& recordA, esm_InStream& inA) {
  const ebs_ClassId& classId = Record::staticClassId();
  const int32 version = ebs_version(inA, classId, Record::kRecord);
  if (version == 100 && !inA.isText()) {
    ebs_version(inA, classId, Record::kRecord);
  }
  Record::forFields(recordA, ebs_FieldReader{inA, version});
}

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_TRACKING_RANGE_H_
