#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/CueInfo.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/VisualCue/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

TEST(CueInfoTest, TurnsIndicesIntoClustersAndBack) {
  ebs_ObjectArr cues;
  cues.append().set(makeFloatCue({1}));
  cues.append().set(makeFloatCue({2}));
  ebs_IntArr ids;
  ids.append(-1);
  ids.append(4);
  evc_CueInfoArr infos(cues, ids);
  EXPECT_EQ(infos[0].cue, cues[0].object());
  EXPECT_EQ(infos[0].inClusterId, 0);
  EXPECT_EQ(infos[1].inClusterId, 5);
  infos[0].outClusterId = 7;
  infos.convertOutClusterIdTo(ids);
  EXPECT_EQ(written(ids), "ebs_IntArr size = 2 ( 6, -1 )");
  EXPECT_EQ(infos.assignedCount(), 1);
  ids.append(0);
  EXPECT_THAT(errorOf([&] { infos.convertInClusterIdFrom(ids); }),
              HasSubstr("size mismatch"));

  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const auto read = readFrom<evc_CueInfoArr>(written(infos, ioType), ioType);
    EXPECT_EQ(written(read), written(infos));
  }
}

TEST(CueInfoTest, ReadsTheFieldsThatThereAre) {
  evc_CueInfo info;
  info.inRepelId = 3;
  readFrom("evc_CueInfo 1.00 { out confidence = 0.5 }", info);
  EXPECT_EQ(info.inRepelId, 3);
  EXPECT_EQ(info.outConfidence, 0.5f);
}

}  // namespace

FACE_NAMESPACE_END
