/*
 * Chooses a transform class by the kind of cue and the precision, creates it by name and sets its
 * parameters. Where FACE_NAMESPACE is defined, the result is an empty pointer for any arguments,
 * so callers have to check it.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CreateTrafo.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Jet.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/Trafo.h"

FACE_NAMESPACE_BEGIN

#ifdef FACE_NAMESPACE

ebs_ObjectPtr egc_createTrafo(const ebs_ClassId&, const egc_GaborParam&,
                              int32) {
  return {};
}

#else

ebs_ObjectPtr egc_createTrafo(const ebs_ClassId& cueCidA,
                              const egc_GaborParam& gaborParamA,
                              int32 precisionA) {
  constexpr const char* kAbsTrafos[] = {"egc_AbsPyrTrf", "egc_AbsHomTrf",
                                        "egc_AbsPyrTrf", "egc_APhSpcTrf"};
  constexpr const char* kAPhTrafos[] = {"egc_APhPyrTrf", "egc_APhHomTrf",
                                        "egc_APhSpcTrf", "egc_APhSpcTrf"};
  const bool isAbs = cueCidA.isDerivedFrom(egc_AbsCue::staticClassId());
  if (!isAbs && !cueCidA.isDerivedFrom(egc_APhCue::staticClassId())) {
    throw ert_Error(
        "ebs_ObjectPtr egc_createTrafo( const ebs_ClassId& cueCidA, const "
        "egc_GaborParam& gaborParamA, int32 precisionA ): cannot create trfo "
        "object for cue '%s' ",
        cueCidA.name);
  }
  // -1 and 7 both become column 3, which also keeps the index inside the tables.
  const int32 column = precisionA >= 0 && precisionA <= 2 ? precisionA : 3;
  ebs_ObjectPtr object;
  object.create(ebs_classId((isAbs ? kAbsTrafos : kAPhTrafos)[column]));
  // Casting to a reference raises std::bad_cast if the named class is not a transform.
  auto& trafo = dynamic_cast<egc_Trafo&>(*object);
  trafo.setGaborParam(gaborParamA);
  // For egc_AbsCue, precisions 0 and 2 name the same class, and only this setting tells them
  // apart.
  trafo.setSubPixelPrecision(precisionA == 2);
  return object;
}

#endif

FACE_NAMESPACE_END
