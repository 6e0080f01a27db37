/*
 * Lets a tracker override only the settings it has: the setters here ignore their arguments and
 * return false, by which a caller can tell that nothing changed.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Tracker.h"

FACE_NAMESPACE_BEGIN

bool vde_Tracker::setRegion(const ets_IntRect&) { return false; }

bool vde_Tracker::setRange(float, float) { return false; }

bool vde_Tracker::setRollRange(float, float) { return false; }

bool vde_Tracker::setPanRange(float, float) { return false; }

bool vde_Tracker::setTiltRange(float, float) { return false; }

bool vde_Tracker::setSensitivity(float) { return false; }

bool vde_Tracker::setConfThresh(float) { return false; }

bool vde_Tracker::setHwResult(const void*) { return false; }

bool vde_Tracker::setEnsembleSsdDetector(bool) { return false; }

bool vde_Tracker::setSmoothness(float) { return false; }

bool vde_Tracker::setQuality(float) { return false; }

bool vde_Tracker::setMaxObjects(float) { return false; }

// Returns nothing, so a caller does not learn whether the tracker took the data.
void vde_Tracker::setSharedData(ebs_Object*) {}

void vde_Tracker::releaseSharedData(ebs_Object*) {}

FACE_NAMESPACE_END
