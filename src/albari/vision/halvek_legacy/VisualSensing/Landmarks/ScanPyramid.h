#ifndef ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SCANPYRAMID_H_
#define ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SCANPYRAMID_H_

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Patch.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/PatchSize.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Scaling.h"

FACE_NAMESPACE_BEGIN

// How an image is searched with a window of fixed size.
struct vlf_ScanSettings {
  vlf_PatchSize patchSize;  // Of the window.
  float scaleStep = 0;      // From one size to the next; above 1.
  int32 borderWidth = 0;    // Of grey about the image, in pixels of each size.
  int32 borderHeight = 0;   // Below 32.
  float borderSoftening = 0;            // How much of the image fades into it.
  bool useBorderInEffMaxScale = false;  // Whether faces may reach into it.
  int32 sectionHeight = 0;  // How many rows to sum up at a time; 0 for any.
};

// An image in falling sizes, with a border, over which a window moves:
//
//   vlf_ScanPyramid pyramid(settings, image, 1, -1);
//   do {
//     for (int32 y = 0; y <= pyramid.maxY(); ++y) {
//       pyramid.provideRows(y, y);
//       for (int32 x = 0; x <= pyramid.maxX(); ++x) look(pyramid.patch(x, y));
//     }
//   } while (pyramid.nextScale());
class vlf_ScanPyramid {
 public:
  // A scale is how many pixels of the image become one. Negative for as large
  // as the image allows. Raises for settings that lead nowhere, in the name of
  // the class that searches.
  vlf_ScanPyramid(const vlf_ScanSettings& settingsA, eim_ByteImage imageA,
                  float minScaleA, float maxScaleA,
                  const char* searcherA = "vlf_ScanPyramid");

  // False if there is none.
  bool nextScale();
  float scale() const { return scaleE; }
  // The last place for the window. Negative if there is none.
  int32 maxX() const { return imageE.width() - settingsE.patchSize.width; }
  int32 maxY() const { return imageE.height() - settingsE.patchSize.height; }

  // For windows from one place to another. Only from the top down.
  void provideRows(int32 firstA, int32 lastA);
  vlf_Patch patch(int32 xA, int32 yA) const;
  // Where the window's corner is in the image.
  ets_Float2DVec corner(const vlf_Patch& patchA) const;

 private:
  void makeImage();
  void sumRows(int32 firstA, int32 endA);

  const vlf_ScanSettings& settingsE;
  const char* searcherE;
  vlf_ImagePyramid baseE;
  float scaleE;
  float maxScaleE;
  eim_ByteImage imageE;  // In its size, with border.
  vlf_IntegralImages sumsE;
  int32 firstRowE = 0;  // Of the image, at which the sums begin,
  int32 endRowE = 0;    // and at which they end.
};

FACE_NAMESPACE_END

#endif  // ALBARI_VISION_HALVEK_LEGACY_VISUALSENSING_LANDMARKS_SCANPYRAMID_H_
