/*
 * Measures pairs of records in parts and joins them into a list of neighbours for each record.
 * createPartialCache chooses a range of rows, and createRawCache fills it with the lower indices
 * that are similar enough. mergeFrom checks a part and puts its rows in their places, and
 * symmetrize adds the higher indices once no row is missing. A null row in data means that it
 * isn't measured yet, an empty one that it has no neighbours.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/ClustererCache.h"

#include <cmath>

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kCreateRaw[] =
    "void vcr_ClustererCache::createRawCache( const vcr_CueInfoBase& baseA, "
    "int32 rowOffsA, int32 rowsA )";
constexpr char kMerge[] =
    "void vcr_ClustererCache::mergeFrom( vcr_ClustererCache& partialCacheA )";
constexpr char kSymmetrize[] = "void vcr_ClustererCache::symmetrize()";

[[noreturn]] void raiseRowIndex(const char* signatureA, int32 indexA,
                                int32 rowsA) {
  throw ert_Error("%s:\nRow index (%i) out of range [0, %i]\n", signatureA,
                  indexA, rowsA - 1);
}

// Each row has one more pair than the one before, so that equal parts of them
// begin at the roots.
int32 firstRow(int64 partIndexA, int64 partsA, int32 rowsA) {
  // With 20 rows and 4 parts, the parts begin at rows 0, 10, 14 and 17 and have 45, 46, 45 and 54
  // pairs to compare.
  const double share =
      static_cast<double>(partIndexA) / static_cast<double>(partsA);
  return static_cast<int32>(std::floor(std::sqrt(share) * rowsA));
}

}  // namespace

void vcr_ClustererCache::free() {
  clear();
  filter = {};
}

void vcr_ClustererCache::clear() {
  rows = cachedOffset = cachedRows = 0;
  cachedValues = 0;
  merging = symmetric = false;
  data.free();
}

int64 vcr_ClustererCache::createPartialCache(float thrA,
                                             const vcr_CueInfoBase& baseA,
                                             int64 partIndexA, int64 partsA) {
  if (partIndexA < 0 || partIndexA >= partsA) {
    throw ert_Error(
        "%s:\npartIndexA (%lli) >= partsA (%lli)\n",
        "void vcr_ClustererCache::createPartialCache( float thrA, const "
        "vcr_CueInfoBase& baseA, int64 partIndexA, int64 partsA )",
        static_cast<long long>(partIndexA), static_cast<long long>(partsA));
  }
  clear();
  rows = baseA.size();
  cachedOffset = firstRow(partIndexA, partsA, rows);
  // Ends where the next part begins, so that parts leave no gap and don't overlap.
  cachedRows = firstRow(partIndexA + 1, partsA, rows) - cachedOffset;
  data.setSize(cachedRows);
  return createRawCache(thrA, baseA, cachedOffset, cachedRows);
}

int64 vcr_ClustererCache::createRawCache(float thrA,
                                         const vcr_CueInfoBase& baseA,
                                         int32 rowOffsA, int32 rowsA) {
  if (rowOffsA < 0 || rowsA > baseA.size() - rowOffsA) {
    throw ert_Error("%s:\nrow range outside source data range\n", kCreateRaw);
  }
  // Row i is stored at i - cachedOffset, so a range that begins before the offset or ends behind
  // the data has no place.
  if (rowOffsA < cachedOffset ||
      rowsA > data.size() - (int64{rowOffsA} - cachedOffset)) {
    throw ert_Error("%s:\nrow range outside target data range\n", kCreateRaw);
  }
  if (symmetric) throw ert_Error("%s:\nsymmetricE == true\n", kCreateRaw);

  int64 pairs = 0;
  vcr_IdxSimArr similar;
  for (int32 i = rowOffsA; i < rowOffsA + rowsA; ++i) {
    similar.size(0, true);
    for (int32 j = 0; j < i; ++j) {
      if (filter.skips(baseA[i], baseA[j])) continue;
      const float sim = baseA.sim(i, j);
      if (sim > thrA) similar.append({j, sim});
    }
    // Stored even if it is empty, because isComplete takes a null row for one that is still to be
    // measured.
    data[i - cachedOffset].ptr.adopt(new vcr_IdxSimArr(similar));
    pairs += similar.size();
  }
  return pairs;
}

void vcr_ClustererCache::mergeFrom(vcr_ClustererCache& partialCacheA) {
  if (partialCacheA.rows == 0) return;
  checkMergeable(partialCacheA);
  if (!merging) makeRoomForAll(partialCacheA.rows);
  // A symmetric part is complete, as checkMergeable has made sure. So it replaces the rows here,
  // and its flag and count hold for this cache.
  if (partialCacheA.symmetric) {
    symmetric = true;
    cachedValues = partialCacheA.cachedValues;
  }
  for (int32 i = 0; i < partialCacheA.data.size(); ++i) {
    const ebs_ObjectPtr& row = partialCacheA.data[i].ptr;
    if (!row) continue;
    ebs_ObjectPtr& place = data[partialCacheA.cachedOffset + i].ptr;
    // A row that is here already is replaced and not counted again, so parts may overlap or come
    // twice.
    if (!place) ++cachedRows;
    place = row;
  }
  partialCacheA.clear();
}

void vcr_ClustererCache::checkMergeable(
    const vcr_ClustererCache& partialCacheA) const {
  if (partialCacheA.symmetric && !partialCacheA.isComplete()) {
    throw ert_Error("%s:\npartialCacheA is symmetric but not complete", kMerge);
  }
  if (symmetric && !partialCacheA.symmetric) {
    throw ert_Error("%s:\nsymmetricE == true\n", kMerge);
  }
  if (rows != 0 && rows != partialCacheA.rows) {
    throw ert_Error(
        "%s:\nRows size mismatch (rowsE = %i, partialCacheA.rows() = %i)\n",
        kMerge, rows, partialCacheA.rows);
  }
  // After the first merge, data has a place for each row of the base, before that just for the
  // cachedRows measured here.
  if (data.size() != (merging ? partialCacheA.rows : cachedRows)) {
    throw ert_Error("%s:\ndata size mismatch\n", kMerge);
  }
  checkRange();
  partialCacheA.checkRange();
}

void vcr_ClustererCache::checkRange() const {
  if (cachedOffset < 0) raiseRowIndex(kMerge, cachedOffset, rows);
  if (data.size() > rows - cachedOffset) raiseRowIndex(kMerge, rows, rows);
}

void vcr_ClustererCache::makeRoomForAll(int32 rowsA) {
  const int32 held = data.size();
  data.setSize(rowsA);
  // Moves the held rows from the front to their true indices: 6 rows with offset 14 go to 14 to
  // 19, and the 14 new empty places come before them.
  std::rotate(data.begin(), data.begin() + held,
              data.begin() + held + cachedOffset);
  rows = rowsA;
  cachedOffset = 0;
  merging = true;
}

bool vcr_ClustererCache::isComplete() const {
  return cachedOffset == 0 && cachedRows == rows && data.size() == rows &&
         std::all_of(data.begin(), data.end(), [](const ebs_ObjectRef& rowA) {
           return rowA.ptr &&
                  ebs_cast<vcr_IdxSimArr>(*rowA.object()) != nullptr;
         });
}

std::vector<const vcr_IdxSimArr*> vcr_ClustererCache::rowPtrs() const {
  std::vector<const vcr_IdxSimArr*> ptrs;
  for (const ebs_ObjectRef& row : data) {
    ptrs.push_back(&row.object<vcr_IdxSimArr>());
  }
  return ptrs;
}

void vcr_ClustererCache::checkPairs() const {
  const std::vector<const vcr_IdxSimArr*> ptrs = rowPtrs();
  for (int32 i = 0; i < rows; ++i) {
    // Until the cache is symmetric, a pair is kept in the row of its higher index. So row 3 may
    // hold 0 to 2 before, and any row index after.
    const int32 end = symmetric ? rows : i;
    for (const vcr_IdxSim& pair : *ptrs[i]) {
      if (pair.index < 0 || pair.index >= end) {
        raiseRowIndex(kSymmetrize, pair.index, end);
      }
    }
  }
}

void vcr_ClustererCache::symmetrize() {
  if (!isComplete()) {
    throw ert_Error("%s:\ncache is incomplete", kSymmetrize);
  }
  // Comes before the return, so that a cache that is symmetric already is checked too.
  checkPairs();
  if (symmetric) return;

  std::vector<vcr_IdxSimArr*> ptrs;
  std::vector<int32> before, behind(static_cast<size_t>(rows), 0);
  for (ebs_ObjectRef& row : data) {
    ptrs.push_back(&row.object<vcr_IdxSimArr>());
    before.push_back(ptrs.back()->size());
    for (const vcr_IdxSim& pair : *ptrs.back()) ++behind[pair.index];
  }
  cachedValues = 0;
  for (int32 i = 0; i < rows; ++i) {
    ptrs[i]->size(before[i] + behind[i], true);
    cachedValues += ptrs[i]->size();
  }
  // The next free place of each row, behind its lower neighbours. If row 2 holds 0, and rows 4 and
  // 11 hold 2, row 2 has grown from 1 to 3 places and becomes 0, 4, 11. It is in order because i
  // ascends.
  std::vector<int32> next = before;
  for (int32 i = 0; i < rows; ++i) {
    // Stops at the old size, or the pairs just added would be copied back.
    for (int32 k = 0; k < before[i]; ++k) {
      const auto [index, sim] = (*ptrs[i])[k];
      (*ptrs[index])[next[index]++] = {i, sim};
    }
  }
  symmetric = true;
}

FACE_NAMESPACE_END
