/*
 * Searches an image by moving a window of one size over tiles that show the image ever smaller.
 * process() checks the settings, makes a plan and lets search() go through the scales. For each of
 * them Pyramid supplies a source, Part cuts the area into overlapping pieces, and Tile scales a
 * piece and sums it up for the scan. The tiles share the detector's memory, so one has to be
 * searched before the next is shown. The hits of all scales are merged at the end.
 */
#include "albari/vision/halvek_legacy/VisualSensing/PrecisionDetector/PrecisionDetector.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/ScaleStep.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kProcess[] =
    "int32 vcf_PrecisionDetector::process( const eim_Image& imageA, const "
    "ets_IntRect& regionA, vde_DetInfoArr& infoArrA ) const";

constexpr char kCreate[] = "void vcf_Image3C::create( .... )";

int32 roundUp(float valueA) { return ebs_roundToInt32(std::ceil(valueA)); }

// A part of the image in one size, over which the window moves.
class Tile {
 public:
  Tile(const vcf_PatchSize& patchSizeA, vcf_Image3C& imageA,
       vcf_PatchBuf& sumsA)
      : patchSizeE(patchSizeA), imageE(imageA), sumsE(sumsA) {}

  void show(const vcf_Source& sourceA, const ets_IntRect& regionA, float scaleA,
            float softeningA) {
    // Overwrites the image and the sums that earlier patches of this tile point into, so these are
    // of no use afterwards.
    placeE = imageE.create(sourceA, regionA, scaleA, softeningA);
    imageE.integrate(sumsE);
  }

  // The last place where the window still fits, itself included. It is negative if the tile is
  // smaller than the window.
  int32 maxX() const { return imageE.width - patchSizeE.width; }
  int32 maxY() const { return imageE.height - patchSizeE.height; }
  // Nothing is left to do, as show() has summed up all rows.
  void provideRows(int32, int32) const {}
  vcf_Patch patch(int32 xA, int32 yA) const {
    return {patchSizeE, xA, yA, imageE.width, imageE.height, sumsE};
  }
  ets_Float2DVec corner(const vcf_Patch& patchA) const {
    // Back to the camera's pixels: in a tile at -9 with a scale of 3, a patch at 4 starts at 3.
    return {placeE.x + patchA.x * placeE.z, placeE.y + patchA.y * placeE.z};
  }
  float scale() const { return placeE.z; }

 private:
  const vcf_PatchSize patchSizeE;
  vcf_Image3C& imageE;
  vcf_PatchBuf& sumsE;
  ets_Float3DVec placeE;
};

// Without a copy, which takes 150 MB for a photo of 50 megapixels.
template <typename Pixel>
void halveRegion(const eim_TmplImage<Pixel>& imageA, const ets_IntRect& regionA,
                 eim_TmplImage<Pixel>& halvedA) {
  // An odd last row or column is dropped: 5 rows become 2.
  halvedA.size(regionA.width() / 2, regionA.height() / 2);
  for (int32 y = 0; y < halvedA.height(); ++y) {
    const Pixel* const upper =
        imageA.row(regionA.vecMin.y + 2 * y) + regionA.vecMin.x;
    // The second row lies one row of the whole image further on, not one of the region.
    eim_halveRows(upper, upper + imageA.width(), halvedA.width(),
                  halvedA.row(y));
  }
}

// A region of the image, halved again and again as the windows grow.
class Pyramid {
 public:
  Pyramid(const eim_SegmLCByteImage& imageA, const ets_IntRect& regionA)
      : regionE(regionA), sourceE{&imageA} {}

  const vcf_Source& source(float scaleA, int32 downscaleExpA) {
    // Halves until the rest of the scaling is at most 2 to the power of downscaleExpA, or until
    // the shorter side is down to one pixel. A scale of 5 with an exponent of 0 takes three
    // halvings and leaves 5 / 8; with 1 it takes two and leaves 5 / 4. Nothing is ever undone, so
    // scales have to be asked for in rising order.
    while (std::ldexp(1.0, sourceE.halvings + downscaleExpA) < scaleA &&
           std::min(regionE.width(), regionE.height()) >> sourceE.halvings >
               1) {
      halve();
    }
    return sourceE;
  }

 private:
  void halve() {
    // Only the first step reads the camera's image, which stays as it is. Later ones halve the own
    // copy in place.
    if (sourceE.halvings == 0) {
      halveRegion(sourceE.image->yImage(), regionE, halvedE.yImage());
      halveRegion(sourceE.image->uvImage(), regionE, halvedE.uvImage());
    } else {
      eim_halve(halvedE.yImage());
      eim_halve(halvedE.uvImage());
    }
    // The copy starts at the corner of the region, so places are counted from there now. What lies
    // outside the region is no longer in it and will show as grey. The pointer leads into this
    // very object, so a copied Pyramid would look at the image of the first.
    sourceE = {&halvedE, sourceE.halvings + 1, regionE.vecMin};
  }

  const ets_IntRect regionE;
  eim_SegmLCByteImage halvedE;
  vcf_Source sourceE;
};

// One of several parts of a range, which overlap by twice the margin.
struct Part {
  Part(int32 beginA, int32 endA, int32 indexA, int32 countA, int32 marginA) {
    const int32 size = (endA - beginA) / countA;
    const int32 larger = (endA - beginA) % countA;  // Parts, by 1.
    const auto border = [&](int32 iA) {
      // The first parts take the remainder, one each. A range from 0 to 10 in 3 parts has borders
      // at 0, 4, 7 and 10; a margin of 1 makes them 0 to 5, 3 to 8 and 6 to 10. The outer ends get
      // no margin.
      return beginA + size * iA + std::min(larger, iA);
    };
    begin = border(indexA) - (indexA > 0 ? marginA : 0);
    end = border(indexA + 1) + (indexA < countA - 1 ? marginA : 0);
  }

  int32 begin, end;
};

}  // namespace

const egp_SpatialGraph& vcf_PrecisionDetector::refGraph() const {
  return graph.object<egp_SpatialGraph>();
}

bool vcf_PrecisionDetector::createGraph(const vde_DetInfo& infoA,
                                        egp_SpatialGraph& graphA) const {
  vbs_placeGraph(refGraph(), width(), height(), infoA, graphA);
  return true;
}

bool vcf_PrecisionDetector::setMaxObjects(float countA) {
  // Below 0 there is no limit.
  maxObjects = countA;
  return true;
}

// Comes before the search, which divides by some of these values and whose loop over the scales
// ends only because each step makes them larger. Comparisons with NaN are false, so NaN is refused
// too.
void vcf_PrecisionDetector::requireSound() const {
  constexpr ert_Require require{kProcess};
  constexpr int32 kMaxBorder = 1024;
  constexpr int32 kMaxExp = 6;
  require(width() > 0 && height() > 0, "patch size is empty");
  require(scaleStep >= vbs_MIN_SCALE_STEP, "scale step must be at least 1.01");
  require(refDistance > 0, "ref distance must be above 0");
  require(borderWidth >= 0 && borderWidth <= kMaxBorder && borderHeight >= 0 &&
              borderHeight <= kMaxBorder,
          "border must be from 0 to 1024");
  require(borderSoftening >= 0 && borderSoftening <= 1,
          "border softening must be from 0 to 1");
  require(splitSize > 0, "split size must be above 0");
  // Widened first, because the least int32 has no positive counterpart.
  require(std::abs(int64{downscaleExp}) <= kMaxExp,
          "downscale exp must be from -6 to 6");
}

vbs_TmplScanPlan<vcf_Feature> vcf_PrecisionDetector::plan() const {
  vbs_TmplScanPlan<vcf_Feature> plan;
  planChannels(preChannels, mainChannels, plan);
  if (plan.channels.empty()) {
    throw ert_Error("%s:\nno active channels", kProcess);
  }
  // Tiles are filled with Y, U and V by vcf_Image3C::create(), in whose name this raises.
  if (plan.channels[0]->specs().colorFormat.number != vcf_ColorFormat::YUV0) {
    throw ert_Error("%s:\nunhandled color format", kCreate);
  }
  if (plan.step() < 1) {
    throw ert_Error("%s:\ntrans dev must be at least 0.5", kProcess);
  }
  vbs_clipStages(plan.channels, sensitivity());
  plan.minVariance = minVariance;
  return plan;
}

int32 vcf_PrecisionDetector::process(const eim_Image& imageA,
                                     const ets_IntRect& regionA,
                                     vde_DetInfoArr& infoArrA) const {
  const auto* const image = ebs_cast<eim_SegmLCByteImage>(imageA);
  if (image == nullptr) {
    throw ert_Error(
        "%s:\nColor image required.\nInput image (%s) must be "
        "eim_SegmLCByteImage",
        kProcess, imageA.classId().name);
  }
  requireSound();
  const vbs_TmplScanPlan<vcf_Feature> plan = this->plan();
  vcf_requireFullColor(*image, kCreate);
  ets_IntRect region = image->rect().intersect(regionA);
  // A region that misses the image altogether stands for the whole image.
  if (region.isEmpty()) region = image->rect();

  vbs_TmplScan<vcf_Feature> scan(plan);
  search(*image, region, plan, scan);
  infoArrA = vbs_HitMerger(*this, width(), height())
                 .merge<vcf_AngleMap>(scan.hits, vbs_hitLimit(sensitivity()));
  if (maxObjects >= 0) {
    infoArrA.size(std::min(infoArrA.size(), ebs_roundToInt32(maxObjects)),
                  true);
  }
  // The result is not empty even if nothing was found: it then holds the strongest candidate, with
  // an act of -1, and the count is 1. Callers tell the two cases apart by act.
  if (infoArrA.size() == 0) {
    scan.strongest.act = -1;
    infoArrA.append(scan.strongest);
  }
  return infoArrA.size();
}

void vcf_PrecisionDetector::search(const eim_SegmLCByteImage& imageA,
                                   const ets_IntRect& regionA,
                                   const vbs_TmplScanPlan<vcf_Feature>& planA,
                                   vbs_TmplScan<vcf_Feature>& scanA) const {
  const auto limit = [](int32 sizeA, int32 windowA, int32 borderA) {
    // How much of a window has to fit into the region: all but its borders, yet at least about
    // half. A window of 24 with borders of 4 needs 17, so 170 pixels allow scales below 10; with
    // borders of 10 it needs 12 and not 5.
    const int32 needed = std::max(windowA - 2 * borderA + 1, windowA / 2);
    return static_cast<float>(sizeA) / static_cast<float>(std::max(needed, 1));
  };
  // The least and the largest size may be the same.
  const float maxScale =
      std::min({limit(regionA.width(), width(), borderWidth),
                limit(regionA.height(), height(), borderHeight),
                std::nextafter(maxDistance / refDistance, HUGE_VALF)});
  const int32 maxHits =
      maxObjects < 0 ? -1 : ebs_roundToInt32(maxObjects * detectionsPerObject);
  // Asked before each tile and not within one, so the last tile may bring more hits than the
  // limit.
  const auto isDone = [&] {
    return maxHits >= 0 && scanA.hits.size() >= maxHits;
  };
  // The sums of one take up to 134 MB.
  constexpr int32 kMaxTileSize = 2048;
  const float tileSize = static_cast<float>(std::min(splitSize, kMaxTileSize));
  Pyramid pyramid(imageA, regionA);
  Tile tile(patchSize, memoryE.tile, memoryE.sums);
  // Tiles overlap by one window, and by the places that may be left at their
  // ends.
  const int32 longer = std::max(width(), height());
  ets_Int2DVec overlap(width(), height());
  if (planA.hasAcross(width(), height())) overlap = {longer, longer};
  // With a step above 1 the scan may stop up to step - 1 places before the end of a tile, and the
  // next tile has to cover those.
  const int32 left = std::min(planA.step() - 1, longer);
  overlap += ets_Int2DVec(left, left);
  for (float scale = scaleOf(std::min(minDistance, maxDistance), refDistance);
       scale < maxScale; scale *= scaleStep) {
    const vcf_Source& source = pyramid.source(scale, downscaleExp);
    // The borders are given in pixels of the window, so they grow with the scale. Windows may hang
    // over the edge of the region by that much.
    const int32 besides = ebs_roundToInt32(scale * borderWidth);
    const int32 above = ebs_roundToInt32(scale * borderHeight);
    const ets_IntRect area(regionA.vecMin.x - besides, regionA.vecMin.y - above,
                           regionA.vecMax.x + besides,
                           regionA.vecMax.y + above);
    // Each of two neighbours gives half of the overlap, in the camera's pixels. An overlap of 25
    // at a scale of 3 makes 37.5, rounded up to 38, so that it never falls short.
    const ets_Int2DVec margin(roundUp(overlap.x * scale * 0.5f),
                              roundUp(overlap.y * scale * 0.5f));
    // An area of 5000 pixels at a scale of 2 with tiles of 1000 gives 2.5, so 3 columns. The
    // margins come on top of the tile size.
    const int32 columns = roundUp(area.width() / (scale * tileSize));
    const int32 rows = roundUp(area.height() / (scale * tileSize));
    for (int32 row = 0; row < rows; ++row) {
      const Part y(area.vecMin.y, area.vecMax.y, row, rows, margin.y);
      for (int32 column = 0; column < columns; ++column) {
        if (isDone()) return;
        const Part x(area.vecMin.x, area.vecMax.x, column, columns, margin.x);
        tile.show(source, {x.begin, y.begin, x.end, y.end}, scale,
                  borderSoftening);
        scanA.search(tile);
      }
    }
  }
}

FACE_NAMESPACE_END
