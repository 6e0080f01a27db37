#include "albari/vision/halvek_legacy/Kernel/common/src/API/CopyCnv.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/API/StatusCnv.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

namespace {

TEST(CopyCnvTest, CopiesSharesAndRemovesInOrder) {
  epi_CopyCnv converter;
  readFrom(
      "epi_CopyCnv epi_CopyCnv version = 2.00\n"
      "# Whatever people write.\n"
      "copy epi_USER1 epi_USER2\n"
      "reference User1 to epi_USER3  # The old name.\n\n"
      "remove epi_TRACK_ID\n"
      "remove epi_AGE\n"
      "end_of_list",
      converter);
  epi_CommonDCR carrier;
  carrier.set<ebs_IntObj>(epi_USER1).value = 1;
  carrier.set<ebs_IntObj>(epi_TRACK_ID);
  converter.in(carrier);
  carrier.object<ebs_IntObj>(epi_USER1).value = 2;
  EXPECT_EQ(carrier.object<ebs_IntObj>(epi_USER2).value, 1);
  EXPECT_EQ(carrier.object<ebs_IntObj>(epi_USER3).value, 2);
  EXPECT_FALSE(carrier.contains(epi_TRACK_ID));

  EXPECT_THAT(written(converter),
              testing::HasSubstr("copy      epi_USER1\tto epi_USER2\n"
                                 "reference epi_USER1\tto epi_USER3\n"
                                 "remove    epi_TRACK_ID\n"));
  expectStored(converter);
}

TEST(CopyCnvTest, CopiesAnEntryOntoItself) {
  epi_CopyCnv converter;
  converter.actions = {{epi_CopyCnv::Action::COPY, epi_USER1, epi_USER1}};
  epi_CommonDCR carrier;
  carrier.set<ebs_IntObj>(epi_USER1).value = 1;
  converter.in(carrier);
  EXPECT_EQ(carrier.object<ebs_IntObj>(epi_USER1).value, 1);
}

TEST(CopyCnvTest, LeavesObjectsThatOthersShare) {
  epi_CopyCnv converter;
  converter.actions = {{epi_CopyCnv::Action::COPY, epi_USER1, epi_USER2}};
  epi_CommonDCR carrier;
  carrier.set<ebs_IntObj>(epi_USER1).value = 1;
  const ebs_ObjectPtr held(&carrier.set<ebs_IntObj>(epi_USER2));
  converter.in(carrier);
  EXPECT_EQ(carrier.object<ebs_IntObj>(epi_USER2).value, 1);
  EXPECT_TRUE(*held == ebs_IntObj());
}

TEST(CopyCnvTest, RefusesOtherCommands) {
  epi_CopyCnv converter;
  EXPECT_THAT(errorOf([&] {
                readFrom("epi_CopyCnv epi_CopyCnv version = 2.00\nmove epi_AGE",
                         converter);
              }),
              testing::HasSubstr("unhandled command 'move'"));
}

TEST(StatusCnvTest, DecidesWhetherLaterModulesWork) {
  epi_StatusCnv converter;
  converter.andMask = ebs_BitField(0x7FFFFFFF);
  epi_CommonDCR carrier;
  carrier.setTopFlag(true);
  EXPECT_FALSE(converter.process(carrier).topFlag());
  converter.andMask = ebs_BitField(0xFFFFFFFF);
  converter.xorMask = ebs_BitField(0x80000000);
  EXPECT_TRUE(converter.process(epi_CommonDCR()).topFlag());
  EXPECT_FALSE(converter.process(carrier).topFlag());
}

TEST(StatusCnvTest, LeavesCarriersReadable) {
  epi_StatusCnv converter;
  converter.andMask = ebs_BitField(0);
  converter.xorMask = ebs_BitField(0x80000000);
  epi_CommonDCR carrier;
  carrier.set<ebs_IntObj>(epi_TRACK_ID).value = 5;
  const epi_CommonDCR changed = converter.process(carrier);
  EXPECT_EQ(changed.status(), ebs_BitField(0x80000000));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read = readFrom<epi_CommonDCR>(written(changed, ioType), ioType);
    EXPECT_EQ(read.trackIdOrMinusOne(), 5);
    EXPECT_TRUE(read.topFlag());
  }
}

TEST(StatusCnvTest, ExplainsItsMasksInText) {
  epi_StatusCnv converter;
  converter.xorMask = ebs_BitField(0x80000000);
  EXPECT_THAT(written(converter),
              testing::EndsWith(
                  "epi_StatusCnv version = 2.00\n"
                  "#new status = ( (old status) & (status and) ) ^ (status "
                  "xor)\n"
                  "status AND = 0XFFFFFFFF\nstatus XOR = 0X80000000\n"
                  "#### END OF epi_StatusCnv ####\n"));
  expectStored(converter);
}

}  // namespace

FACE_NAMESPACE_END
