/*
 * Compares each pair of records once, keeps what is above the threshold in rows until the memory
 * limit is passed, and then mirrors the pairs into the rows of the later records.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/SimCache.h"

FACE_NAMESPACE_BEGIN

namespace {

int64 bytesOf(const vcr_IdxSimArr& rowA) {
  return rowA.size() * int64{sizeof(vcr_IdxSim)};
}

}  // namespace

int64 vcr_SimCache::bytes() const {
  int64 bytes = 0;
  for (const vcr_IdxSimArr& row : rows) bytes += bytesOf(row);
  return bytes;
}

void vcr_SimCache::create(float thrA, const vcr_CueInfoBase& baseA) {
  const int32 size = baseA.size();
  rows.clear();
  rows.reserve(static_cast<size_t>(size));
  // Each pair is measured in the row of the lower index, which leaves room for
  // the neighbours before it.
  std::vector<int32> before(static_cast<size_t>(size), 0);
  vcr_IdxSimArr behind;
  int64 bytes = 0;
  for (int32 i = 0; i < size; ++i) {
    behind.size(0, true);
    for (int32 j = i + 1; j < size; ++j) {
      if (filter.skips(baseA[i], baseA[j])) continue;
      const float sim = baseA.sim(i, j);
      // Written this way, it also drops a similarity that is not a number.
      if (!(sim > thrA)) continue;
      behind.append({j, sim});
      ++before[j];
    }
    vcr_IdxSimArr& row = rows.emplace_back();
    // All lower rows are done, so before[i] is final. The slots in front stay open for the second
    // pass.
    row.size(before[i] + behind.size(), false);
    std::copy(behind.begin(), behind.end(), row.begin() + before[i]);
    bytes += bytesOf(row);
    if (maxCacheBytes != -1 && bytes > maxCacheBytes) break;
  }

  const auto cachedRows = static_cast<int32>(rows.size());
  std::vector<int32> filled(rows.size(), 0);
  for (int32 i = 0; i < cachedRows; ++i) {
    for (int32 k = before[i]; k < rows[i].size(); ++k) {
      const auto [index, sim] = rows[i][k];
      // Indices ascend, so all further neighbours lack a row too.
      if (index >= cachedRows) break;
      // As i ascends, so do the entries of each row.
      rows[index][filled[index]++] = {i, sim};
    }
  }
}

FACE_NAMESPACE_END
