#include "albari/vision/halvek_legacy/VisualSensing/Toolkit/Module.h"

#include <utility>

#include "albari/vision/halvek_legacy/Kernel/common/src/API/test_util.h"

FACE_NAMESPACE_BEGIN

namespace {

using testing::HasSubstr;

template <typename Function>
std::string toolkitErrorOf(const Function& functionA) {
  try {
    functionA();
  } catch (const vtk_Error& error) {
    return error.text;
  }
  return "";
}

vtk_GeneralModule moduleOf(const std::string& textA) {
  vtk_init();
  vtk_GeneralModule module;
  module.read(textA.data(), static_cast<uint32>(textA.size()));
  return module;
}

TEST(ToolkitModuleTest, LoadsAModuleAndRunsIt) {
  vtk_GeneralModule module = moduleOf(written(esa_TestModule()));
  EXPECT_FALSE(module.canExecute("set max objects"));
  ASSERT_TRUE(module.canExecute("set gain"));
  const float gain = 0.7f;
  module.execute("set gain", &gain);
  const vtk_GeneralModule copy = module;
  epi_CommonDCR carrier;
  carrier.setTopFlag(true);
  for (const vtk_GeneralModule* const each : {&std::as_const(module), &copy}) {
    each->in(vtk_DCR(carrier));
    EXPECT_TRUE(each->out().carrier.topFlag());
  }
  module.in(vtk_DCR(carrier));
  EXPECT_EQ(module.out().carrier.confidence(), gain);
}

TEST(ToolkitModuleTest, SaysWhatGoesWrong) {
  vtk_GeneralModule module = moduleOf(written(esa_TestModule()));
  EXPECT_THAT(toolkitErrorOf([&] { module.execute("set roll", nullptr); }),
              HasSubstr("void* vtk_Module::execute( const char* nameA, const "
                        "void* argPtrA ):\n"));
  EXPECT_THAT(toolkitErrorOf([&] { module.read("ebs_IntObj 7 ", 13); }),
              HasSubstr("invalid object 'ebs_IntObj' in memory buffer"));
  EXPECT_THAT(toolkitErrorOf([&] { module.read("esa_Test", 8); }),
              HasSubstr("Reading memory buffer\n"));
  EXPECT_EQ(toolkitErrorOf([&] { module.execute("set gain", nullptr); }),
            "vtk_Error epi_Module& vtk_GeneralModule::module(): module is not "
            "loaded");
  EXPECT_THAT(toolkitErrorOf([&] { module.in(vtk_DCR(epi_CommonDCR())); }),
              HasSubstr("module is not loaded"));
}

}  // namespace

FACE_NAMESPACE_END
