/*
 * Judges way points with two networks in turn. initTiling() cuts a grid of tiles from the image at
 * the first network's size, runs that network on them and keeps its results side by side in the
 * way point, under the tracer's address. evaluate() gives the second network the part of these
 * results that belongs to the four tiles about the position, and the derived class's judge()
 * applies the outcome to the way point. So initTiling() has to come first, with the same way
 * point, unless optimizedTiling is off: then lookAtFour() runs both networks for each evaluation.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Networks/TileTracer.h"

#include <algorithm>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/MapVector.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Command.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Scaling.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/CompiledStages.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/Sample.h"
#include "albari/vision/halvek_legacy/VisualSensing/Networks/SampleTracer.h"

FACE_NAMESPACE_BEGIN

namespace {

// Beyond all images, without an overflow.
constexpr int32 kFar = 1 << 30;

// What networks tell of the largest image that detectors make of a picture.
constexpr int64 kMaxResults = 1 << 26;

// nets() gets this as a function and calls it when it raises, so evaluate() builds no string as
// long as the networks fit.
std::string evaluateOf(const ebs_ClassId& cidA) {
  return std::string("int32 ") + cidA.name +
         "::evaluate( const eim_ByteImage& imageA, vlf_WayPoint& wayPointA ) "
         "const";
}

std::string initTilingOf(const ebs_ClassId& cidA) {
  return std::string("void ") + cidA.name +
         "::initTiling( const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 "
         "xStepA, int32 yStepA, int32 xStepsA, int32 yStepsA )";
}

// How much of the image one pixel of a tile stands for.
int64 stepOf(const vin_ImageSize& areaA, const vin_ImageSize& tileA) {
  // Tiles of 48 pixels in the image and 24 in the network give 2 * vlf_SCALE_ONE.
  return static_cast<int64>(static_cast<double>(areaA.w) / tileA.w *
                            vlf_SCALE_ONE);
}

// Where the results of the four tiles about a position begin.
int32 resultOf(float positionA, int32 originA, int32 areaA, int32 sizeA) {
  // Gives the upper left tile of the four. With tiles of 24 from 0 on, position 96 gives (96 - 24)
  // / 24 = 3, as tiles 3 and 4 meet at 96. Position 40 gives 0.67, rounded to 1, so it counts as
  // lying on the corner at 48. The product is taken in 64 bits, as a far tile times sizeA may not
  // fit into 32.
  const int64 tile = ebs_roundToInt32((positionA - originA - areaA) / areaA);
  // What is far outside is so afterwards, too.
  return static_cast<int32>(std::clamp<int64>(tile * sizeA, -kFar, kFar));
}

bool touches(const ert_TmplArr<ets_IntRect>& regionsA,
             const ets_IntRect& rectA) {
  return std::any_of(regionsA.begin(), regionsA.end(),
                     [&rectA](const ets_IntRect& regionA) {
                       return !regionA.intersect(rectA).isEmpty();
                     });
}

}  // namespace

template <typename Self, typename Net>
typename vin_TmplTileTracer<Self, Net>::Nets
vin_TmplTileTracer<Self, Net>::nets(
    std::string (*functionA)(const ebs_ClassId&)) const {
  const Net* const tile = tileNet.template net<Net>();
  const Net* const merge = mergeNet.template net<Net>();
  if (tile == nullptr || merge == nullptr) {
    throw ert_Error("%s: %s missing\n",
                    functionA(Self::staticClassId()).c_str(),
                    tile == nullptr ? "tile-net" : "merge-net");
  }
  const vin_ImageSize& seen = tile->fArea();
  const vin_ImageSize& told = tile->rArea();
  // Replacing a width of 0 here is why the test for zeros below can leave area.w out: it is seen.w
  // then, which is tested.
  const vin_ImageSize area = fArea.w == 0 ? seen : fArea;
  vin_requireSizes({seen.w, seen.h, told.w, told.h, area.w, area.h}, *this);
  // Of the four tiles about a way point.
  vin_requireMapSize({2 * seen.w, 2 * seen.h});
  vin_requireMapSize({2 * area.w, 2 * area.h});
  // Sizes of 0 would end as divisors in stepOf() and resultOf(). The second network has to take
  // the results of two by two tiles: if a tile tells 4 x 1 numbers, it has to see 8 x 2.
  if (std::min({seen.w, seen.h, told.w, told.h, area.h}) == 0 ||
      !merge->fArea().is(2 * int64{told.w}, 2 * int64{told.h})) {
    throw ert_Error("%s: tile-merge area mismatch\n",
                    functionA(Self::staticClassId()).c_str());
  }
  return {*tile, *merge, area};
}

template <typename Self, typename Net>
void vin_TmplTileTracer<Self, Net>::initTiling(
    const eim_ByteImage& srcA, int32 x0A, int32 y0A, int32 xStepA, int32 yStepA,
    int32 xStepsA, int32 yStepsA, vlf_WayPoint& wayPointA,
    const ert_TmplArr<ets_IntRect>* regionsA) const {
  if (!optimizedTiling) return;
  // Goes before anything can raise. After an error evaluate() then finds no tiling, instead of one
  // of an earlier image.
  wayPointA.tilings.erase(this);
  const std::string function = initTilingOf(Self::staticClassId());
  const Nets nets = this->nets(&initTilingOf);
  // The caller's grid has to be that of the tiles, since evaluate() gets from positions to results
  // by the tile's area alone.
  if (nets.area.w != xStepA) {
    throw ert_Error("%s: x-tile mismatch( %i vs. %i)\n", function.c_str(),
                    nets.area.w, xStepA);
  }
  if (nets.area.h != yStepA) {
    throw ert_Error("%s: y-tile mismatch( %i vs. %i)\n", function.c_str(),
                    nets.area.h, yStepA);
  }
  const vin_ImageSize& seen = nets.tile.fArea();
  const vin_ImageSize& told = nets.tile.rArea();
  // The steps lie between tiles, so 9 steps make 10 columns. In 64 bits the largest int32 can take
  // the 1, too.
  const int64 columns = int64{xStepsA} + 1;
  const int64 rows = int64{yStepsA} + 1;
  const int64 width = columns * told.w;
  const int64 height = rows * told.h;
  // The order counts: width and height are known to be at most 2^30 when they are multiplied, so
  // the product fits into 64 bits. As a tile tells at least one number, the limit on results also
  // bounds the number of tiles, which the loop below counts in int32. No columns or rows at all
  // are allowed and leave nothing to look at.
  if (std::min(columns, rows) < 0 ||
      std::max({columns * xStepA, rows * yStepA, width, height}) > kFar ||
      width * height > kMaxResults) {
    throw ert_Error("%s: %lli x %lli are no tiles of an image\n",
                    function.c_str(), static_cast<long long>(columns),
                    static_cast<long long>(rows));
  }

  auto prepared = std::make_unique<Tiling>();
  Tiling& tiling = *prepared;
  tiling.origin = {x0A, y0A};
  tiling.area = nets.area;
  tiling.results.size(static_cast<int32>(width), static_cast<int32>(height));
  // Tiles that are skipped below keep these zeros, and the second network reads them as results.
  tiling.results.fill(0);

  const eim_ByteImage* image = &srcA;
  vin_Offset origin = tiling.origin;
  eim_ByteImage scaled;
  // The whole image is scaled once, and tiles are cut from it at the network's size. Just the
  // origin is rounded, for instance 8 * 24 / 48 = 4, so neighboring tiles still touch without
  // gaps. tiling.origin stays in pixels of the unscaled image, as way points do.
  if (!nets.area.is(seen.w, seen.h)) {
    vlf_scale(srcA, stepOf(nets.area, seen), scaled);
    image = &scaled;
    const auto scaledPlace = [&](int32 placeA) {
      return ebs_roundToInt32(static_cast<double>(placeA) * seen.w /
                              nets.area.w);
    };
    origin = {scaledPlace(x0A), scaledPlace(y0A)};
  }
  // An empty list of regions means the same as none: no tile is skipped. Self:: is needed to get
  // the derived class's constant instead of the one of this template.
  const bool hasRegions =
      Self::kSkipsTiles && regionsA != nullptr && regionsA->size() > 0;
  const vin_ImageSize tiles(static_cast<int32>(columns),
                            static_cast<int32>(rows));
  // With regions lookAtAll() is not even asked, as it knows nothing of them. If it returns false,
  // the tiles are looked at one by one.
  if (hasRegions || !lookAtAll(*image, origin, tiles, tiling.results)) {
    ebs_ObjectStack stack;
    const vin_Borrowed<Image> tile(stack);
    for (int32 i = 0; i < tiles.w * tiles.h; ++i) {
      const int32 column = i % tiles.w;
      const int32 row = i / tiles.w;
      const vin_Offset corner(x0A + column * xStepA, y0A + row * yStepA);
      // Regions are in pixels of the unscaled image, so they are compared with the tile's place
      // there, not with the place it is cut from.
      if (hasRegions &&
          !touches(*regionsA,
                   {corner, {corner.x + xStepA, corner.y + yStepA}})) {
        continue;
      }
      vin_cutTile(*image, int64{origin.x} + column * seen.w,
                  int64{origin.y} + row * seen.h, seen, *tile);
      // Each tile writes to its own part of the results: column 3 of tiles that tell 4 numbers a
      // row begins at 12.
      nets.tile.fwdMap({}, {column * told.w, row * told.h}, *tile,
                       tiling.results, stack);
    }
  }
  // Stored when complete, so an error above leaves no half-filled tiling. The tracer's address as
  // key lets several tracers keep tilings in one way point, but a copy of a tracer needs its own
  // call.
  wayPointA.tilings[this] = std::move(prepared);
}

template <typename Self, typename Net>
int32 vin_TmplTileTracer<Self, Net>::evaluate(const eim_ByteImage& imageA,
                                              vlf_WayPoint& wayPointA) const {
  const Nets nets = this->nets(&evaluateOf);
  const vin_Borrowed<Image> result(wayPointA.objectStack);
  result->init(nets.merge.rArea(), 0);
  if (!optimizedTiling) {
    lookAtFour(nets, imageA, wayPointA, *result);
  } else {
    const auto found = wayPointA.tilings.find(this);
    if (found == wayPointA.tilings.end()) {
      throw ert_Error("%s:\ntiling has not been initialized",
                      evaluateOf(Self::staticClassId()).c_str());
    }
    // The cast holds because initTiling() of this same object stored what is found under its
    // address.
    const auto& tiling = static_cast<const Tiling&>(*found->second);
    const vin_ImageSize& told = nets.tile.rArea();
    // Origin and area are those the tiles were cut with. Where the four tiles are not all in the
    // grid, fwdMap() raises, as the window does not fit into the results.
    nets.merge.fwdMap(
        {resultOf(wayPointA.pos.x, tiling.origin.x, tiling.area.w, told.w),
         resultOf(wayPointA.pos.y, tiling.origin.y, tiling.area.h, told.h)},
        {}, tiling.results, *result, wayPointA.objectStack);
  }
  static_cast<const Self&>(*this).judge(*result, wayPointA);
  return wayPointA.status;
}

template <typename Self, typename Net>
void vin_TmplTileTracer<Self, Net>::lookAtFour(const Nets& netsA,
                                               const eim_ByteImage& imageA,
                                               vlf_WayPoint& wayPointA,
                                               Image& resultA) const {
  const vin_ImageSize& seen = netsA.tile.fArea();
  const vin_ImageSize& told = netsA.tile.rArea();
  const eim_ByteImage* image = &imageA;
  // The four tiles meet at the position itself, not at the nearest corner of a grid: 96 with tiles
  // of 24 gives 72, and the tiles reach to 120. In 64 bits the subtraction can't overflow for
  // positions near the end of int32.
  int64 x = int64{ebs_roundToInt32(wayPointA.pos.x)} - netsA.area.w;
  int64 y = int64{ebs_roundToInt32(wayPointA.pos.y)} - netsA.area.h;
  // Borrowed outside of the block, as image points to it until the last tile is cut. The window
  // goes back to the stack at the end of the block, before the next objects are borrowed.
  const vin_Borrowed<eim_ByteImage> scaled(wayPointA.objectStack);
  if (!netsA.area.is(seen.w, seen.h)) {
    const vin_Borrowed<eim_ByteImage> window(wayPointA.objectStack);
    // Clamped, so that adding twice the area still fits into int32. A window that far away is
    // beyond the image either way.
    const int32 left = static_cast<int32>(std::clamp<int64>(x, -kFar, kFar));
    const int32 top = static_cast<int32>(std::clamp<int64>(y, -kFar, kFar));
    window->copy(imageA, {{left, top},
                          {left + 2 * netsA.area.w, top + 2 * netsA.area.h}});
    scaled->size(2 * seen.w, 2 * seen.h);
    vlf_scale(*window, stepOf(netsA.area, seen), scaled->rect(), *scaled);
    image = &*scaled;
    // The scaled window holds just the four tiles, so they begin at its corner from here on.
    x = 0;
    y = 0;
  }
  const vin_Borrowed<Image> tile(wayPointA.objectStack);
  const vin_Borrowed<Image> results(wayPointA.objectStack);
  results->init({2 * told.w, 2 * told.h}, 0);
  for (const vin_Offset& place : {vin_Offset(0, 0), vin_Offset(1, 0),
                                  vin_Offset(0, 1), vin_Offset(1, 1)}) {
    vin_cutTile(*image, x + place.x * seen.w, y + place.y * seen.h, seen,
                *tile);
    netsA.tile.fwdMap({}, {place.x * told.w, place.y * told.h}, *tile, *results,
                      wayPointA.objectStack);
  }
  netsA.merge.fwdMap({}, {}, *results, resultA, wayPointA.objectStack);
}

template <typename Self, typename Net>
void vin_TmplTileTracer<Self, Net>::setSharedData(ebs_Object* dataA) {
  tileNet.setSharedData(dataA);
  mergeNet.setSharedData(dataA);
}

template <typename Self, typename Net>
void vin_TmplTileTracer<Self, Net>::releaseSharedData(ebs_Object* dataA) {
  tileNet.releaseSharedData(dataA);
  mergeNet.releaseSharedData(dataA);
}

template <typename Self, typename Net>
void vin_TmplActivityTileTracer<Self, Net>::judge(
    const Image& resultA, vlf_WayPoint& wayPointA) const {
  const vin_Borrowed<ets_FloatVec> values(wayPointA.objectStack);
  resultA.copyToVec(*values);
  ets_mapVector(vecMap, *values);
  // Tested before the way point is touched, so an error leaves it as it was. -1 passes and skips
  // the comparison with rejThr.
  if (actIndex < -1 || actIndex >= values->size()) {
    throw ert_RangeError("%s: the network does not tell number %i",
                         Self::staticClassId().name, actIndex);
  }
  if (actIndex >= 0) vin_judge((*values)[actIndex], rejThr, wayPointA);
  // Counts the stages passed: a way point that vin_judge() rejected, or that came with another
  // status, stays at its stage.
  if (wayPointA.status == 0) ++wayPointA.stage;
}

// The templates' methods are defined in this file, so a new tracer built on them needs its own
// lines here to link.
template class vin_TmplTileTracer<vin_TileMergeScanTracer, vin_Net>;
template class vin_TmplTileTracer<vin_TileMergeScanInt8Tracer, vin_Int8Net>;
template class vin_TmplTileTracer<vin_HmsTileMergeScanInt8Tracer, vin_Int8Net>;
template class vin_TmplActivityTileTracer<vin_TileMergeScanTracer, vin_Net>;
template class vin_TmplActivityTileTracer<vin_TileMergeScanInt8Tracer,
                                          vin_Int8Net>;

void vin_HmsTileMergeScanInt8Tracer::judge(const Image& resultA,
                                           vlf_WayPoint& wayPointA) const {
  Rows rows;
  // A result of four rows gives 0, 1, 2, 3, -1, -1, so rows that are not there are never read, and
  // pan and tilt have none.
  for (int32 i = 0; i < 6; ++i) rows[i] = i < resultA.height() ? i : -1;
  update(resultA, rows, false, wayPointA);
}

bool vin_HmsTileMergeScanInt8Tracer::lookAtAll(const eim_ByteImage& imageA,
                                               const vin_Offset& originA,
                                               const vin_ImageSize& tilesA,
                                               Image& resultsA) const {
  if constexpr (vde_isForTracking) {
    // Smaller grids than 3 x 3 go tile by tile. The network can't be null here, as initTiling()
    // calls nets() first, which raises if it is missing.
    return tilesA.w > 2 && tilesA.h > 2 &&
           vin_runTileStage(*tileNet.net<vin_Int8Net>(), imageA, originA,
                            tilesA, resultsA);
  } else {
    return false;
  }
}

FACE_NAMESPACE_END
