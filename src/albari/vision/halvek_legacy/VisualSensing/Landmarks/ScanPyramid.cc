/*
 * Shrinks an image step by step, puts a grey border around each size, and keeps sums over a band
 * of its rows for a window that moves across it. The constructor checks the settings and makes the
 * first size; nextScale() replaces it with a smaller one and starts the sums afresh. On each size,
 * provideRows() has to come before patch(), which only computes pointers into the pixels and sums.
 * These pointers hold until the next call of provideRows() or nextScale(). The settings and the
 * searcher's name are not copied and must outlive the pyramid.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/ScanPyramid.h"

#include <algorithm>
#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Limits.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Border.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/ScaleStep.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr uint8 kGrey = 128;

// The largest scale at which the window fits.
float limit(int32 sizeA, int32 windowA, int32 borderA, bool useBorderA) {
  // The extra pixel makes up for the one that scaling loses at the far edge: 100 pixels and a
  // window of 24 give 100 / 25 = 4, and at scale 4 the image is 24 wide. If the border counts, at
  // least half the window must still fit on the image.
  const int32 needed = useBorderA
                           ? std::max(windowA - 2 * borderA + 1, windowA / 2)
                           : windowA + 1;
  return static_cast<float>(sizeA) / static_cast<float>(std::max(needed, 1));
}

}  // namespace

vlf_ScanPyramid::vlf_ScanPyramid(const vlf_ScanSettings& settingsA,
                                 eim_ByteImage imageA, float minScaleA,
                                 float maxScaleA, const char* searcherA)
    : settingsE(settingsA),
      searcherE(searcherA),
      baseE(std::move(imageA)),
      scaleE(minScaleA) {
  constexpr ert_Require require{"vlf_ScanPyramid"};
  const vlf_PatchSize window = settingsE.patchSize;
  require(window.width > 0 && window.height > 0, "patch size is empty");
  require(std::max(window.width, window.height) <= eim_MAX_SIDE,
          "no image has room for the patch");
  require(minScaleA > 0, "smallest scale must be above 0");
  require(settingsE.sectionHeight >= 0, "section height is negative");
  require(settingsE.borderWidth >= 0 && settingsE.borderWidth <= eim_MAX_SIDE,
          "no image has room for the border");
  require(settingsE.borderHeight >= 0, "border height is negative");
  if (settingsE.borderHeight >= 32) {
    throw ert_Error("void %s::createWorkImage() const:\n borderHeightE >= 32",
                    searcherE);
  }
  require(settingsE.borderSoftening >= 0 && settingsE.borderSoftening <= 1,
          "border softening must be from 0 to 1");
  // Has to be done before makeImage(), which may halve baseE and so change its size.
  maxScaleE =
      std::min(limit(baseE.width(), window.width, settingsE.borderWidth,
                     settingsE.useBorderInEffMaxScale),
               limit(baseE.height(), window.height, settingsE.borderHeight,
                     settingsE.useBorderInEffMaxScale));
  if (maxScaleA >= 0) maxScaleE = std::min(maxScaleE, maxScaleA);
  // The first size is made even if minScaleA is above the limit, which only nextScale() looks at.
  // If the window has no room then, maxX() or maxY() is negative.
  makeImage();
}

bool vlf_ScanPyramid::nextScale() {
  const float next = scaleE * settingsE.scaleStep;
  if (next >= maxScaleE) return false;
  constexpr ert_Require require{"vlf_ScanPyramid"};
  // A step of 1 or less would never reach the limit, and the pyramid cannot go back to smaller
  // scales. The step is checked only if another size is due.
  require(settingsE.scaleStep >= vbs_MIN_SCALE_STEP,
          "scale step must be at least 1.01");
  scaleE = next;
  makeImage();
  return true;
}

void vlf_ScanPyramid::makeImage() {
  eim_ByteImage scaled;
  baseE.scale(scaleE, scaled);
  const int32 width = settingsE.borderWidth;
  const int32 height = settingsE.borderHeight;
  imageE.size(scaled.width() + 2 * width, scaled.height() + 2 * height);
  imageE.fill(kGrey);
  if (scaled.pixelCount() > 0) imageE.copy(width, height, scaled);
  if (settingsE.borderSoftening > 0 && scaled.width() > 1 &&
      scaled.height() > 1) {
    vbs_softenBorder(
        {imageE.data, 1, imageE.width(), imageE.width(), imageE.height()},
        {width, height, width + scaled.width(), height + scaled.height()},
        settingsE.borderSoftening);
  }

  // The sums have one column and one row more than the image, for what lies left of and above it.
  // This first row of zeros is what the others build on.
  for (ert_TmplArr<uint32>* const sums : {&sumsE.sums, &sumsE.sqSums}) {
    sums->size(imageE.width() + 1, false);
    sums->fill(0);
  }
  firstRowE = endRowE = 0;
}

void vlf_ScanPyramid::provideRows(int32 firstA, int32 lastA) {
  // Both arguments are upper rows of windows, so the last window adds its whole height.
  const int32 count = lastA - firstA + settingsE.patchSize.height;
  const int32 end = std::min(firstA + count, imageE.height());
  // Sums of all rows take 400 MB for a photo of 50 megapixels.
  constexpr int32 kUsefulHeight = 512;
  const int32 section = settingsE.sectionHeight == 0
                            ? std::max(count, kUsefulHeight)
                            : settingsE.sectionHeight;
  if (end > endRowE && section < count) {
    const ebs_String signature =
        section < settingsE.patchSize.height
            ? ebs_format("void %s::createSectionIntImages() const", searcherE)
            : "blf_ChannelDetector_updateIntImageSection";
    throw ert_Error("%s:\nsectionHeightE (%i) too low", signature.c_str(),
                    section);
  }
  // With sections of 512 rows and a window of 24, the first call sums rows 0 to 511. Row 489 needs
  // row 512 too, so the 24 lines of sums from 489 on move to the front and the next section is
  // added below them. If firstA is past endRowE, the loop gets there section by section without a
  // gap.
  while (end > endRowE) {
    // Keeps the sums of the rows that are still needed.
    const int32 first = std::min(firstA, endRowE);
    const int64 width = imageE.width() + 1;
    for (ert_TmplArr<uint32>* const sums : {&sumsE.sums, &sumsE.sqSums}) {
      std::copy(sums->begin() + (first - firstRowE) * width,
                sums->begin() + (endRowE - firstRowE + 1) * width,
                sums->begin());
    }
    firstRowE = first;
    sumRows(endRowE, std::min(first + section, imageE.height()));
  }
}

void vlf_ScanPyramid::sumRows(int32 firstA, int32 endA) {
  const int64 width = imageE.width() + 1;
  for (ert_TmplArr<uint32>* const sums : {&sumsE.sums, &sumsE.sqSums}) {
    // The lines that provideRows() has moved must survive this, as the new rows continue from the
    // last of them.
    sums->size(static_cast<int32>((endA - firstRowE + 1) * width), true);
  }
  const int64 row = (firstA - firstRowE) * width;
  vlf_addIntegralRows(imageE.row(firstA), imageE.width(), endA - firstA,
                      sumsE.sums.data + row, sumsE.sqSums.data + row);
  endRowE = endA;
}

vlf_Patch vlf_ScanPyramid::patch(int32 xA, int32 yA) const {
  vlf_Patch patch(settingsE.patchSize.width, settingsE.patchSize.height);
  patch.imgWidth = imageE.width();
  patch.imgHeight = imageE.height();
  patch.intWidth = imageE.width() + 1;
  patch.x = xA;
  patch.y = yA;
  // Needs rows from provideRows(). Sums are counted from firstRowE, but pixels from the top of the
  // image.
  const int64 place = int64{yA - firstRowE} * patch.intWidth + xA;
  patch.pixels = &imageE.pixel(xA, yA);
  patch.sums = sumsE.sums.data + place;
  patch.sqSums = sumsE.sqSums.data + place;
  return patch;
}

ets_Float2DVec vlf_ScanPyramid::corner(const vlf_Patch& patchA) const {
  // With a border of 8 at scale 2, place 10 is 4 in the image and place 0 is -16, outside of it.
  return ets_Float2DVec(static_cast<float>(patchA.x - settingsE.borderWidth),
                        static_cast<float>(patchA.y - settingsE.borderHeight)) *
         scaleE;
}

FACE_NAMESPACE_END
