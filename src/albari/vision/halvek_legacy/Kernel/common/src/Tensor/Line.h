#ifndef ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_LINE_H_
#define ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_LINE_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/TmplArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/Vec2D.h"

FACE_NAMESPACE_BEGIN

// The endless line of the points start + t * direction. A plain value without a
// header in streams.
class ets_Line {
 public:
  ets_Line() = default;
  ets_Line(const ets_Double2DVec& startA, const ets_Double2DVec& directionA)
      : start(startA), direction(directionA) {}
  virtual ~ets_Line() = default;
  ets_Line(const ets_Line&) = default;
  ets_Line& operator=(const ets_Line&) = default;

  virtual const ebs_ClassId& classId() const;
  virtual esm_OutStream& write(esm_OutStream& outA) const;
  virtual esm_InStream& read(esm_InStream& inA);

  void set(const ets_Double2DVec& startA, const ets_Double2DVec& directionA) {
    *this = ets_Line(startA, directionA);
  }

  // The t of this line where it meets the other; of parallel lines the largest
  // float.
  double intersect(const ets_Line& lineA) const;

  ets_Double2DVec start;
  ets_Double2DVec direction;
};

using ets_LineArr = ert_TmplArr<ets_Line>;

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_KERNEL_COMMON_SRC_TENSOR_LINE_H_
