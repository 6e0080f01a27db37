/*
 * Slides a window over the bits of an image that may be halved. Each phase cuts the image from
 * another starting pixel, halves it and builds the bits anew in createBitImage(), so windows at
 * every pixel are seen although one phase covers only every 1 << scaleExp of them. The region is
 * kept in pixels of the full image and applied again for each phase.
 */
#include "albari/vision/halvek_legacy/VisualSensing/BitDetector/LocalScanner.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"

FACE_NAMESPACE_BEGIN

void vbf_LocalScanner::assign(const eim_ByteImage& imageA,
                              const vbf_BitParam& bitParamA) {
  constexpr char kFunction[] =
      "void vbf_LocalScanner::assign( const eim_ByteImage& imageA, const "
      "vbf_BitParam& bitParamA )";
  constexpr int32 kMaxExp = 15;
  requirePatch(kFunction);
  if (scaleExp < 0 || scaleExp > kMaxExp) {
    throw ert_Error("%s:\n scale exp must be from 0 to 15", kFunction);
  }
  imageE = imageA;
  bitParamE = bitParamA;
  phaseE = ets_Int2DVec(0, 0);
  regionE = ets_IntRect(0, 0, imageA.width(), imageA.height());
  createBitImage();
}

void vbf_LocalScanner::bitParam(const vbf_BitParam& bitParamA) {
  if (bitParamE != bitParamA) {
    bitParamE = bitParamA;
    createBitImage();
  }
  reset();
}

void vbf_LocalScanner::region(const ets_IntRect& regionA) {
  regionE = regionA;
  // Shifting rounds down: with one halving, 16 to 31 becomes 8 to 15.
  useArea({regionA.vecMin.x >> scaleExp, regionA.vecMin.y >> scaleExp,
           regionA.vecMax.x >> scaleExp, regionA.vecMax.y >> scaleExp});
}

bool vbf_LocalScanner::nextPhase() {
  const int32 count = 1 << scaleExp;
  // The phase stays at its end, so further calls return false too. With one halving the phases are
  // (0, 0), (1, 0), (0, 1) and (1, 1).
  if (phaseE.y == count) return false;
  if (++phaseE.x == count) {
    phaseE.x = 0;
    if (++phaseE.y == count) return false;
  }
  createBitImage();
  return true;
}

void vbf_LocalScanner::createBitImage() {
  constexpr char kFunction[] = "void vbf_LocalScanner::createBitImage() const";
  if (scaleExp > 0) {
    halvedE.copy(imageE, ets_IntRect(phaseE.x, phaseE.y, imageE.width(),
                                     imageE.height()));
    for (int32 i = 0; i < scaleExp; ++i) eim_halve(halvedE);
  }
  const eim_ByteImage& image = scaleExp > 0 ? halvedE : imageE;
  bitParamE.requireFits(image.width(), image.height(), kFunction,
                        "image is too small");
  bitsE.create(image, bitParamE);
  useWholeImage();
  region(regionE);
}

void vbf_LocalScanner::goTo(int32 xA, int32 yA) {
  constexpr char kFunction[] =
      "void vbf_LocalScanner::goTo( int32 xA, int32 yA ) const";
  // The upper bound itself is out: an area from 0 to 10 with a patch of 8 allows only 0 and 1.
  if (xA < areaE.vecMin.x || xA >= areaE.vecMax.x - patchWidth) {
    throw ert_Error("%s:\nxA out of range", kFunction);
  }
  if (yA != yE && (yA < areaE.vecMin.y || yA >= areaE.vecMax.y - patchHeight)) {
    throw ert_Error("%s:\nyA out of range", kFunction);
  }
  moveTo(xA, yA);
}

// An index counts pixels of the halved image. With one halving and phase (1, 0), column 9 and row
// 9 give (19, 18).
ets_Float2DVec vbf_LocalScanner::position(int32 indexA) const {
  const int32 x = indexA % bitsE.width();
  const int32 y = indexA / bitsE.width();
  return ets_Float2DVec(
      ets_Int2DVec((x << scaleExp) + phaseE.x, (y << scaleExp) + phaseE.y));
}

FACE_NAMESPACE_END
