/*
 * Looks for faces in a grey image, scale by scale, with the features a detector holds, and turns
 * their reports into a merged list of faces. process() makes the rolled variants of the features
 * first, then gives search() a function that scans one scale. search() runs the loop over the
 * scales, merges, applies the hit limit and maps activities and positions to their final form. The
 * scale and roll ranges have to be set before process(), which only reads them. Streams of earlier
 * versions take a path of their own into the same fields.
 */
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatDetector.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/SpatialGraph.h"
#include "albari/vision/halvek_legacy/VisualSensing/Detection/RefDistance.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/CompactRectFeature.h"
#include "albari/vision/halvek_legacy/VisualSensing/SumTableDetector/SatFeature.h"

FACE_NAMESPACE_BEGIN

esm_InStream& vpf_SatDetector::read(esm_InStream& inA) {
  vde_Detector::read(inA);
  readFields(inA, staticClassId());
  return inA;
}

void vpf_SatDetector::readFields(esm_InStream& inA, const ebs_ClassId& cidA) {
  const int32 version = ebs_version(inA, cidA, kRecord);
  const ebs_FieldReader reader{inA, version};
  // A scale range set before does not outlast reading: -1 makes search() take the defaults. The
  // roll range stays as it was.
  minScaleE = maxScaleE = -1;
  if (version == kRecord.version) {
    forFields(*this, reader);
  } else {
    forFirstFields(*this, reader);
    readOldFields(inA, version, cidA);
  }
}

// The reads follow the order of the stream, so values that nothing uses any more still have to be
// read to get to the next ones. The number after a field is the first version that has it: version
// 100 has no hit limit, version 101 does.
void vpf_SatDetector::readOldFields(esm_InStream& inA, int32 versionA,
                                    const ebs_ClassId& cidA) {
  const ebs_FieldReader reader{inA, versionA};
  const ebs_String signature =
      ebs_format("esm_InStream& %s::read( esm_InStream& inA )", cidA.name);
  const ert_Require require{signature.c_str()};
  bool preFilter = false;
  reader("pre filter =", preFilter);
  require(!preFilter, "pre filter: deprecated functionality");
  int32 stride;
  float activity;
  ebs_ObjectRef unused;
  if (versionA < 102) {
    reader("pre scan stride =", stride);
    reader("pre scan activity =", activity);
  }
  reader("hit limit =", hitLimit, 101);
  if (versionA < 102) {
    reader("pre feature =", unused);
    require(!unused.ptr,
            "pre-feature definition was moved to class vpf_SatFeature");
  }
  reader("feature =", feature);
  if (versionA == 103) reader("feature r45 =", unused);
  reader("compact features =", compactFeatures, 105);
  reader("min contrast =", minContrast, 105);
}

int32 vpf_SatDetector::width() const {
  if (patchWidth != -1) return patchWidth;
  // The first feature speaks for all of them, and without features the width is 0.
  const auto features = vpf_featuresIn(feature);
  return features.empty() ? 0 : features[0]->patchWidth();
}

int32 vpf_SatDetector::height() const {
  if (patchHeight != -1) return patchHeight;
  const auto features = vpf_featuresIn(feature);
  return features.empty() ? 0 : features[0]->patchHeight();
}

const egp_SpatialGraph& vpf_SatDetector::refGraph() const {
  return graph.object<egp_SpatialGraph>();
}

// A feature's own graph comes first. That of the detector stands in for index 0 only, so a later
// feature without a graph raises.
const egp_SpatialGraph& vpf_SatDetector::refGraph(int32 indexA) const {
  const auto raise = [](const char* whatA) {
    throw ert_Error(
        "egp_SpatialGraph& vpf_SatDetector::refGraph( int32 indexA ) "
        "const:\n%s",
        whatA);
  };
  const auto features = vpf_featuresIn(feature);
  if (indexA < 0 || indexA >= static_cast<int32>(features.size())) {
    raise("indexA is out of range");
  }
  // The feature lives on in the reference.
  if (features[indexA]->hasGraph()) return features[indexA]->graph();
  if (indexA > 0) raise("indexed feature has no graph");
  return refGraph();
}

void vpf_SatDetector::setRange(float minDistA, float maxDistA) {
  setRange(minDistA, maxDistA, staticClassId());
}

void vpf_SatDetector::setRange(float minDistA, float maxDistA,
                               const ebs_ClassId& cidA) {
  const vde_RefDistance reference(refId1, refId2, 0);
  const float distance = graph.ptr ? reference.distanceInImage(refGraph()) : -1;
  // Put this way round, the test also refuses a distance that is not a number.
  if (!(distance > 0)) {
    throw ert_Error(
        "void %s::setRange( float minDistA, float maxDistA ):\nCould not "
        "determine reference distance in reference graph",
        cidA.name);
  }
  // Scales count in reference distances: with landmarks 6 pixels apart, a range of 12 to 20 gives
  // scales from 2 to 3.33. The lower one is never below 1, the size of the window itself.
  maxScaleE = maxDistA / distance;
  minScaleE = std::max(std::min(minDistA, maxDistA) / distance, 1.0f);
}

bool vpf_SatDetector::setRollRange(float startA, float extentA) {
  // Only the first feature is asked. If it has no rolls, the range goes back to 0, since
  // vpf_SatFeature::variants() raises when a feature without rolls gets any other.
  const auto features = vpf_featuresIn(feature);
  const bool hasRolls = !features.empty() && features[0]->hasRollFeatures();
  rollStartE = hasRolls ? startA : 0;
  rollExtentE = hasRolls ? extentA : 0;
  return hasRolls;
}

int32 vpf_SatDetector::process(const eim_ByteImage& imageA,
                               const ets_IntRect& regionA,
                               vde_DetInfoArr& infoArrA) const {
  const auto features = vpf_featuresIn(feature);
  // Made once for all scales, as they depend on the roll range alone. Features of other classes
  // keep an empty entry and are scanned upright.
  std::vector<std::vector<vpf_RollVariant>> variants(features.size());
  for (size_t i = 0; i < features.size(); ++i) {
    if (const auto* const feature = ebs_cast<vpf_SatFeature>(*features[i])) {
      variants[i] = feature->variants(rollStartE, rollExtentE, compactFeatures);
    }
  }
  return search(
      imageA, regionA, false,
      [&](const vpf_SatScanner& scannerA, vde_DetInfo& strongestA) {
        for (size_t i = 0; i < features.size(); ++i) {
          // Each feature gets an array of its own, because scan() merges all that the array holds,
          // and gdx must tell which feature saw a face.
          vde_DetInfoArr found;
          if (const auto* const feature =
                  ebs_cast<vpf_SatFeature>(*features[i])) {
            feature->scan(scannerA, variants[i], overlapThr, minContrast, found,
                          strongestA);
          } else {
            scannerA.requireFits(*features[i]);
            vpf_scan(scannerA, *features[i], minContrast, 0, found, strongestA);
          }
          for (vde_DetInfo& info : found) {
            info.gdx = static_cast<int32>(i);
            infoArrA.append(info);
          }
        }
      },
      infoArrA);
}

int32 vpf_SatDetector::search(
    const eim_ByteImage& imageA, const ets_IntRect& regionA, bool samePoseA,
    const std::function<void(const vpf_SatScanner& scannerA,
                             vde_DetInfo& strongestA)>& scanA,
    vde_DetInfoArr& infoArrA) const {
  constexpr ert_Require require{
      "int32 vpf_SatDetector::process( const eim_ByteImage& imageA, "
      "vde_DetInfoArr& infoArrA ) const"};
  require(static_cast<bool>(feature.ptr), "feature missing");
  vpf_requireContrast(compactFeatures, minContrast,
                      "void vpf_SatDetector::init() const");
  ets_IntRect region = imageA.rect().intersect(regionA);
  // A region that misses the image, like the empty default one, means the whole image.
  if (region.isEmpty()) region = imageA.rect();
  infoArrA.free();
  // Any activity beats this one. If no place is looked at, it stays and comes out as -1.
  vde_DetInfo strongest({}, std::numeric_limits<float>::lowest());
  vpf_SatScanner scanner;
  scanner.patchWidth = width();
  scanner.patchHeight = height();
  scanner.minScale = minScaleE == -1 ? minDefScale : minScaleE;
  scanner.maxScale = maxScaleE == -1 ? maxDefScale : maxScaleE;
  scanner.scaleStep = scaleStep;
  scanner.borderWidth = borderWidth;
  scanner.borderHeight = borderHeight;
  scanner.assign(imageA, region);
  do {
    // Larger scales leave fewer places, so the first one without any ends the search.
    if (scanner.columns() == 0 || scanner.rows() == 0) break;
    scanA(scanner, strongest);
  } while (scanner.next());

  if (samePoseA) {
    infoArrA.mergeOverlapsSamePose(overlapThr, width(), height());
  } else {
    infoArrA.mergeOverlaps(overlapThr, width(), height());
  }
  infoArrA.filterHits(hitLimit);
  if (infoArrA.size() == 0) {
    // The strongest window can be 0 or more and still have fallen to the hit limit. It is lowered
    // to -1, so that the single entry of a search without faces keeps an activity below 0.
    if (strongest.act >= 0) strongest.act = -1;
    infoArrA.append(strongest);
  }
  for (vde_DetInfo& info : infoArrA) {
    // Squeezes activities into -1 to 1 and keeps their sign: 300 becomes tanh(1.5), or 0.905148,
    // and -1 becomes about -0.005.
    info.act = static_cast<float>(std::tanh(0.5 * 0.01 * info.act));
    // The scanner counts from the corner of the region, callers from that of the image.
    info.uls += ets_Float3DVec(ets_Float2DVec(region.vecMin));
  }
  return infoArrA.size();
}

FACE_NAMESPACE_END
