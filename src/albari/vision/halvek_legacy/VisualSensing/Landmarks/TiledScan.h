#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TILEDSCAN_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TILEDSCAN_H_

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledDetector.h"

FACE_NAMESPACE_BEGIN

// What a tiled detector does with a frame. Fills in at least one detection.
void vlf_scanTiles(const vlf_TiledSettings& settingsA,
                   const vlf_TiledFrame& frameA, const eim_Image& imageA,
                   const ets_IntRect& regionA, vde_DetInfoArr& infoArrA);

// The square of the distance between two faces that were found: their positions
// count in units of their size.
float vlf_faceDistance(const vlf_Hit& hit1A, const vlf_Hit& hit2A);

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_TILEDSCAN_H_
