/*
 * Moves a way point to a new position and clears its results, but raises an error while its object
 * stack still holds anything.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/WayPoint.h"

FACE_NAMESPACE_BEGIN

void vlf_WayPoint::reset(const ets_Float2DVec& posA) {
  if (objectStack.size() > 0) {
    throw ert_Error(
        "void vlf_WayPoint::reset( const ets_Float2DVec& posA ):\nattempting "
        "to reset while objects are on stack");
  }
  pos = posA;
  activity = 0;
  stage = 0;
  status = 0;
  confidence = 0;
}

FACE_NAMESPACE_END
