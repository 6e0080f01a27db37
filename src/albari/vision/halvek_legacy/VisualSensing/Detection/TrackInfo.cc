/*
 * Includes its header and defines nothing of its own.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Detection/TrackInfo.h"

FACE_NAMESPACE_BEGIN

FACE_NAMESPACE_END
