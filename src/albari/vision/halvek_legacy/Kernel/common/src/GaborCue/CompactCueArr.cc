/*
 * Stores jets as 16-bit pairs of magnitude and phase, and packs such pairs into fewer bits. A
 * compact array is sized by init() and then filled jet by jet by setCue(); a reduced one is filled
 * by pack(), which float jets reach by way of a compact array, and extractCues() leads back. Both
 * classes write templates of 32-bit words: a header that starts with length, class number and
 * version, then the data. Counts that come from streams or templates are checked against the data
 * before an object takes them over.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/GaborCue/CompactCueArr.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Convert.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

FACE_NAMESPACE_BEGIN

namespace {

// Written into each template; checkTemplate() also takes lower ones.
constexpr int32 kVersion = 100;
// A magnitude of 1 becomes 1 << 14 = 16384, which an int16 still holds.
constexpr int32 kAbsBits = 14;  // Of the compact form, as are the phases' 16.
constexpr int32 kPhsBits = 16;
// Words before the data. The last one counts its numbers.
constexpr int32 kCompactHeader = 12;
// One word fewer than above: there is no block size, levels and directions share a word, and the
// two bit widths take up another.
constexpr int32 kReducedHeader = 11;

int16 lowHalf(uint32 wordA) { return static_cast<int16>(wordA); }
int16 highHalf(uint32 wordA) { return static_cast<int16>(wordA >> 16); }
// The casts to uint16 keep the sign of a negative low half from filling the high half with ones.
uint32 halves(int16 lowA, int16 highA) {
  return static_cast<uint16>(lowA) |
         static_cast<uint32>(static_cast<uint16>(highA)) << 16;
}

// The high bits of a number, rounded.
int32 shorten(int32 valueA, int32 bitsA) {
  // Shifts by one bit less, adds 1 and shifts by the last bit, which rounds to the nearest. For
  // 1000 and 9 bits: 1000 >> 8 is 3, and (3 + 1) >> 1 is 2, as 1000 / 512 is 1.95. With 0 bits the
  // first shift would be by -1, hence the case of its own.
  return bitsA == 0 ? valueA : ((valueA >> (bitsA - 1)) + 1) >> 1;
}

[[noreturn]] void raise(const char* signatureA, const char* faultA) {
  throw ert_Error("%s:\n%s\n", signatureA, faultA);
}

// Raises unless this is a template of one of the classes, of a known version,
// and as long as it says.
void checkTemplate(const uint32* arrA, int32 arrSizeA, const char* signatureA,
                   bool isKnownClassA) {
  // Words 0 to 2 are read here, so there must be three. The buffer may be longer than the
  // template, but not shorter. Callers work out isKnownClassA before this test runs and so need
  // their own look at the size.
  if (arrSizeA < 3 || arrA[0] > static_cast<uint32>(arrSizeA)) {
    raise(signatureA, "Buffer too small");
  }
  if (!isKnownClassA) {
    // The number comes from the buffer and may belong to no class, so it is looked up only after
    // ebs_isClassId() has accepted it.
    throw ert_Error(
        "%s:\nObject id mismatch (detected id is of object %s)\n", signatureA,
        ebs_isClassId(arrA[1]) ? ebs_classId(arrA[1]).name : "ebs_NoClass");
  }
  if (arrA[2] > kVersion) raise(signatureA, "Version mismatch");
}

}  // namespace

egc_Ladder::egc_Ladder(const egc_GaborParam& gaborParamA)
    : levels(gaborParamA.levels()),
      directions(gaborParamA.directions()),
      maximum(gaborParamA.maximum()),
      factor(gaborParamA.factor()),
      sigma(gaborParamA.sigma()),
      precision(gaborParamA.precision()) {
  const int32 count = gaborParamA.size();
  // If levels times directions give the number of wavelets, the values copied above stand.
  // Otherwise the set is a free one, and they are derived from its waves.
  if (size() == count) return;
  if (count == 0) {
    levels = directions = 0;
    return;
  }
  // A new level begins with the next wave along x.
  directions = 1;
  while (directions < count && gaborParamA.k(directions).y != 0) ++directions;
  // Wave 0 is taken to lie along x. If wave 8 of 40 is the next with y = 0, there are 8 directions
  // and 5 levels, and the factor is k(8).x / k(0).x. With a single level there is no second wave
  // to divide by, and the factor is 1.
  levels = count / directions;
  maximum = gaborParamA.k(0).x;
  factor = directions < count ? gaborParamA.k(directions).x / maximum : 1;
  sigma = gaborParamA.sigma(0);
  precision = gaborParamA.precision(0);
}

bool egc_Ladder::matches(const egc_Ladder& ladderA) const {
  // Text rounds them.
  return levels == ladderA.levels && directions == ladderA.directions &&
         ebs_almostEqual(maximum, ladderA.maximum) &&
         ebs_almostEqual(factor, ladderA.factor);
}

ebs_Object& egc_APhCompactCueArr::operator=(const ebs_Object& objectA) {
  if (const auto* const jets = ebs_cast<egc_APhHomCueArr>(objectA)) {
    // Goes through setCue(), so each jet is normalized on its way in.
    init(jets->size(), jets->gaborParam());
    for (int32 i = 0; i < cuesE; ++i) setCue(i, jets->cue(i));
    return *this;
  }
  if (const auto* const reduced = ebs_cast<egc_APhReducedCueArr>(objectA)) {
    // Comes first because it raises on data that do not fit before it resizes dataE, which leaves
    // this array as it was.
    reduced->extractCues(dataE);
    cuesE = reduced->size();
    ladderE = reduced->ladder();
    blockSizeE = static_cast<int32>(ladderE.size());
    return *this;
  }
  return ebs_TmplRecord::operator=(objectA);
}

// Reads into a local array, so a stream that fails a check leaves this one unchanged.
esm_InStream& egc_APhCompactCueArr::read(esm_InStream& inA) {
  egc_APhCompactCueArr arr;
  arr.ebs_TmplRecord::read(inA);
  egc_checkSize(inA, arr.blockSizeE, arr.ladderE.size());
  // A negative count differs from its absolute value and is refused. In 64 bits even the lowest
  // int32 has one.
  egc_checkSize(inA, arr.cuesE, std::abs(int64{arr.cuesE}));
  egc_checkSize(inA, arr.dataE.size(), 2 * int64{arr.cuesE} * arr.blockSizeE);
  *this = arr;
  return inA;
}

const evc_Cue& egc_APhCompactCueArr::cue(int32) const {
  throw ert_Error(
      "const evc_Cue& egc_APhCompactCueArr::cue( int32 indexA ) "
      "const:\nFunction is not implemented");
}

void egc_APhCompactCueArr::init(int32 countA,
                                const egc_GaborParam& gaborParamA) {
  ladderE = egc_Ladder(gaborParamA);
  blockSizeE = static_cast<int32>(ladderE.size());
  // Each component takes two numbers, so 48 jets of 40 components need 3840. The product is formed
  // in 64 bits because dataE can only be sized by an int32.
  const int64 numbers = 2 * int64{countA} * blockSizeE;
  if (numbers > 0x7fffffff) {
    throw ert_RangeError("egc_APhCompactCueArr::init(): no room for %i jets",
                         countA);
  }
  dataE.size(static_cast<int32>(numbers), false);
  // Jets that are never set keep magnitude 0 and add nothing to a comparison.
  dataE.fill(0);
  cuesE = countA;
}

// Needs init() first, with wavelets of the same number as the jet has. The jet is copied, since
// normalize() changes it.
void egc_APhCompactCueArr::setCue(int32 indexA, const egc_APhCue& cueA) {
  constexpr const char* kSignature =
      "void egc_APhCompactCueArr::cue( int32 indexA, const evc_Cue& cueA ) "
      "const";
  if (cueA.size() != blockSizeE) {
    throw ert_Error("%s:\ncueA (%s) has incorrect gabor parameter", kSignature,
                    cueA.classId().name);
  }
  if (indexA < 0 || indexA >= cuesE) {
    throw ert_Error("%s:\nindexA (%i) is out of range [ 0, %i ]", kSignature,
                    indexA, cuesE - 1);
  }
  egc_APhCue jet = cueA;
  jet.normalize();
  // Jets lie one after the other, each with 2 * blockSizeE numbers. A normalized magnitude of 0.5
  // is stored as 8192; the phase is already in whole steps and is taken as it is.
  int16* number = dataE.data + 2 * int64{indexA} * blockSizeE;
  for (const ebs_AbsPhase& component : jet.components) {
    *number++ = ebs_toInt16(component.abs * (1 << kAbsBits));
    *number++ = component.phase.steps;
  }
}

// Two numbers share a word: 2 jets of 40 components are 160 numbers, or 80 words, and 92 with the
// header.
int32 egc_APhCompactCueArr::exportSize() const {
  return kCompactHeader + dataE.size() / 2;
}

int32 egc_APhCompactCueArr::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 words = exportSize();
  evc_requireRoom(words, arrSizeA, staticClassId());
  // importArr() fetches these by their index, so their order may not change. The last one counts
  // 16-bit numbers, not words.
  const uint32 header[kCompactHeader] = {
      static_cast<uint32>(words),
      staticClassId().number,
      kVersion,
      static_cast<uint32>(blockSizeE),
      static_cast<uint32>(cuesE),
      static_cast<uint32>(ladderE.levels),
      static_cast<uint32>(ladderE.directions),
      evc_toWord(ladderE.maximum),
      evc_toWord(ladderE.factor),
      evc_toWord(ladderE.sigma),
      evc_toWord(ladderE.precision),
      static_cast<uint32>(dataE.size())};
  uint32* word = std::copy_n(header, kCompactHeader, arrA);
  for (int32 i = 0; i < dataE.size(); i += 2) {
    *word++ = halves(dataE[i], dataE[i + 1]);
  }
  return words;
}

int32 egc_APhCompactCueArr::importArr(const uint32* arrA, int32 arrSizeA) {
  constexpr const char* kSignature =
      "int32 egc_APhCompactCueArr::importArr( const uint32* arrA, int32 "
      "arrSizeA )";
  if (arrSizeA >= 2 &&
      arrA[1] == egc_APhReducedCueArr::staticClassId().number) {
    // The reduced template is unpacked at once, and what is returned is its own length, not that
    // of the compact form.
    egc_APhReducedCueArr reduced;
    const int32 words = reduced.importArr(arrA, arrSizeA);
    *this = static_cast<const ebs_Object&>(reduced);
    return words;
  }
  checkTemplate(arrA, arrSizeA, kSignature,
                arrSizeA >= 2 && arrA[1] == staticClassId().number);
  // Words up to 11 are read below, and arrA[0] - kCompactHeader is unsigned and would wrap around
  // for a shorter template.
  if (arrA[0] < kCompactHeader) raise(kSignature, "Data corrupt");
  // Kept apart from ladderE until all checks have passed.
  egc_Ladder ladder;
  ladder.levels = static_cast<int32>(arrA[5]);
  ladder.directions = static_cast<int32>(arrA[6]);
  ladder.maximum = evc_toFloat(arrA[7]);
  ladder.factor = evc_toFloat(arrA[8]);
  ladder.sigma = evc_toFloat(arrA[9]);
  ladder.precision = evc_toFloat(arrA[kCompactHeader - 2]);
  // In 64 bits the product of jets and block size cannot overflow, whatever the two words hold.
  const int64 blockSize = static_cast<int32>(arrA[3]);
  const int64 cues = static_cast<int32>(arrA[4]);
  const uint32 values = arrA[kCompactHeader - 1];
  // There may be more than the jets need.
  if (ladder.levels < 0 || ladder.directions < 0 || cues < 0 ||
      blockSize != ladder.size() || values / 2 > arrA[0] - kCompactHeader ||
      cues * blockSize > values / 2) {
    raise(kSignature, "Data corrupt");
  }
  // Only what the jets need is copied, one word for each component.
  const auto words = static_cast<uint32>(cues * blockSize);
  ladderE = ladder;
  blockSizeE = static_cast<int32>(blockSize);
  cuesE = static_cast<int32>(cues);
  dataE.size(static_cast<int32>(2 * words), false);
  for (uint32 i = 0; i < words; ++i) {
    dataE[static_cast<int32>(2 * i)] = lowHalf(arrA[kCompactHeader + i]);
    dataE[static_cast<int32>(2 * i + 1)] = highHalf(arrA[kCompactHeader + i]);
  }
  // The length the template states, surplus data included, and not just the words that were used.
  return static_cast<int32>(arrA[0]);
}

// absBits and phsBits have to be set before jets are assigned, as pack() cuts the numbers to these
// widths.
ebs_Object& egc_APhReducedCueArr::operator=(const ebs_Object& objectA) {
  if (ebs_cast<egc_APhHomCueArr>(objectA) != nullptr) {
    egc_APhCompactCueArr compact;
    pack(static_cast<const egc_APhCompactCueArr&>(compact.copy(objectA)));
    return *this;
  }
  if (const auto* const compact = ebs_cast<egc_APhCompactCueArr>(objectA)) {
    pack(*compact);
    return *this;
  }
  return ebs_TmplRecord::operator=(objectA);
}

// Divides the bits at hand by the jets instead of multiplying, since the product could exceed 64
// bits. With 5 + 6 bits and 40 components a jet needs 440 bits. For 10 jets, 138 words have 4416
// bits, or 441 for each, which is enough; 137 words leave 438 and are refused.
bool egc_APhReducedCueArr::isWhole() const {
  if (absBits < 1 || absBits > kAbsBits || phsBits < 1 || phsBits > kPhsBits ||
      levelsE < 0 || directionsE < 0 || cuesE < 0) {
    return false;
  }
  // Few bits more than there are would overflow: no step may.
  const int64 bits = ladder().size() * (absBits + phsBits);
  return cuesE == 0 || bits <= int64{dataE.size()} * 32 / cuesE;
}

esm_InStream& egc_APhReducedCueArr::read(esm_InStream& inA) {
  egc_APhReducedCueArr arr;
  arr.ebs_TmplRecord::read(inA);
  if (!arr.isWhole()) {
    inA.raiseParseError("%i words cannot hold %i jets of %i and %i bits",
                        arr.dataE.size(), arr.cuesE, arr.absBits, arr.phsBits);
  }
  *this = arr;
  return inA;
}

const evc_Cue& egc_APhReducedCueArr::cue(int32) const {
  throw ert_Error(
      "const evc_Cue& egc_APhReducedCueArr::cue( int32 indexA ) "
      "const:\nFunction is not implemented");
}

egc_Ladder egc_APhReducedCueArr::ladder() const {
  egc_Ladder ladder;
  ladder.levels = levelsE;
  ladder.directions = directionsE;
  ladder.maximum = maximumE;
  ladder.factor = factorE;
  ladder.sigma = sigmaE;
  ladder.precision = precisionE;
  return ladder;
}

// Writes the components without gaps, starting at the lowest bit of each word, with the magnitude
// below its phase. Codes may cross from one word into the next. extractCues() has to follow the
// same layout.
void egc_APhReducedCueArr::pack(const egc_APhCompactCueArr& cuesA) {
  constexpr const char* kSignature =
      "egc_APhReducedCueArr& egc_APhReducedCueArr::operator=( const "
      "egc_APhCompactCueArr& aphCompactCueArrA )";
  if (absBits < 1 || absBits > kAbsBits) {
    throw ert_Error("%s:\nabsBitsE = '%i' is out of allowed range [1,14]",
                    kSignature, absBits);
  }
  if (phsBits < 1 || phsBits > kPhsBits) {
    throw ert_Error("%s:\nphsBitsE = '%i' is out of allowed range [1,16]",
                    kSignature, phsBits);
  }
  const egc_Ladder& ladder = cuesA.ladder();
  levelsE = static_cast<int16>(ladder.levels);
  directionsE = static_cast<int16>(ladder.directions);
  maximumE = ladder.maximum;
  factorE = ladder.factor;
  sigmaE = ladder.sigma;
  precisionE = ladder.precision;
  cuesE = cuesA.size();

  const int32 largestAbs = (1 << absBits) - 1;
  const uint32 phsMask = (1u << phsBits) - 1;
  const ebs_ShortArr& data = cuesA.data();
  // Holds at most 31 bits left over and 30 new ones, so 64 bits suffice.
  uint64 window = 0;
  int32 filled = 0;
  dataE.free();
  for (int32 i = 0; i < data.size(); i += 2) {
    // A magnitude of 1, or one that rounds up to it, has no code of its own.
    const int32 abs =
        std::clamp(shorten(data[i], kAbsBits - absBits), 0, largestAbs);
    // Phases are circular and are not clamped. With 6 bits, 32767 rounds up to 32, which is read
    // back as -32768, the next step around the circle. The mask also removes the sign bits of
    // negative phases.
    const int32 phs = shorten(data[i + 1], kPhsBits - phsBits);
    window |= static_cast<uint64>(abs) << filled;
    window |= static_cast<uint64>(static_cast<uint32>(phs) & phsMask)
              << (filled + absBits);
    filled += absBits + phsBits;
    if (filled >= 32) {
      // Only the lower 32 bits go out. With 11 bits for each component the third one fills 33, so
      // a word is written and 1 bit stays.
      dataE.append(static_cast<int32>(window));
      window >>= 32;
      filled -= 32;
    }
  }
  // The last word is filled up with zeros.
  if (filled > 0) dataE.append(static_cast<int32>(window));
}

void egc_APhReducedCueArr::extractCues(ebs_ShortArr& arrA) const {
  if (!isWhole()) raise("egc_APhReducedCueArr::extractCues()", "Data corrupt");
  const int64 components = ladder().size() * cuesE;
  // Twice this limit, 0x7ffffffe, is the largest even size that an int32 can hold.
  if (components > 0x3fffffff) {
    raise("egc_APhReducedCueArr::extractCues()", "too many components");
  }
  arrA.size(static_cast<int32>(2 * components), false);
  uint64 window = 0;
  int32 available = 0;
  const int32* word = dataE.data;
  for (int32 i = 0; i < arrA.size(); i += 2) {
    // Takes the next word only when the window lacks a whole component. isWhole() has made sure
    // that the words last for all of them.
    if (available < absBits + phsBits) {
      window |= static_cast<uint64>(static_cast<uint32>(*word++)) << available;
      available += 32;
    }
    const auto code = static_cast<uint32>(window);
    // Back to the scale of 16384, with the lost bits zero: the 5-bit code 2 becomes 1024, where
    // 1000 may have been put in.
    arrA[i] = static_cast<int16>((code & ((1u << absBits) - 1))
                                 << (kAbsBits - absBits));
    // Bits of the next component may still lie above the phase. The shift moves them beyond bit
    // 15, and the cast drops them, so no mask is needed.
    arrA[i + 1] = static_cast<int16>((code >> absBits) << (kPhsBits - phsBits));
    window >>= absBits + phsBits;
    available -= absBits + phsBits;
  }
}

int32 egc_APhReducedCueArr::exportSize() const {
  return kReducedHeader + dataE.size();
}

int32 egc_APhReducedCueArr::exportArr(uint32* arrA, int32 arrSizeA) const {
  const int32 words = exportSize();
  evc_requireRoom(words, arrSizeA, staticClassId());
  // Read back by index in importArr(). Of each pair in one word the first is the low half.
  const uint32 header[kReducedHeader] = {static_cast<uint32>(words),
                                         staticClassId().number,
                                         kVersion,
                                         halves(absBits, phsBits),
                                         halves(levelsE, directionsE),
                                         evc_toWord(maximumE),
                                         evc_toWord(factorE),
                                         evc_toWord(sigmaE),
                                         evc_toWord(precisionE),
                                         static_cast<uint32>(cuesE),
                                         static_cast<uint32>(dataE.size())};
  std::copy(dataE.begin(), dataE.end(),
            std::copy_n(header, kReducedHeader, arrA));
  return words;
}

int32 egc_APhReducedCueArr::importArr(const uint32* arrA, int32 arrSizeA) {
  constexpr const char* kSignature =
      "int32 egc_APhReducedCueArr::importArr( const uint32* arrA, int32 "
      "arrSizeA )";
  checkTemplate(arrA, arrSizeA, kSignature,
                arrSizeA >= 2 && arrA[1] == staticClassId().number);
  // The first test keeps the header inside the template and the subtraction from wrapping around.
  // The second bounds the data by the template, which checkTemplate() has found to fit the buffer.
  if (arrA[0] < kReducedHeader ||
      arrA[kReducedHeader - 1] > arrA[0] - kReducedHeader) {
    raise(kSignature, "Data corrupt");
  }
  egc_APhReducedCueArr arr;
  arr.absBits = lowHalf(arrA[3]);
  arr.phsBits = highHalf(arrA[3]);
  arr.levelsE = lowHalf(arrA[4]);
  arr.directionsE = highHalf(arrA[4]);
  arr.maximumE = evc_toFloat(arrA[5]);
  arr.factorE = evc_toFloat(arrA[6]);
  arr.sigmaE = evc_toFloat(arrA[7]);
  arr.precisionE = evc_toFloat(arrA[8]);
  arr.cuesE = static_cast<int32>(arrA[9]);
  arr.dataE.size(static_cast<int32>(arrA[kReducedHeader - 1]), false);
  std::copy_n(arrA + kReducedHeader, arrA[kReducedHeader - 1],
              arr.dataE.begin());
  // Bit widths and counts are unchecked up to here. extractCues() shifts and reads by them, so
  // they are tested before this array takes them over.
  if (!arr.isWhole()) raise(kSignature, "Data corrupt");
  *this = arr;
  return static_cast<int32>(arrA[0]);
}

FACE_NAMESPACE_END
