/*
 * Tests comparing and importing templates, both well-formed and spoiled. Cues are made from a few
 * features, exported to words and compared there, with the similarity of the cues themselves as
 * the reference. Other templates are written out word by word, to reach cases that an export would
 * not produce.
 */
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/Template.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CompactCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

int32 sizeOf(const std::vector<uint32>& wordsA) {
  return static_cast<int32>(wordsA.size());
}

evc_CompactCue makeCompactCue(std::initializer_list<float> featuresA) {
  evc_CompactCue cue;
  cue.create(makeFloatCue(featuresA), 16);
  return cue;
}

evc_CueArr makeCueArr() {
  evc_CueArr arr;
  arr.cues.append().set(makeCompactCue({-1, 0}));
  // The best match for {1, 1}: the products are -1, 3 and 2. It stands in the middle, so that
  // taking just the first or the last cue would fail.
  arr.cues.append().set(makeCompactCue({2, 1}));
  arr.cues.append().set(makeCompactCue({1, 1}));
  return arr;
}

TEST(TemplateTest, OfAnArrayTheBestCueCounts) {
  const evc_CompactCue cue = makeCompactCue({1, 1});
  const std::vector<uint32> words = exported(cue);
  const std::vector<uint32> arr = exported(makeCueArr());
  const float best = cue.sim(makeCompactCue({2, 1}));
  EXPECT_NEAR(evc_sim(words.data(), arr.data()), best, 1e-4);
  EXPECT_NEAR(evc_sim(arr.data(), words.data()), best, 1e-4);
  EXPECT_EQ(evc_wordSum(arr.data(), sizeOf(arr)), 0xffffffff);

  const std::vector<uint32> empty = exported(evc_CueArr());
  // Only the header: 16 bytes, the class number, no cues, and the word that brings the sum to
  // 0xFFFFFFFF.
  EXPECT_THAT(empty, ElementsAre(16, 0x15007, 0, 0xffffffff - 16 - 0x15007));
  EXPECT_EQ(evc_sim(words.data(), empty.data()), 0);

  evc_CueArr imported;
  EXPECT_EQ(imported.importArr(arr.data(), sizeOf(arr)), sizeOf(arr));
  EXPECT_NEAR(imported.cue(1).sim(cue), best, 1e-4);
  EXPECT_THAT(errorOf([&] { imported.importArr(words.data(), sizeOf(words)); }),
              HasSubstr("detected id is of object evc_CompactCue"));
  // The refused import has left the three cues from before.
  EXPECT_EQ(imported.size(), 3);
}

TEST(TemplateTest, RefusesWhatIsNoTemplate) {
  const std::vector<uint32> words = exported(makeCompactCue({1}));
  EXPECT_THAT(errorOf([&] { evc_sim(words.data(), 1, words.data(), 12); }),
              HasSubstr("Corrupt data"));
  // Two words, as its length says, so it passes the size check and fails by its class number.
  const uint32 other[] = {8, 0x1500F};
  EXPECT_THAT(errorOf([&] { evc_sim(words.data(), other); }),
              HasSubstr("unsupported format"));
  const uint32 emptyArr[] = {16, 0x15007, 0, 0};
  // The same unsupported template raises nothing here, because an empty array has no cue to
  // compare it with.
  EXPECT_EQ(evc_sim(other, emptyArr), 0);
  evc_CueArr arr;
  // An array of six words: four of header, then one template of two words with another class
  // number.
  const uint32 relator[] = {24, 0x15007, 1, 0, 8, 0x15004};
  EXPECT_THAT(errorOf([&] { arr.importArr(relator, 6); }),
              HasSubstr("Data Corrupt"));
}

TEST(TemplateTest, EndsWithSpoiledArrays) {
  const std::vector<uint32> words = exported(makeCueArr());
  // Each word leads to nine calls, one with the template cut and eight with the word replaced. On
  // average more than one of them must raise.
  EXPECT_GT(raisedForSpoiled(words,
                             [&](const uint32* arrA, int32 sizeA) {
                               evc_CueArr().importArr(arrA, sizeA);
                               // Reached only with arrays that the import has let pass.
                               evc_sim(arrA, sizeA, words.data(),
                                       sizeOf(words));
                             }),
            sizeOf(words));
  // One within the other, each of which says that it has one more.
  std::vector<uint32> nested;
  // From the outside in: the first header claims all 160000 bytes, the last one 16 bytes and no
  // content. The lengths are all true, so it is the depth alone that has to stop the recursion.
  for (uint32 i = 10000; i > 0; --i) {
    nested.insert(nested.end(), {i * 16, 0x15007, i > 1, 0});
  }
  EXPECT_THAT(errorOf([&] {
                evc_sim(nested.data(), sizeOf(nested), words.data(),
                        sizeOf(words));
              }),
              HasSubstr("nested"));
  EXPECT_THAT(
      errorOf([&] { evc_CueArr().importArr(nested.data(), sizeOf(nested)); }),
      HasSubstr("nested"));
}

}  // namespace

FACE_NAMESPACE_END
