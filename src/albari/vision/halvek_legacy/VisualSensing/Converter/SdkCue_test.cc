/*
 * Checks the cue that holds a bare template, and the relator that goes with it. The words that
 * compactCue() exports go in by conversion, import, borrowing or reading, and have to come out the
 * same. Other words are cut short, do not add up or have made-up headers, and have to end in an
 * error, in -1 or in an empty cue.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Converter/SdkCue.h"

#include <vector>

#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/FloatCue.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"
#include "albari/vision/halvek_legacy/VisualSensing/Converter/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

evc_CompactCue compactCue() {
  evc_CompactCue cue;
  cue.create(makeFloatCue({0.6f, 0.8f}), 16);
  return cue;
}

TEST(SdkCueTest, HoldsTheTemplateOfAnyCue) {
  const std::vector<uint32> words = exported(compactCue());
  const vcv_SdkCue fromCue(compactCue());
  EXPECT_EQ(exported(fromCue), words);
  EXPECT_EQ(exported(vcv_SdkCue(evc_ExtCue(words.data()))), words);
  vcv_SdkCue imported;
  EXPECT_EQ(imported.importArr(words.data(), fromCue.exportSize()),
            fromCue.exportSize());
  EXPECT_EQ(exported(imported), words);
  // One word less than the template claims. The failed import leaves the earlier template in
  // place, which is why the export below finds too little room.
  EXPECT_EQ(imported.importArr(words.data(), fromCue.exportSize() - 1), -1);
  uint32 word = 0;
  EXPECT_EQ(imported.exportArr(&word, 1), -1);
  EXPECT_NE(errorOf([] { vcv_SdkCue cue{ebs_IntArr()}; }), "");
}

// Else it would be stored as an empty one.
TEST(SdkCueTest, SaysWhichCueHasNoTemplate) {
  EXPECT_THAT(errorOf([] { vcv_SdkCue cue{makeFloatCue({1})}; }),
              HasSubstr("not implemented in 'evc_FloatCue'"));
}

TEST(SdkCueTest, CopiesAndStoresTemplatesOfOthers) {
  const std::vector<uint32> words = exported(compactCue());
  vcv_SdkCue borrowing;
  borrowing.create(words.data(), false);
  EXPECT_EQ(borrowing.data(), words.data());
  // The copy has words of its own, though the cue it is made from only borrows.
  const vcv_SdkCue copy = borrowing;
  EXPECT_NE(copy.data(), words.data());
  EXPECT_EQ(exported(copy), words);
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    vcv_SdkCue stored;
    readFrom(written(borrowing, ioType), stored, ioType);
    EXPECT_EQ(exported(stored), words);
  }
}

TEST(SdkCueTest, RefusesTemplatesThatDoNotAddUp) {
  std::vector<uint32> words = exported(compactCue());
  // One more in a single word is enough to spoil the sum.
  ++words.back();
  vcv_SdkCue cue;
  EXPECT_THAT(errorOf([&] { cue.create(words.data(), true); }),
              HasSubstr("consistency check failed"));
  EXPECT_THAT(errorOf([&] { cue.create(nullptr, true); }),
              HasSubstr("consistency check failed"));
  // The same words are accepted when they are only borrowed.
  cue.create(words.data(), false);
  EXPECT_EQ(cue.data(), words.data());
  EXPECT_NE(errorOf([&] {
              readFrom("vcv_SdkCue 1.00 { data = ebs_IntArr ( 12 1 ) }", cue);
            }),
            "");
  // The borrowed pointer from above is gone, too, since read() frees the cue before it starts.
  EXPECT_EQ(cue.data(), nullptr);
}

TEST(SdkCueTest, FindsTheFormatBehindEveryHeader) {
  const auto formatOf = [](std::vector<uint32> wordsA) {
    // Fills in the length in bytes, so that six words get 24. The sum may be wrong, as the cue
    // only borrows, and wordsA outlives it.
    wordsA[0] = static_cast<uint32>(wordsA.size()) * 4;
    vcv_SdkCue cue;
    cue.create(wordsA.data(), false);
    return cue.formatId();
  };
  // Taken for another cue class, the number in word 1 would make this 9.
  EXPECT_EQ(formatOf({0, 0x42E008, 7, 9, 0, 1}), 7);
  EXPECT_EQ(formatOf({0, 7, 0, 9, 0}), 7);
  EXPECT_EQ(formatOf({0, evc_CompactCue::staticClassId().number, 0, 7, 0}), 7);
  EXPECT_EQ(formatOf({0, 7}), -1);
  EXPECT_EQ(vcv_SdkCue().formatId(), -1);
}

TEST(SdkCueRelatorTest, HasAnotherRelatorCompare) {
  const vcv_SdkCue cue(compactCue());
  evc_CompactCueRelator raw;
  raw.simMap = evc_SM_RAW_SIM;
  vcv_SdkCueRelator relator(raw);
  EXPECT_NEAR(relator.sim(cue, cue), 1, 1e-3);
  EXPECT_TRUE(relator.isCue1Class(vcv_SdkCue::staticClassId()));
  EXPECT_FALSE(relator.isCue2Class(evc_FloatCue::staticClassId()));
  EXPECT_EQ(relator.imageStamp(cue), 0u);
  EXPECT_THAT(errorOf([&] { relator.sim(cue, compactCue()); }),
              HasSubstr("incorrect cue (vcv_SdkCue, evc_CompactCue)"));
  // The empty cue is of the right class, so the error comes from the relator inside.
  EXPECT_NE(errorOf([&] { relator.sim(cue, vcv_SdkCue()); }), "");

  evc_ExtRelator extRelator;
  EXPECT_THAT(errorOf([&] { vcv_SdkCueRelator other(extRelator); }),
              HasSubstr("simRelatorPtrE == NULL"));
  extRelator.relator = &raw;
  EXPECT_NEAR(vcv_SdkCueRelator(extRelator).sim(cue, cue), 1, 1e-3);
}

TEST(SdkCueRelatorTest, IsOfTheKindOfTheOtherRelator) {
  class QuantisedRelator : public evc_Relator {
   public:
    int32 relatorFlag() const override { return 1; }
  };
  vcv_SdkCueRelator relator;
  relator.relatorRef.ptr.adopt(new QuantisedRelator);
  // The flag can be 1 only if the call is passed on to the relator held.
  EXPECT_EQ(relator.relatorFlag(), 1);
}

}  // namespace

FACE_NAMESPACE_END
