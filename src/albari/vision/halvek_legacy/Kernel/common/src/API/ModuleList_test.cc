#include "albari/vision/halvek_legacy/Kernel/common/src/API/ModuleList.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/DataChannel.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ObjectFList.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/ValueObj.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr char kModuleFile[] = R"(epi_ModuleList
epi_Module version = 2.01
module id = 1
process approved only = true
epi_ModuleList version = 2.00
module list mode = SequentialProcessing
epi_CopyCnv
epi_Module version = 2.01
module id = 2
process approved only = true
epi_CopyCnv version = 2.00
copy epi_IMAGE_ID to epi_TRACK_ID
end_of_list
epi_StatusCnv
epi_Module version = 2.01
module id = 3
process approved only = true
epi_StatusCnv version = 2.00
status AND = 0XFFFFFFFF
status XOR = 0X1
end_of_list
)";

epi_CommonDCR approvedCarrier() {
  epi_CommonDCR carrier;
  carrier.imageID(42);
  carrier.setTopFlag(true);
  return carrier;
}

esa_TestModule testModule(float gainA, uint32 idA = 0) {
  esa_TestModule module;
  module.gain = gainA;
  module.moduleId = idA;
  return module;
}

// Each level must not ask the next one twice.
TEST(ModuleListTest, RunsListsInLists) {
  epi_ModuleList list;
  list.insert(0, testModule(2));
  for (int32 level = 0; level < 60; ++level) {
    epi_ModuleList outer;
    outer.insert(0, list);
    list = outer;
  }
  EXPECT_EQ(list.dataFlowType(), epi_DATA_PROCESS);
  EXPECT_TRUE(list.process(approvedCarrier()).topFlag());
}

TEST(ModuleListTest, RunsASingleChannel) {
  epi_DataChannel channel;
  channel.maxBufferSize(1);
  epi_ModuleList list;
  list.append(channel);
  EXPECT_EQ(list.dataFlowType(), epi_DATA_PROCESS);
  EXPECT_EQ(list.process(approvedCarrier()).imageID(), 42);
}

TEST(ModuleListTest, RunsAModuleFile) {
  const std::filesystem::path folder =
      std::filesystem::path(testing::TempDir()) / "module_list_test";
  std::filesystem::create_directories(folder);
  std::ofstream(folder / "demo.emd") << kModuleFile;
  setenv("TQL_PATH", folder.c_str(), 1);
  ebs_ObjectRef ref;
  readFrom("\"demo.emd\"", ref);
  std::filesystem::remove_all(folder);

  auto& list = ref.object<epi_ModuleList>();
  const epi_CommonDCR result = list.process(approvedCarrier());
  EXPECT_EQ(result.trackIdOrMinusOne(), 42);
  EXPECT_EQ(result.status(), ebs_BitField(0x81000001));
  EXPECT_EQ(list.process(epi_CommonDCR()).trackIdOrMinusOne(), -1);

  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    epi_ModuleList other;
    readFrom(written(list, ioType), other, ioType);
    EXPECT_EQ(written(other), written(list));
    EXPECT_EQ(other.process(approvedCarrier()).trackIdOrMinusOne(), 42);
  }
}

TEST(ModuleListTest, LosesNoModuleOfACutFileUnnoticed) {
  epi_ModuleList list;
  readFrom(kModuleFile, list);
  list.sharedItems.items.append(epi_SharedItem());
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    const std::string data = written(list, ioType);
    for (size_t size = 0; size < data.size(); ++size) {
      epi_ModuleList cut;
      const std::string error =
          errorOf([&] { readFrom(data.substr(0, size), cut, ioType); });
      // Only the end may be missing, where comments and shared items stand.
      EXPECT_TRUE(!error.empty() || cut.size() == 2) << size;
    }
  }
}

TEST(ModuleListTest, FramesItsModulesWithTitles) {
  epi_ModuleList list;
  list.append(testModule(1));
  EXPECT_THAT(written(list),
              testing::HasSubstr("\n#         ( 0 )   Module esa_TestModule" +
                                 std::string(40, ' ') + "#\n"));
}

struct SelectionCase {
  const char* name;
  epi_ModuleListMode mode;
  float gains[3];
  uint32 winner;  // By its id.
};

class SelectionTest : public testing::TestWithParam<SelectionCase> {};

// Tells in the carrier who it was.
class TellingModule : public esa_TestModule {
 public:
  ebs_ObjectPtr clone() const override {
    ebs_ObjectPtr clone;
    clone.adopt(new TellingModule(*this));
    return clone;
  }

 private:
  void inProcess() override {
    esa_TestModule::inProcess();
    commonDCR().set<ebs_IntObj>(epi_LM_ID).value = moduleId;
  }
};

TEST_P(SelectionTest, TakesTheBestResult) {
  epi_ModuleList list;
  list.mode = GetParam().mode;
  uint32 id = 0;
  for (const float gain : GetParam().gains) {
    TellingModule module;
    module.gain = gain;
    module.moduleId = id++;
    list.append(module);
  }
  epi_CommonDCR face = approvedCarrier();
  face.set<ebs_IntObj>(epi_TOOLKIT_GRAPH);
  const epi_CommonDCR result = list.process(face);
  EXPECT_TRUE(result.contains(epi_TOOLKIT_GRAPH));  // For hosts.
  EXPECT_EQ(result.object<ebs_IntObj>(epi_LM_ID).value,
            static_cast<int32>(GetParam().winner));
  EXPECT_EQ(result.confidence(), GetParam().gains[GetParam().winner]);
}

INSTANTIATE_TEST_SUITE_P(
    ModuleList, SelectionTest,
    testing::Values(
        SelectionCase{
            "Best", epi_SELECT_HIGHEST_CONFIDENCE, {0.1f, 0.3f, 0.2f}, 1},
        SelectionCase{"LastOfTheBest",
                      epi_SELECT_HIGHEST_CONFIDENCE,
                      {0.1f, 0.3f, 0.3f},
                      2},
        SelectionCase{"FirstOfTheBestToSaveMemory",
                      epi_SELECT_HIGHEST_CONFIDENCE_MEMORY_EFFICIENT,
                      {0.1f, 0.3f, 0.3f},
                      1},
        SelectionCase{
            "FirstApproved", epi_SELECT_FIRST_APPROVAL, {0.1f, 0.6f, 0.9f}, 1},
        SelectionCase{"BestIfNoneIsApproved",
                      epi_SELECT_FIRST_APPROVAL,
                      {0.1f, 0.3f, 0.2f},
                      1}),
    [](const auto& info) { return std::string(info.param.name); });

TEST(ModuleListTest, SendsCommandsToTheOneThatKnowsThem) {
  epi_ModuleList list;
  const float gain = 0.5f;
  EXPECT_THAT(errorOf([&] { list.execute("set gain", &gain); }),
              testing::EndsWith("no function matches command 'set gain'"));
  list.append(testModule(1));
  list.execute("set gain", &gain);
  EXPECT_EQ(list.process(approvedCarrier()).confidence(), gain);
  list.append(testModule(1));
  EXPECT_THAT(errorOf([&] { list.execute("set gain", &gain); }),
              testing::HasSubstr("Ambiguous command 'set gain'"));
}

TEST(ModuleListTest, SharesItemsWithTheModulesInside) {
  epi_ModuleList outer;
  epi_SharedItem item;
  item.name = "mean face";
  item.sharedRef.set(ebs_makeObj<ebs_IntObj>(7));
  outer.sharedItems.items.append(item);
  epi_ModuleList inner;
  inner.append(testModule(1));
  auto& module = static_cast<epi_ModuleList&>(outer.append(inner)).module(0);
  ASSERT_TRUE(module.sharedObject("mean face"));
  EXPECT_FALSE(module.sharedObject("other"));

  // Who still holds a module when its list is gone finds nothing.
  const epi_ModulePtr kept(&module);
  outer.free();
  EXPECT_FALSE(kept->sharedObject("mean face"));
}

TEST(ModuleListTest, SurvivesItsOwnAssignment) {
  epi_ModuleList list;
  epi_ModuleList inner;
  inner.append(testModule(1, 5));
  list.append(inner);
  const epi_ModuleList& self = list;
  list = self;
  ASSERT_EQ(list.size(), 1);
  list = static_cast<const epi_ModuleList&>(self.module(0));
  ASSERT_EQ(list.size(), 1);
  EXPECT_EQ(list.module(0).moduleId, 5u);
  EXPECT_THAT(errorOf([&] { list.module(1); }),
              testing::HasSubstr("indexA = 1 is out of range [ 0, 0 ]"));
}

TEST(ModuleListTest, LeavesOutEmptyModules) {
  epi_ModuleList list;
  list.append(epi_GeneralModule());
  list.append(testModule(1));
  for (const esm_IOType ioType : {esm_IO_TEXT, esm_IO_BINARY}) {
    epi_ModuleList other;
    readFrom(written(list, ioType), other, ioType);
    EXPECT_EQ(other.size(), 1);
  }
}

TEST(ModuleListTest, TakesTheModulesOfOtherLists) {
  ebs_ObjectList objects;
  objects.append(testModule(1, 3));
  objects.append(ebs_IntObj());
  epi_ModuleList list;
  list.copy(objects);
  EXPECT_EQ(list.size(), 1);
  readFrom("epi_ModuleList via " + written(ebs_ObjectRef(objects)), list);
  EXPECT_EQ(list.module(0).moduleId, 3u);
  EXPECT_THAT(errorOf([&] { readFrom("ebs_IntObj 3", list); }),
              testing::HasSubstr("cannot convert file of 'ebs_IntObj'"));
}

}  // namespace

FACE_NAMESPACE_END
