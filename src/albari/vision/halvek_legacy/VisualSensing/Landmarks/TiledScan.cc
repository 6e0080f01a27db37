/*
 * Finds faces in one region of an image, at many sizes and turns. vlf_scanTiles() makes a Scan,
 * which cuts out the region and checks the settings, then calls run() and report() in this order.
 * run() shrinks the region level by level and turns it by quadrants; scan() starts the scan tracer
 * from a grid of corners, clusters the hits of the level and has the local tracer look at each
 * cluster. Those faces are logged in pixels of the region, so that report() can cluster them over
 * all levels and turn their weights into activities.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/TiledScan.h"

#include <algorithm>
#include <cmath>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/Halving.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Image/SegmLCByteImage.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Tensor/ScalarMap.h"
#include "albari/vision/halvek_legacy/VisualSensing/Cascade/Status.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/Pose.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Quadrant.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Scaling.h"
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Tracer.h"

FACE_NAMESPACE_BEGIN

namespace {

// What the vector of a face holds that was found, in pixels of the region.
enum FaceElement {
  kX,
  kY,
  kLog2Scale,
  kPose,  // The first two rows of its matrix.
  // Is in each vector because vlf_faceDistance() is a plain function that gets two hits and
  // nothing else.
  kScaleWeight = kPose + 6,
  kFaceElements
};

// Methods other than these find nothing.
enum TiledMethod {
  kPositions = 1,
  kPositionsWithScaleAndRoll = 2,
};

// A region that is empty or misses the image stands for the whole image.
ets_IntRect scanRect(const eim_Image& imageA, const ets_IntRect& regionA) {
  const ets_IntRect rect = regionA.intersect(imageA.rect());
  return rect.isEmpty() ? imageA.rect() : rect;
}

// Calls itself until it has a byte image: a segmented one gives its yImage(), and other kinds are
// converted first.
eim_ByteImage cut(const eim_Image& imageA, const ets_IntRect& rectA) {
  if (const auto* const coloured = ebs_cast<eim_SegmLCByteImage>(imageA)) {
    return cut(coloured->yImage(), rectA);
  }
  const auto* const bytes = ebs_cast<eim_ByteImage>(imageA);
  if (bytes == nullptr) return cut(eim_ByteImage(imageA), rectA);
  eim_ByteImage part;
  part.copy(*bytes, rectA);
  return part;
}

// Serves for one image. It refers to the settings and the frame, which must outlive it, but copies
// the loggers, since it clears and fills them.
class Scan {
 public:
  Scan(const vlf_TiledSettings& settingsA, const vlf_TiledFrame& frameA,
       const eim_Image& imageA, const ets_IntRect& regionA);

  void run();
  void report(vde_DetInfoArr& infoArrA);

 private:
  struct Level {
    int32 quadrant;
    int32 number;
    float scale;  // How many pixels of the region are one of the level.
  };
  struct Place {
    ets_Float2DVec position;
    float scale = 1;
    float score = std::numeric_limits<float>::lowest();
  };

  void checkSettings() const;
  int32 levelOf(double scaleA) const;
  float scaleOf(int32 levelA) const;
  bool scans(int32 quadrantA, int32 phaseA) const;

  // False if the image would be too large.
  bool makeBase(int32 levelA);
  void scan(const Level& levelA);
  std::vector<ets_IntRect> exclusions(const Level& levelA) const;
  ert_TmplArr<ets_IntRect> proposals(const Level& levelA) const;
  ets_IntRect inRegion(const ets_IntRect& rectA) const;
  ets_Float2DVec toRegion(const ets_Float2DVec& positionA,
                          const Level& levelA) const;

  void addLocal(const vlf_WayPoint& wayPointA);
  void trace(const vlf_Hit& hitA, const Level& levelA, vlf_WayPoint& wayPointA);
  void addGlobal(const vlf_WayPoint& wayPointA, const Level& levelA,
                 float weightA);
  void remember(const vlf_WayPoint& wayPointA, const Level& levelA);
  bool counts(const vlf_WayPoint& wayPointA) const;
  float weightOf(const vlf_WayPoint& wayPointA) const;

  vde_DetInfo detection(const ets_Float2DVec& centerA, float scaleA,
                        float activityA) const;

  const vlf_TiledSettings& settingsE;
  const vlf_TiledFrame& frameE;
  // Has to be declared before regionE, which is cut by it: members are initialised in the order of
  // their declaration.
  const ets_IntRect rectE;
  const eim_ByteImage regionE;
  const vlf_Tracer& scanTracerE;
  const vlf_Tracer& localTracerE;
  // A distance in the image divided by this is the scale of the level that shows it best.
  float refDistanceE;
  ebs_BoolArr quadrantsE;
  vlf_HitLogger localLoggerE;
  vlf_HitLogger globalLoggerE;
  eim_ByteImage baseE;   // Of all levels whose sizes differ by factors of 2.
  eim_ByteImage imageE;  // Of the level.
  Place bestE;
};

Scan::Scan(const vlf_TiledSettings& settingsA, const vlf_TiledFrame& frameA,
           const eim_Image& imageA, const ets_IntRect& regionA)
    : settingsE(settingsA),
      frameE(frameA),
      rectE(scanRect(imageA, regionA)),
      regionE(cut(imageA, rectE)),
      scanTracerE(settingsA.scanTracer.object<vlf_Tracer>()),
      localTracerE(settingsA.localTracer.object<vlf_Tracer>()),
      quadrantsE(settingsA.quadrants),
      localLoggerE(settingsA.localLogger),
      globalLoggerE(settingsA.globalLogger) {
  vlf_Specs specs;
  scanTracerE.getSpecs(specs);
  refDistanceE = specs.refDistance.value;
  // Comes before all that divides by these values: run() by the reference distance, scan() by the
  // tile size, report() by the logarithm of the stage base.
  checkSettings();
  if (quadrantsE.size() < vlf_QUADRANTS) quadrantsE = vlf_rollQuadrants(0, 0);
  // A known orientation overrides the flags: 0 and 2 leave the even quadrants on, 1 and 3 the odd
  // ones.
  if (frameE.orientation != -1) {
    const bool stands = frameE.orientation % 2 == 0;
    for (int32 i = 0; i < vlf_QUADRANTS; ++i) {
      quadrantsE[i] = stands == (i % 2 == 0);
    }
  }
  globalLoggerE.distance = &vlf_faceDistance;
  // Is reported if no tile is looked at. Its score is the lowest float, so that a tile easily
  // takes its place.
  bestE.position = {regionE.width() * 0.5f, regionE.height() * 0.5f};
}

void Scan::checkSettings() const {
  constexpr int32 kMaxScalesPerOctave = 64;  // Usual files have some few.
  constexpr ert_Require require{
      "int32 vlf_TiledDetector::process( const eim_Image& imageA, const "
      "ets_IntRect& regionA, vde_DetInfoArr& infoArrA ) const"};
  require(refDistanceE > 0,
          "the reference distance of the scan tracer must be set");
  require(settingsE.tileSize.width > 0 && settingsE.tileSize.height > 0,
          "the tile size must be set");
  require(settingsE.scalesPerOctave > 0 &&
              settingsE.scalesPerOctave <= kMaxScalesPerOctave,
          "a number of scales per octave, up to 64, must be set");
  require(settingsE.stageBase > 1, "a stage base above 1 must be set");
}

// With 2 scales per octave, scale 4 is level 4. Scale 3 gives 3.17 and so level 3, whose own scale
// is 2.83.
int32 Scan::levelOf(double scaleA) const {
  return ebs_roundToInt32(std::log2(scaleA) * settingsE.scalesPerOctave);
}

float Scan::scaleOf(int32 levelA) const {
  return static_cast<float>(
      std::exp2(static_cast<double>(levelA) / settingsE.scalesPerOctave));
}

// The largest scale at which a side of the region is not too short.
double maxScale(int32 sizeA, int32 minSizeA, int32 tileSizeA) {
  // For a tile of 10, a negative minimum means 7 pixels, so that a side of 320 allows scales up to
  // 45.7. The limit of 1 keeps a minimum of 0 from dividing by zero.
  const double minSize = minSizeA < 0 ? 0.7 * tileSizeA : minSizeA;
  return sizeA / std::max(minSize, 1.0);
}

void Scan::run() {
  if (settingsE.ensembleMode && frameE.proposals.empty()) return;
  constexpr double kMinScale = 0.2;
  const double low = settingsE.minDistance / refDistanceE;
  const double high = settingsE.maxDistance < 0
                          ? std::numeric_limits<float>::max()
                          : settingsE.maxDistance / refDistanceE;
  // If the bounds are in the wrong order, the upper one counts for both. A negative minimum ends
  // at kMinScale.
  const int32 minLevel = levelOf(std::max(std::min(low, high), kMinScale));
  const int32 maxLevel = levelOf(
      std::min({std::max(high, kMinScale),
                maxScale(regionE.width(), settingsE.minImageSize.width,
                         settingsE.tileSize.width),
                maxScale(regionE.height(), settingsE.minImageSize.height,
                         settingsE.tileSize.height)}));
  if (minLevel > maxLevel) return;  // It may be the largest number there is.
  const int32 octave = settingsE.scalesPerOctave;
  // Levels whose numbers differ by a multiple of octave come from one base by halving. With 2
  // scales per octave and levels 1 to 6, phase 0 takes 2, 4 and 6, and phase 1 takes 1, 3 and 5.
  // The remainder is taken twice because % is negative for negative numbers, which would put the
  // first level below minLevel.
  for (int32 phase = 0; phase < octave; ++phase) {
    // The smallest level of the phase for which there is memory.
    int32 first = minLevel + ((phase - minLevel) % octave + octave) % octave;
    while (first <= maxLevel && !makeBase(first)) first += octave;
    if (first > maxLevel) continue;
    for (int32 quadrant = 0; quadrant < vlf_QUADRANTS; ++quadrant) {
      if (!scans(quadrant, phase)) continue;
      // baseE stays as it is for the next quadrant; only the turned copy is halved.
      vlf_turnImage(baseE, quadrant, imageE);
      for (int32 level = first; level <= maxLevel; level += octave) {
        // Has to happen even if scan() skips a level, since the next one is made from it.
        if (level > first) eim_halve(imageE);
        scan({quadrant, level, scaleOf(level)});
      }
    }
  }
}

// Where it is known how faces stand, the two opposite quadrants take turns.
bool Scan::scans(int32 quadrantA, int32 phaseA) const {
  if (!quadrantsE[quadrantA]) return false;
  if (frameE.orientation != -1) {
    const bool isUpright = frameE.orientation == 0 || frameE.orientation == 1;
    // With two phases and orientation 0, quadrant 0 is scanned in phase 1 and quadrant 2 in phase
    // 0; with orientation 2 it is the other way round.
    if ((quadrantA / 2 == phaseA) == isUpright) return false;
  }
  return !settingsE.ensembleMode ||
         std::any_of(frameE.proposals.begin(), frameE.proposals.end(),
                     [&](const vlf_TiledFrame::Proposal& proposalA) {
                       return proposalA.quadrants[quadrantA];
                     });
}

ets_FloatRect shrunk(const ets_IntRect& rectA, float scaleA) {
  ets_FloatRect rect = rectA;
  rect.vecMin *= 1 / scaleA;
  rect.vecMax *= 1 / scaleA;
  return rect;
}

// Fills baseE with the region at the scale of the level. Scales above 3.5 are reached by scaling
// less and halving the rest: 16 becomes 2 and three halvings.
bool Scan::makeBase(int32 levelA) {
  if (levelA == 0) {
    baseE = regionE;
    return true;
  }
  double scale = scaleOf(levelA);
  int32 halvings = 0;
  for (; scale > 3.5; scale /= 2) ++halvings;
  const int64 step = ebs_toInt64(scale * vlf_SCALE_ONE);
  if (!vlf_sizeToScale(regionE, step, baseE)) return false;
  if (!settingsE.ensembleMode) {
    vlf_scale(regionE, step, baseE.rect(), baseE);
  } else {
    // Only what the proposals cover is scaled, and the rest stays 0. Their places are divided by
    // the scale before the halvings, which is the size that baseE has here.
    baseE.fill(0);
    for (const vlf_TiledFrame::Proposal& proposal : frameE.proposals) {
      const ets_IntRect part(
          shrunk(inRegion(proposal.rect), static_cast<float>(scale)));
      vlf_scale(regionE, step, part, baseE);
    }
  }
  for (; halvings > 0; --halvings) eim_halve(baseE);
  return true;
}

// From places in the image.
ets_IntRect Scan::inRegion(const ets_IntRect& rectA) const {
  // In a region that starts at (80, 40), the place (83, 42, 163, 122) becomes (3, 2, 83, 82).
  ets_IntRect rect = rectA.intersect(rectE);
  return rect += ets_Int2DVec() - rectE.vecMin;
}

ets_Float2DVec Scan::toRegion(const ets_Float2DVec& positionA,
                              const Level& levelA) const {
  // Turning back takes the size of imageE, which therefore must still be the image of this level.
  return vlf_turnBack(positionA, levelA.quadrant, imageE.width(),
                      imageE.height()) *
         levelA.scale;
}

// Shrinks and rounds before it turns, so that the edges are whole pixels of the level, as are the
// corners that scan() compares with them.
std::vector<ets_IntRect> Scan::exclusions(const Level& levelA) const {
  const auto inLevel = [&levelA](const ets_IntRect& rectA) {
    return ets_IntRect().import(shrunk(rectA, levelA.scale), ebs_ROUND);
  };
  const ets_IntRect level = inLevel(regionE.rect());
  std::vector<ets_IntRect> rects;
  for (const ets_IntRect& rect : frameE.exclusions) {
    rects.push_back(vlf_turnRect(inLevel(inRegion(rect)), levelA.quadrant,
                                 level.width(), level.height()));
  }
  return rects;
}

// Those that may hold faces as large as the level shows them.
ert_TmplArr<ets_IntRect> Scan::proposals(const Level& levelA) const {
  ert_TmplArr<ets_IntRect> rects;
  for (const vlf_TiledFrame::Proposal& proposal : frameE.proposals) {
    if (!proposal.quadrants[levelA.quadrant]) continue;
    const ets_IntRect turned =
        vlf_turnRect(proposal.rect, levelA.quadrant, 0, 0);
    // Faces are expected to be at least 10 pixels and an eighth of the proposal wide, which is
    // measured before it is cut to the region. A width of 400 gives 50 pixels; at a reference
    // distance of 10 this is scale 5, so that with 2 scales per octave the levels below 5 are left
    // out.
    const float smallest = std::max(turned.width() / 8, 10) / refDistanceE;
    const ets_IntRect rect(
        shrunk(vlf_turnRect(inRegion(proposal.rect), levelA.quadrant,
                            regionE.width(), regionE.height()),
               levelA.scale));
    if (levelOf(smallest) <= levelA.number && !rect.isEmpty()) {
      rects.append(rect);
    }
  }
  return rects;
}

void Scan::scan(const Level& levelA) {
  ert_TmplArr<ets_IntRect> regions;
  if (settingsE.ensembleMode) {
    regions = proposals(levelA);
    if (regions.size() == 0) return;
  }
  const std::vector<ets_IntRect> excluded = exclusions(levelA);
  const vlf_PatchSize tile = settingsE.tileSize;
  const int32 columns = imageE.width() / tile.width;
  const int32 rows = imageE.height() / tile.height;
  // Centres the grid. A width of 55 with tiles of 10 has 5 columns and a margin of 2; the corners
  // are 2, 12 and so on up to 52, one more than there are columns.
  const int32 left = imageE.width() % tile.width / 2;
  const int32 top = imageE.height() % tile.height / 2;
  localLoggerE.clear();
  vlf_WayPoint wayPoint;
  // The first tile begins one tile to the left of and above the first corner, so that each corner
  // below is the lower right one of its tile.
  scanTracerE.initTiling(imageE, left - tile.width, top - tile.height,
                         tile.width, tile.height, columns + 1, rows + 1,
                         wayPoint, &regions);
  const vlf_WayPoint start;  // Without the size and pose of the face before.
  for (int32 row = 0; row <= rows; ++row) {
    for (int32 column = 0; column <= columns; ++column) {
      const ets_Int2DVec corner(left + column * tile.width,
                                top + row * tile.height);
      // Only the corner from which the tracer would start is compared with the regions.
      if (std::any_of(excluded.begin(), excluded.end(),
                      [&](const ets_IntRect& rectA) {
                        return rectA.contains(corner);
                      })) {
        continue;
      }
      wayPoint = start;
      wayPoint.reset(corner);
      scanTracerE.evaluate(imageE, wayPoint);
      addLocal(wayPoint);
      // Takes rejected tiles, too, so that there is a place to report if no face is found.
      remember(wayPoint, levelA);
    }
  }
  const int32 clusters = localLoggerE.cluster();
  for (int32 i = 0; i < clusters; ++i) {
    wayPoint = start;
    trace(localLoggerE.avgHit(i), levelA, wayPoint);
  }
}

bool Scan::counts(const vlf_WayPoint& wayPointA) const {
  return wayPointA.status == vbs_PASSED ||
         (settingsE.minStage != -1 && wayPointA.stage >= settingsE.minStage);
}

// Each stage multiplies the weight by the base: a confidence of 3.5 at stage 3 gives 0.5 * 8 = 4
// with a base of 2.
float Scan::weightOf(const vlf_WayPoint& wayPointA) const {
  return (wayPointA.confidence - wayPointA.stage) *
         std::pow(settingsE.stageBase, static_cast<float>(wayPointA.stage));
}

void Scan::addLocal(const vlf_WayPoint& wayPointA) {
  if (settingsE.tiledMethod == kPositions && counts(wayPointA)) {
    localLoggerE.add(vlf_Hit(wayPointA.pos, weightOf(wayPointA)));
  }
  if (settingsE.tiledMethod == kPositionsWithScaleAndRoll &&
      wayPointA.status == vbs_PASSED) {
    vlf_Hit hit(wayPointA.pos, wayPointA.activity);
    // trace() reads these by number, from 2 on, as the position takes 0 and 1. Both orders have to
    // change together.
    for (const float element :
         {wayPointA.activity, static_cast<float>(wayPointA.stage),
          wayPointA.confidence, wayPointA.lScale, wayPointA.roll}) {
      hit.vec.append(element);
    }
    localLoggerE.add(hit);
  }
}

// Looks closely at what addLocal() made the hit of.
void Scan::trace(const vlf_Hit& hitA, const Level& levelA,
                 vlf_WayPoint& wayPointA) {
  const ets_FloatVec& vec = hitA.vec;
  wayPointA.reset({vec[0], vec[1]});
  // Here the weight of the cluster stands, whatever status the local tracer ends with.
  if (settingsE.tiledMethod == kPositions) {
    localTracerE.evaluate(imageE, wayPointA);
    addGlobal(wayPointA, levelA, hitA.weight);
    return;
  }
  wayPointA.activity = vec[2];
  // The mean of several stages need not be a whole number.
  wayPointA.stage = ebs_toInt32(vec[3]);
  wayPointA.confidence = vec[4];
  wayPointA.lScale = vec[5];
  wayPointA.roll = vec[6];
  wayPointA.tilt = 0;
  wayPointA.pan = 0;
  localTracerE.evaluate(imageE, wayPointA);
  // With this method the local tracer can still reject the face, and its own weight replaces that
  // of the cluster.
  if (counts(wayPointA)) addGlobal(wayPointA, levelA, weightOf(wayPointA));
  remember(wayPointA, levelA);
}

void Scan::addGlobal(const vlf_WayPoint& wayPointA, const Level& levelA,
                     float weightA) {
  const ets_Float2DVec position = toRegion(wayPointA.pos, levelA);
  // Takes the turn of the quadrant off the roll, which makes it that of the face in the image.
  const ets_Float3DMat pose =
      vde_poseMat({wayPointA.tilt, wayPointA.pan,
                   wayPointA.roll - vlf_QUADRANT_ROLLS[levelA.quadrant]},
                  vde_EULER_ZXY);
  vlf_Hit hit;
  hit.weight = weightA;
  hit.vec.size(kFaceElements, false);
  hit.vec[kX] = position.x;
  hit.vec[kY] = position.y;
  // lScale is a decimal logarithm: 0.1 at scale 4 gives log2(1.26 * 4) = 2.33.
  hit.vec[kLog2Scale] = static_cast<float>(
      std::log2(std::pow(10.0, wayPointA.lScale) * levelA.scale));
  // Rows of a matrix can be averaged where angles cannot: 179 and -179 degrees would give 0.
  // poseOf() gets the third row from these two.
  for (int32 i = 0; i < 6; ++i) hit.vec[kPose + i] = pose.m[i / 3][i % 3];
  hit.vec[kScaleWeight] = settingsE.log2ScaleToDistance;
  globalLoggerE.add(hit);
}

void Scan::remember(const vlf_WayPoint& wayPointA, const Level& levelA) {
  // Of equal confidences the first one stays, and one that is not a number changes nothing.
  if (!(wayPointA.confidence > bestE.score)) return;
  bestE = {toRegion(wayPointA.pos, levelA), levelA.scale, wayPointA.confidence};
}

// A mean of several poses is none: turns its first two rows apart until they
// are at right angles.
ets_Float3DVec poseOf(const ets_FloatVec& vecA) {
  // Adds k times the sum s to both rows. They are at right angles if k * k + k + a.b / s.s = 0;
  // the solution used is 0 for rows that already are. For (1, 0, 0) and (0.6, 0.8, 0), a.b / s.s
  // is 0.6 / 3.2 = 0.1875 and k is -0.25, which gives (0.6, -0.2, 0) and (0.2, 0.6, 0) before they
  // are normalized.
  const float* const m = vecA.data + kPose;
  ets_Float3DVec a(m[0], m[1], m[2]), b(m[3], m[4], m[5]);
  const ets_Float3DVec sum = a + b;
  const double length2 = sum.norm2();
  // Rows that cancel each other out have no sum to divide by, and are not shifted.
  const double cosine = length2 > 0 ? a.dotPrd(b) / length2 : 0;
  const auto shift =
      static_cast<float>(std::sqrt(std::max(0.25 - cosine, 0.0)) - 0.5);
  a = (a + shift * sum).normalized();
  b = (b + shift * sum).normalized();
  const ets_Float3DVec c = a.cross(b);
  return vde_poseVec({a.x, a.y, a.z, b.x, b.y, b.z, c.x, c.y, c.z},
                     vde_EULER_ZXY);
}

// Goes from the centre in the region to the corner in the image. With a patch of 28 and the whole
// image as region, (168, 124) at scale 4 gives an extent of 112 and the corner (112, 68).
vde_DetInfo Scan::detection(const ets_Float2DVec& centerA, float scaleA,
                            float activityA) const {
  vde_DetInfo info;
  info.extent = ets_Float2DVec(static_cast<float>(settingsE.patchWidth),
                               static_cast<float>(settingsE.patchHeight)) *
                scaleA;
  const ets_Float2DVec corner =
      centerA - info.extent * 0.5f + ets_Float2DVec(rectE.vecMin);
  info.uls = {corner.x, corner.y, scaleA};
  info.act = activityA;
  return info;
}

void Scan::report(vde_DetInfoArr& infoArrA) {
  // Without an operator, the sensitivity has no effect.
  const float threshold =
      settingsE.sensSclOp.ptr
          ? settingsE.sensSclOp.object<ets_ScalarOperator>().map(
                settingsE.sensitivity)
          : 0;
  const int32 clusters = globalLoggerE.cluster();
  for (int32 i = 0; i < clusters; ++i) {
    const vlf_Hit hit = globalLoggerE.avgHit(i);
    // Tells how many stages the weight is worth: 8 is 3 at a base of 2, which makes an activity of
    // 3 / 4. Weights below 1 count as 1.
    const float certainty =
        std::log(std::max(hit.weight, 1.0f)) / std::log(settingsE.stageBase) -
        threshold;
    // Written this way, it also drops a certainty that is not a number.
    if (!(certainty >= 0)) continue;
    const auto activity = static_cast<float>(certainty / (certainty + 1.0));
    if (vde_isForTracking && !(activity > settingsE.confThresh)) continue;
    vde_DetInfo info = detection({hit.vec[kX], hit.vec[kY]},
                                 std::exp2(hit.vec[kLog2Scale]), activity);
    const ets_Float3DVec pose = poseOf(hit.vec);
    info.tilt = pose.x;
    info.pan = pose.y;
    info.roll = pose.z;
    infoArrA.append(info);
  }
  // Relies on the array having been emptied before the scan.
  if (infoArrA.size() == 0) {
    infoArrA.append(detection(bestE.position, bestE.scale, -1));
  }
}

}  // namespace

void vlf_scanTiles(const vlf_TiledSettings& settingsA,
                   const vlf_TiledFrame& frameA, const eim_Image& imageA,
                   const ets_IntRect& regionA, vde_DetInfoArr& infoArrA) {
  Scan scan(settingsA, frameA, imageA, regionA);
  // Comes after the constructor, so that settings which it refuses leave the array as it was.
  infoArrA.free();
  scan.run();
  scan.report(infoArrA);
}

// Gives a squared distance in pixels at the size of the faces, as the power of two divides by both
// scales. Two faces of scale 4 that are 40 pixels apart get 1600 / 16 = 100, as much as one octave
// between sizes does at a kScaleWeight of 10. Poses do not count, so that hits of several
// quadrants at one place can become one face.
float vlf_faceDistance(const vlf_Hit& hit1A, const vlf_Hit& hit2A) {
  const ets_FloatVec& a = hit1A.vec;
  const ets_FloatVec& b = hit2A.vec;
  if (a.size() < kFaceElements || b.size() < kFaceElements) {
    throw ert_Error(
        "float vlf_TiledDetector::globalDev( const vlf_Hit& hit1A, const "
        "vlf_Hit& hit2A ):\nincorrect vector size");
  }
  const float scale = a[kScaleWeight] * (a[kLog2Scale] - b[kLog2Scale]);
  const float x = a[kX] - b[kX];
  const float y = a[kY] - b[kY];
  return scale * scale +
         (x * x + y * y) * std::exp2(-(a[kLog2Scale] + b[kLog2Scale]));
}

FACE_NAMESPACE_END
