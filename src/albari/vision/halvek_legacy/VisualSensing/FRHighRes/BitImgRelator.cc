/*
 * Searches for patches of one bit image in another and scores how many neighbouring patches moved
 * alike. Both similarities cast their cues, collect one displacement for each place of a grid, row
 * by row, and hand the list to consistency, which needs complete rows and at least one place.
 * vfh_BitImgRelator takes its places from graph nodes fitted to the first cue and moves them off
 * the border, whereas vfh_BitImgRigid32Relator cuts fixed blocks and refuses a grid that lacks
 * room around it.
 */
#include "albari/vision/halvek_legacy/VisualSensing/FRHighRes/BitImgRelator.h"

#include <algorithm>
#include <numeric>

#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/GraphPair.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Graph/NodeGroup.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kLandmarkSim[] =
    "float vfh_BitImgRelator::sim( const evc_Cue& cue1A, const evc_Cue& cue2A "
    ") const";
constexpr int32 kBlock = 32;

// Things that belong together, directly or through others.
class Groups {
 public:
  explicit Groups(size_t sizeA) : parentsE(sizeA) {
    std::iota(parentsE.begin(), parentsE.end(), size_t{0});
  }

  // Links root to root, so that whole groups merge. For two of the same group this sets a root to
  // itself, which changes nothing.
  void join(size_t aA, size_t bA) { parentsE[root(aA)] = root(bA); }
  // Counts each group at the index of its root and leaves 0 at its other members, so the list has
  // an entry for each member, not for each group.
  std::vector<int32> sizes() {
    std::vector<int32> sizes(parentsE.size());
    for (size_t i = 0; i < sizes.size(); ++i) ++sizes[root(i)];
    return sizes;
  }

 private:
  // Climbs to the member that is its own parent, and on the way links members to their
  // grandparents, which shortens later climbs.
  size_t root(size_t memberA) {
    while (parentsE[memberA] != memberA) {
      memberA = parentsE[memberA] = parentsE[parentsE[memberA]];
    }
    return memberA;
  }

  std::vector<size_t> parentsE;
};

// Strictly less: with maxDevA 2, a difference of (1, 1) is close, as 2 < 4, but (2, 0) is not.
// With 0, not even equal displacements are close. Doubles keep the squares from overflowing.
bool areClose(const ets_Int2DVec& aA, const ets_Int2DVec& bA, int32 maxDevA) {
  const double dx = double(aA.x) - bA.x;
  const double dy = double(aA.y) - bA.y;
  return dx * dx + dy * dy < double(maxDevA) * maxDevA;
}

// The part of a grid, given row by row, in which neighbours moved together.
// Groups count without two of their members, since two may agree by chance.
float consistency(const std::vector<ets_Int2DVec>& displacementsA, int32 colsA,
                  int32 maxDevA) {
  const size_t size = displacementsA.size();
  const auto cols = static_cast<size_t>(colsA);
  Groups groups(size);
  const auto compare = [&](size_t aA, size_t bA) {
    if (areClose(displacementsA[aA], displacementsA[bA], maxDevA)) {
      groups.join(aA, bA);
    }
  };
  for (size_t i = 0; i < size; ++i) {
    // The last place of a row has no right neighbour: with 3 columns, place 2 is not compared with
    // 3. As the last row is complete, this also keeps i + 1 inside the list.
    if ((i + 1) % cols != 0) compare(i, i + 1);
    if (i + cols < size) compare(i, i + cols);
  }
  int32 consistent = 0;
  for (const int32 members : groups.sizes()) {
    // Nine places that moved alike count 7, so the result is 7 / 9 and stays below 1 even for
    // equal images. Groups of one or two count 0.
    consistent += std::max(members - 2, 0);
  }
  return static_cast<float>(consistent) / static_cast<float>(size);
}

const vfh_BitImgCue& bitImage(const evc_Cue& cueA, const char* signatureA) {
  const auto* const cue = ebs_cast<vfh_BitImgCue>(cueA);
  if (cue != nullptr) return *cue;
  throw ert_Error("%s: cues must be vfh_BitImgCue", signatureA);
}

// How far a block has to move.
ets_Int2DVec blockSearch(int32 columnA, int32 rowA, const vfh_BitImgCue& cue1A,
                         const vfh_BitImgCue& cue2A) {
  const int32 x = columnA * kBlock;
  const int32 y = rowA * kBlock;
  uint32 patch[kBlock];
  cue1A.getPatch32(x, y, patch);
  // Offsets from -32 to 32 in both directions. A block at (32, 32) is tried from 0 to 64, where it
  // covers pixels up to 95, hence the free block that oneWaySim demands on every side.
  const ets_IntRect places(x - kBlock, y - kBlock, x + kBlock + 1,
                           y + kBlock + 1);
  return cue2A.match32(places, patch, vfh_COLUMNS_FIRST).position -
         ets_Int2DVec(x, y);
}

}  // namespace

float vfh_BitImgRelator::sim(const evc_Cue& cue1A, const evc_Cue& cue2A) const {
  const vfh_BitImgCue& cue1 = bitImage(cue1A, kLandmarkSim);
  const vfh_BitImgCue& cue2 = bitImage(cue2A, kLandmarkSim);
  // Has to come before the search, since displacement treats each width other than 32 as 16.
  if (patchWidth != 16 && patchWidth != 32) {
    throw ert_Error("%s:\npatch width %i is not supported", kLandmarkSim,
                    patchWidth);
  }
  std::vector<ets_Int2DVec> points = grid(cue1);
  // The test for cols < 1 comes first, as the remainder must not divide by 0.
  if (points.empty() || cols < 1 || static_cast<int32>(points.size()) % cols) {
    throw ert_Error("%s:\ncols, rows mismatch", kLandmarkSim);
  }
  for (ets_Int2DVec& point : points) point = displacement(point, cue1, cue2);
  return consistency(points, cols, maxDev);
}

// The centres of the patches, where the face of the cue has the nodes.
std::vector<ets_Int2DVec> vfh_BitImgRelator::grid(
    const vfh_BitImgCue& cueA) const {
  // A copy, so that fitting the nodes to this cue leaves refGraph as it is for the next call.
  egp_SpatialGraph graph = refGraph.object<egp_SpatialGraph>();
  graph.mapXY(egp_rbfMap(graph, cueA.refGraph.object<egp_SpatialGraph>(),
                         ets_RIGID_MIRROR, ege_RBF_THIN_PLATE_SPLINE));
  // Half a patch and half a window, plus one: widths of 32 and 96 give 65, so one side of the
  // picture needs more than 130 pixels. The sum has 64 bits because a huge search width would
  // overflow 32.
  const int64 margin = (int64{patchWidth} + searchWidth) / 2 + 1;
  if (2 * margin >= std::max(cueA.width(), cueA.height())) {
    // All patches would be one, which moves together with itself.
    throw ert_Error(
        "%s:\nsearch width %i is out of range for a picture of %i x %i pixels",
        kLandmarkSim, searchWidth, cueA.width(), cueA.height());
  }
  // The lower bound is applied last and wins where a side is too short for both: with a margin of
  // 65 and 120 pixels, each place becomes 65. std::clamp would not allow such crossed bounds.
  const auto inside = [margin](int64 placeA, int32 sizeA) {
    return static_cast<int32>(
        std::max(std::min(placeA, sizeA - margin), margin));
  };
  std::vector<ets_Int2DVec> points;
  for (const ets_Float2DVec& point : graph.cluster2D(egp_nodeGroup(patchBit))) {
    const ets_Int2DVec pixel(point);
    points.emplace_back(inside(pixel.x, cueA.width()),
                        inside(pixel.y, cueA.height()));
  }
  return points;
}

// How far the patch around a point has to move.
ets_Int2DVec vfh_BitImgRelator::displacement(const ets_Int2DVec& centerA,
                                             const vfh_BitImgCue& cue1A,
                                             const vfh_BitImgCue& cue2A) const {
  // From the centre to the upper left corner, which is what the searches work with. A centre at 65
  // and a width of 32 give 49, and a search width of 96 then starts at 1.
  const int32 x = centerA.x - patchWidth / 2;
  const int32 y = centerA.y - patchWidth / 2;
  const int32 reach = searchWidth / 2;
  uint32 patch[32];
  ets_Int2DVec best;
  if (patchWidth == 32) {
    cue1A.getPatch32(x, y, patch);
    cue2A.search32(x - reach, y - reach, searchWidth, searchWidth, patch,
                   best.x, best.y);
  } else {
    cue1A.getPatch16(x, y, patch);
    cue2A.search16(x - reach, y - reach, searchWidth, searchWidth, patch,
                   best.x, best.y);
  }
  return best - ets_Int2DVec(x, y);
}

float vfh_BitImgRigid32Relator::sim(const evc_Cue& cue1A,
                                    const evc_Cue& cue2A) const {
  constexpr const char* kSignature =
      "float vfh_BitImgRigid32Relator::sim( const evc_Cue& cue1A, const "
      "evc_Cue& cue2A ) const";
  const vfh_BitImgCue& cue1 = bitImage(cue1A, kSignature);
  const vfh_BitImgCue& cue2 = bitImage(cue2A, kSignature);
  const float similarity = oneWaySim(cue1, cue2);
  return symmetric ? (similarity + oneWaySim(cue2, cue1)) / 2 : similarity;
}

float vfh_BitImgRigid32Relator::oneWaySim(const vfh_BitImgCue& cue1A,
                                          const vfh_BitImgCue& cue2A) const {
  constexpr const char* kSignature =
      "float vfh_BitImgRigid32Relator::sim( const vfh_BitImgCue& cue1A, const "
      "vfh_BitImgCue& cue2A ) const";
  // A word holds 32 pixels, as wide as a block, so this is also the width in blocks.
  const int32 width = cue1A.wordsPerRow();
  const int32 height = cue1A.height();
  if (cue2A.wordsPerRow() != width || cue2A.height() != height) {
    throw ert_Error("%s: cues have different size", kSignature);
  }
  // One free block before the grid and one behind it: 1 + 3 + 1 fits into 5 blocks. In 64 bits,
  // since a huge size would wrap around and seem to fit.
  const auto fits = [](int32 beginA, int32 sizeA, int32 blocksA) {
    return beginA >= 1 && sizeA >= 1 && int64{beginA} + sizeA + 1 <= blocksA;
  };
  if (!fits(xb, cols, width)) {
    throw ert_Error(
        "%s: grid does not fit into image: xb = %i, cols = %i, width = %i",
        kSignature, xb, cols, width);
  }
  // A rest of less than 32 rows at the bottom does not count as a block. The message tells the
  // height in pixels.
  if (!fits(yb, rows, height / kBlock)) {
    throw ert_Error(
        "%s: grid does not fit into image: yb = %i, rows = %i, height = %i",
        kSignature, yb, rows, height);
  }
  std::vector<ets_Int2DVec> displacements;
  // Row by row, as consistency finds the neighbours by their index.
  for (int32 row = yb; row < yb + rows; ++row) {
    for (int32 column = xb; column < xb + cols; ++column) {
      displacements.push_back(blockSearch(column, row, cue1A, cue2A));
    }
  }
  return consistency(displacements, cols, maxDev);
}

FACE_NAMESPACE_END
