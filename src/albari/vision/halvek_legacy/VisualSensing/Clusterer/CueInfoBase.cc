/*
 * Keeps the table of records that clustering works on. Creating it replaces the wide ids of the
 * caller by small numbers from 0, with -1 for none, and sorts the records so that those which
 * repel each other are neighbours. The questions about repelling rest on that order. The
 * frequencies of the source ids are kept beside the records, to lead numbers back to ids and to
 * find free ones. Similarities need a relator, and the cues are only pointed to, so both must
 * outlive the table.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Clusterer/CueInfoBase.h"

#include <map>
#include <numeric>
#include <set>
#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/SdkCue.h"

FACE_NAMESPACE_BEGIN

namespace {

// Starting values of the hashes; with others, the same data gives other hashes.
constexpr uint32 kInfoSeed = 1234;
constexpr uint32 kTemplateSeed = 5678;

uint32 hashWords(const uint32* wordsA, int32 sizeA) {
  return std::accumulate(wordsA, wordsA + sizeA, kTemplateSeed, &vcr_hashStep);
}

bool isIncluded(const evc_CueInfo& infoA, vcr_IdInclusionMode modeA) {
  switch (modeA) {
    case vcr_ALL_CUES:
      return true;
    case vcr_UNCLUSTERED_CUES:
      return infoA.inClusterId == 0;
    case vcr_CLUSTERED_CUES:
      return infoA.inClusterId != 0;
  }
  // Reached with a number that is none of the three modes.
  throw ert_Error(
      "void vcr_CueInfoBase::create( const evc_CueInfoArr& cueInfoArrA, "
      "vcr_IdInclusionMode modeA ):\ninvalid modeA");
}

// How many cues have each id.
using Frequencies = std::map<int64, int32>;

// The ids that make groups, because several cues have them, in ascending order.
std::vector<int64> groups(const Frequencies& frequenciesA) {
  std::vector<int64> ids;
  for (const auto& [id, count] : frequenciesA) {
    // Zero means no group, and a cue that is alone with its id has nobody to attract or repel: 0,
    // 0, 7, 9, 9 gives just 9.
    if (id != 0 && count > 1) ids.push_back(id);
  }
  return ids;
}

// -1 if it is not there.
int32 indexOf(int64 idA, const std::vector<int64>& idsA) {
  // Needs ascending ids. The search stops at the next higher id if there is no match, hence the
  // comparison: in 3, 7, the id 7 gives 1, but 5 gives -1.
  const auto place = std::lower_bound(idsA.begin(), idsA.end(), idA);
  return place != idsA.end() && *place == idA
             ? static_cast<int32>(place - idsA.begin())
             : -1;
}

// A copy that shares no data with others, as an Ext does.
template <typename Ext, typename Sdk>
ebs_ObjectRef selfContained(const ebs_Object* objectA) {
  ebs_ObjectRef ref;
  if (objectA == nullptr) return ref;
  // Only an Ext is converted. Null gives an empty reference.
  if (ebs_cast<Ext>(*objectA) != nullptr) {
    ref.ptr.adopt(new Sdk(*objectA));
  } else {
    ref.set(*objectA);
  }
  return ref;
}

}  // namespace

float vcr_CueInfo::sim(const evc_Relator& relatorA,
                       const vcr_CueInfo& otherA) const {
  // Attraction is looked at first and so beats repulsion. The 1 lifts such a pair above plain
  // similarities: 0.3 becomes 1.3. Without the test for -1, all records without a group would
  // attract each other.
  if (attractId != -1 && attractId == otherA.attractId) {
    return relatorA.sim(*cue, *otherA.cue) + 1;
  }
  // A repelled pair is never measured.
  return repels(otherA) ? 0 : relatorA.sim(*cue, *otherA.cue);
}

bool vcr_CueInfo::repels(const vcr_CueInfo& otherA) const {
  if (attractId != -1 && attractId == otherA.attractId) return false;
  return repelId != -1 && repelId == otherA.repelId;
}

// Clears what a run of vcr_Clustering works with, but neither id nor confidence, since the ids may
// be the clusters to start from.
void vcr_CueInfo::resetState() {
  density = 0;
  poolToClusterSim = 0;
  bestSim = 0;
  bestIdx = -1;
}

ebs_ObjectRef vcr_CueInfo::cueRef() const {
  return selfContained<evc_ExtCue, vcv_SdkCue>(cue);
}

uint32 vcr_CueInfo::infoHash() const {
  uint32 hash = kInfoSeed;
  // Confidence is left out. As the id is included, clustering changes the hash.
  for (const int32 value : {id, repelId, attractId, sourceIndex}) {
    hash = vcr_hashStep(hash, static_cast<uint32>(value));
  }
  return hash;
}

uint32 vcr_CueInfo::tmplHash() const {
  if (cue == nullptr) return kTemplateSeed;
  // An Ext has its words in memory, so they are hashed in place; others have to export them into a
  // buffer first.
  if (const auto* const extCue = ebs_cast<evc_ExtCue>(*cue)) {
    const uint32* const words =
        extCue->requireData("uint32 vcr_CueInfo::tmplHash() const");
    return hashWords(words, evc_wordCount(words));
  }
  std::vector<uint32> words(static_cast<size_t>(cue->exportSize()));
  const auto size = static_cast<int32>(words.size());
  // Without words the hash is the bare seed, the same as for a missing cue.
  if (size > 0) cue->exportArr(words.data(), size);
  return hashWords(words.data(), size);
}

uint32 vcr_CueInfo::hash() const {
  return vcr_hashStep(infoHash(), tmplHash());
}

esm_OutStream& vcr_CueInfoBase::write(esm_OutStream& outA) const {
  ebs_Object::write(outA);
  ebs_writeVersion(outA, staticClassId(), 100, true);
  // The order of fields must match that in read. The binary form has no names, so nothing there
  // would tell a changed order.
  if (!outA.isText()) {
    outA << srcIdFrq << size();
    for (const vcr_CueInfo& info : *this) outA << info;
    return outA;
  }
  outA << "{\n";
  outA.indent();
  outA << "src id frq = " << srcIdFrq << "\n";
  outA << "size = " << size() << "\n";
  for (const vcr_CueInfo& info : *this) outA << info << "\n";
  outA.unindent();
  return outA << "}\n";
}

esm_InStream& vcr_CueInfoBase::read(esm_InStream& inA) {
  ebs_Object::read(inA);
  ebs_version(inA, staticClassId(), 100, true);
  const bool isText = inA.isText();
  if (isText) inA.expect("{");
  if (!isText) {
    // In a text, the frequencies may be missing; the size may not.
    inA >> srcIdFrq;
  } else if (inA.accept("src id frq")) {
    inA.expect("=");
    inA >> srcIdFrq;
  }
  if (isText) {
    inA.expect("size");
    inA.expect("=");
  }
  clear();
  size(inA.readCount(ebs_minElementSize<vcr_CueInfo>), false);
  for (vcr_CueInfo& info : *this) inA >> info;
  if (isText) inA.expect("}");
  return inA;
}

void vcr_CueInfoBase::create(const evc_CueInfoArr& cueInfoArrA,
                             vcr_IdInclusionMode modeA) {
  std::vector<int32> included;
  Frequencies clusterFrequencies, repelFrequencies, attractFrequencies;
  for (int32 i = 0; i < cueInfoArrA.size(); ++i) {
    const evc_CueInfo& info = cueInfoArrA[i];
    // Counted before the mode is applied, so that ids of cues left out are known as taken when new
    // ones are given.
    if (info.inClusterId != 0) ++clusterFrequencies[info.inClusterId];
    if (!isIncluded(info, modeA)) continue;
    included.push_back(i);
    // Counted after it, because a group needs at least two records in this table.
    ++repelFrequencies[info.inRepelId];
    ++attractFrequencies[info.inAttractId];
  }

  srcIdFrq.free();
  std::vector<int64> clusterIds;
  for (const auto& [id, count] : clusterFrequencies) {
    // Ascending, as the map is sorted. A record's number is the position in this list, and idMap
    // leads back from it: ids 8, 5, 9 become 1, 0, 2, and the map is 5, 8, 9.
    clusterIds.push_back(id);
    srcIdFrq.set(id, ebs_makeObj<ebs_IntObj>(count));
  }
  srcIdFrq.mergeBlocks();

  const std::vector<int64> repelIds = groups(repelFrequencies);
  const std::vector<int64> attractIds = groups(attractFrequencies);
  clear();
  size(static_cast<int32>(included.size()), false);
  for (int32 i = 0; i < size(); ++i) {
    const evc_CueInfo& info = cueInfoArrA[included[i]];
    vcr_CueInfo& record = (*this)[i];
    record.cue = info.cue;
    record.id = indexOf(info.inClusterId, clusterIds);
    record.repelId = indexOf(info.inRepelId, repelIds);
    record.attractId = indexOf(info.inAttractId, attractIds);
    // Sorting moves the records, so this is the way back to the caller's array.
    record.sourceIndex = included[i];
    record.confidence = info.outConfidence;
  }
  // As an unsigned number, -1 is the largest, which puts it at the end. Within a group, and among
  // those without one, the order of the source stays.
  std::stable_sort(begin(), end(),
                   [](const vcr_CueInfo& aA, const vcr_CueInfo& bA) {
                     // Those without a group come last.
                     return static_cast<uint32>(aA.repelId) <
                            static_cast<uint32>(bA.repelId);
                   });
  checkConsistency();
}

void vcr_CueInfoBase::checkConsistency() const {
  constexpr const char* kSignature =
      "void vcr_CueInfoBase::checkConsistency() const";
  if (relator == nullptr) {
    throw ert_Error("%s:\nrelator not defined\n", kSignature);
  }
  // Starting with 0 lets the first record have any group or none.
  int32 previous = 0;
  for (int32 i = 0; i < size(); ++i) {
    const vcr_CueInfo& record = (*this)[i];
    if (record.cue == nullptr) {
      throw ert_Error("%s:\ncue pointer is NULL at index position %i",
                      kSignature, i);
    }
    // Groups must ascend, gaps are allowed, and nothing but -1 may follow -1: 0, 0, 2, -1 passes,
    // while 1, 0 and -1, 0 fail.
    const int32 repelId = record.repelId;
    const bool isNextGroup =
        previous != -1 && (repelId == -1 || repelId > previous);
    if (repelId != previous && !isNextGroup) {
      throw ert_Error("%s:\nincorrect repel id (%i) at position %i", kSignature,
                      repelId, i);
    }
    previous = repelId;
  }
}

float vcr_CueInfoBase::sim(int32 index1A, int32 index2A) const {
  // The lower index always goes first, so both orders of the arguments give the same value even if
  // the relator is not quite symmetric.
  const auto [first, second] = std::minmax(index1A, index2A);
  return (*this)[first].sim(*relator, (*this)[second]);
}

int32 vcr_CueInfoBase::maxId() const {
  // With no ids the result is -1, so callers that make room for maxId() + 1 entries get none.
  int32 max = -1;
  for (const vcr_CueInfo& record : *this) max = std::max(max, record.id);
  return max;
}

int32 vcr_CueInfoBase::clusters() const {
  std::set<int32> ids;
  for (const vcr_CueInfo& record : *this) {
    // Counts different ids, which is less than maxId() + 1 if there are gaps: 0 and 2 make two
    // clusters.
    if (record.id >= 0) ids.insert(record.id);
  }
  return static_cast<int32>(ids.size());
}

int64 vcr_CueInfoBase::freeIdOffset(int64 maxIdA) const {
  int64 offset = 1;
  for (const auto& [id, count] : srcIdFrq) {
    // Stops at a gap with room for the numbers 0 to maxIdA and one to spare. For maxIdA 1, taken
    // ids 1 and 9 give 2, as 2 + 1 + 1 is below 9, but 1, 2, 3 give 4.
    if (offset + maxIdA + 1 < id) break;
    offset = std::max(offset, id + 1);
  }
  return offset;
}

// Fits the numbers as create gave them, not those that clustering puts in their place.
void vcr_CueInfoBase::idMap(ebs_Int64Arr& mapA) const {
  mapA.size(srcIdFrq.size(), false);
  for (int32 i = 0; i < mapA.size(); ++i) mapA[i] = srcIdFrq.key(i);
}

void vcr_CueInfoBase::testIdMap(const ebs_Int64Arr& idMapA) const {
  constexpr const char* kSignature =
      "void vcr_CueInfoBase::testIdMap( const ebs_Int64Arr& idMapA ) const";
  for (const vcr_CueInfo& record : *this) {
    if (record.id < -1 || record.id >= idMapA.size()) {
      throw ert_Error("%s:\nid %i is out of range\n", kSignature, record.id);
    }
    // Zero stands for no cluster, so a record with a number would lose it. Entries that no record
    // uses may be zero.
    if (record.id >= 0 && idMapA[record.id] == 0) {
      throw ert_Error("%s:\nid %i is mapped to zero\n", kSignature, record.id);
    }
  }
}

bool vcr_CueInfoBase::hasRepelIds() const {
  return std::any_of(begin(), end(), [](const vcr_CueInfo& recordA) {
    return recordA.repelId != -1;
  });
}

bool vcr_CueInfoBase::repelRange(int32 indexA, int32& firstA,
                                 int32& countA) const {
  const int32 repelId = (*this)[indexA].repelId;
  // Those without a group are also next to each other, but are no range. The outputs are left
  // alone then.
  if (repelId == -1) return false;
  int32 end = indexA + 1;
  // Walks both ways from the record, which works because groups are contiguous. With repel ids 0,
  // 0, 1, 1, 1, -1, index 3 gives first 2 and count 3, itself included.
  firstA = indexA;
  while (firstA > 0 && (*this)[firstA - 1].repelId == repelId) --firstA;
  while (end < size() && (*this)[end].repelId == repelId) ++end;
  countA = end - firstA;
  return true;
}

bool vcr_CueInfoBase::isRepelled(int32 clusterIdA, int32 indexA) const {
  int32 first = 0, count = 0;
  if (!repelRange(indexA, first, count)) return false;
  for (int32 i = first; i < first + count; ++i) {
    const vcr_CueInfo& other = (*this)[i];
    // The id of a record that is not placed is just a wish and must not keep others out.
    if (i != indexA && other.isPlaced() && other.id == clusterIdA &&
        other.repels((*this)[indexA])) {
      return true;
    }
  }
  return false;
}

ebs_ObjectRef vcr_CueInfoBase::relatorRef() const {
  return selfContained<evc_ExtRelator, vcv_SdkCueRelator>(relator);
}

uint32 vcr_CueInfoBase::hash() const {
  // The order of records counts, and an empty table gives the seed.
  uint32 hash = kInfoSeed;
  for (const vcr_CueInfo& record : *this) {
    hash = vcr_hashStep(hash, record.hash());
  }
  return hash;
}

FACE_NAMESPACE_END
