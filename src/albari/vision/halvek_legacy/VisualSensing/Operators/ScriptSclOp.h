#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_SCRIPTSCLOP_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_SCRIPTSCLOP_H_

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Record.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/String.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"

FACE_NAMESPACE_BEGIN

// Maps x by a formula such as "1/(1+exp(-x))". It may hold numbers, x, PI,
// + - * / with brackets, and the functions abs, acos, asin, atan, cos, exp,
// log, sin, sqrt, tan, max(a, ...), min(a, ...) and pow(a, b).
class vop_ScriptSclOp
    : public ebs_TmplRecord<vop_ScriptSclOp, ets_ScalarOperator> {
 public:
  FACE_CLASS_ID(vop_ScriptSclOp)
  static constexpr ebs_RecordTraits kRecord{100, ebs_REC_BRACES};
  template <typename Self, typename Visitor>
  static void forFields(Self& selfA, const Visitor& visitA) {
    visitA("string = ", selfA.formula);
  }

  // Takes the text of an ebs_StringObj, too.
  ebs_Object& operator=(const ebs_Object& objectA) override;
  void free() override { formula.clear(); }
  // Text may have the bare formula in the braces, with comments.
  esm_InStream& read(esm_InStream& inA) override;

  // The face tracker takes products and quotients from the right, as its
  // calibration curves were made so: 8 / 4 / 2 is 4, 12 / 2 * 3 is 2.
  //
  // Raises if the formula has a mistake. Impossible operations give infinite
  // values or NaN.
  float map(float valueA) const override;

  ebs_String formula;
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_OPERATORS_SCRIPTSCLOP_H_
