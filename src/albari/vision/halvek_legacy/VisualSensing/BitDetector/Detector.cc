/*
 * Gives both virtual process overloads a default body that reports the call as not implemented,
 * handing over the signature and the object, so a detector has to override the overload it is
 * called through.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/Detector.h"

#include "albari/vision/halvek_legacy/VisualSensing/Detection/Forwarding.h"

FACE_NAMESPACE_BEGIN

int32 vbf_Detector::process(const eim_ByteImage&, ets_Float3DVecArr&,
                            ebs_FloatArr&) const {
  vde_raiseNotImplemented(
      "int32 vbf_Detector::process( const eim_ByteImage& imageA, "
      "ets_Float3DVecArr& ulsArrA, ebs_FloatArr& actArrA ) const",
      *this);
}

int32 vbf_Detector::process(const eim_ByteImage&, const ets_Float3DVecArr&,
                            ets_Float3DVecArr&, ebs_FloatArr&) const {
  // The text lists the parameters to tell the overloads apart.
  vde_raiseNotImplemented(
      "int32 vbf_Detector::process( const eim_ByteImage& imageA, const "
      "ets_Float3DVecArr& inUlsArrA, ets_Float3DVecArr& outUlsArrA, "
      "ebs_FloatArr& outActArrA ) const",
      *this);
}

FACE_NAMESPACE_END
