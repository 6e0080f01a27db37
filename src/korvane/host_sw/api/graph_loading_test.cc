/*
 * Tests that compiled graphs survive being saved, found, loaded and preloaded. A typical test
 * compiles a small graph, saves it in a temporary folder, loads it for the same or other images,
 * runs it, and compares the pixels with computed ones or with those of a graph compiled afresh.
 * Several tests run once without stripes and once with them, because only graphs with stripes are
 * taken for images of another size. Others rewrite or damage the saved message, or save it for one
 * processor and look for it with another.
 */
#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <numeric>
#include <random>
#include <string>

#include "base/log_capture.h"
#include "gmock/gmock.h"
#include "gtest/gtest.h"
#include "korvane/base/message_damage.h"
#include "korvane/base/temp_folder.h"
#include "korvane/compiler/mapping/test_stages.h"
#include "korvane/host_sw/api/adding_graph.h"
#include "korvane/host_sw/api/compiled_graph.h"
#include "korvane/host_sw/api/precompiled_graphs.h"
#include "korvane/host_sw/api/proto/precompiled_graph.pb.h"
#include "korvane/host_sw/api/summing_graph.h"

namespace imx_internal {
namespace {

using precompiled_graph_proto::PrecompiledGraph;
using testing::Contains;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;
using Images = SummingGraph::Images;

// EXPECT_TRUE is used because ASSERT_TRUE cannot stand in a function that returns a value; after a
// parse failure the test goes on with what was read.
PrecompiledGraph ReadGraph(const std::string& path) {
  PrecompiledGraph graph;
  EXPECT_TRUE(graph.ParseFromString(base::ReadFile(path)));
  return graph;
}

void WriteGraph(const PrecompiledGraph& graph, const std::string& path) {
  // Binary mode keeps the bytes as they are. The temporary stream is closed at the end of the
  // statement, so the file is complete before it is next loaded.
  std::ofstream(path, std::ios::binary) << graph.SerializeAsString();
}

// Keeps graphs in named folders inside one temporary folder, with a shared folder for their
// programs. Save, Find and Load take the same folder names, and an empty name stands for the root,
// from where a search goes on into the named folders.
class GraphLoadingTest : public testing::Test {
 protected:
  ImxError Save(ImxCompiledGraph* graph, const std::string& folder) const {
    return ImxSaveCompiledGraph(folder_.PathOf(folder).c_str(),
                                IMX_kPcgFileName, programs_.c_str(), graph);
  }
  ImxFindPcgResult Find(const Images& images, const std::string& folder) const {
    // Starts with a value that the tests do not expect, so that a search that forgot to write its
    // result would be noticed. The return code has to agree with the result in every call.
    ImxFindPcgResult result = IMX_PCG_GENERIC_FAILURE;
    const ImxError error = ImxFindMatchingPrecompiledGraph(
        folder_.PathOf(folder).c_str(), IMX_kPcgFileName, programs_.c_str(),
        images.nodes(), Images::names(), 2, &summing_.info(), &result);
    EXPECT_EQ(error == IMX_SUCCESS, IsMatch(result));
    return result;
  }
  CompiledGraphPtr Load(const Images& images, const std::string& folder) const {
    // The return code can be ignored: on failure the pointer is not written and stays null.
    ImxCompiledGraph* graph = nullptr;
    ImxLoadMatchingPrecompiledGraph(
        folder_.PathOf(folder).c_str(), IMX_kPcgFileName, programs_.c_str(),
        images.nodes(), Images::names(), 2, &summing_.info(), &graph);
    return CompiledGraphPtr(graph);
  }

  // Must be declared before programs_, whose initializer asks it for a path.
  const base::TempFolder folder_;
  const std::string programs_ = folder_.PathOf("imx_bpisa_dir");
  SummingGraph summing_;
};

TEST_F(GraphLoadingTest, WorksWithWhatAnotherProcessHasSaved) {
  const Images images(64, 48);
  // The statement runs in a child process, so nothing of the compiled graph reaches this one but
  // its files. The child hands over Save's result as its exit code, and std::exit ends it without
  // destroying its copy of the fixture.
  EXPECT_EXIT(std::exit(Save(summing_.Compile(images).get(), "sum")),
              testing::ExitedWithCode(IMX_SUCCESS), "");
  EXPECT_EQ(Find(images, "sum"), IMX_PCG_EQUAL_DIMENSIONS);
  const CompiledGraphPtr graph = Load(images, "sum");
  ASSERT_NE(graph, nullptr);
  EXPECT_EQ(summing_.Run(graph.get(), images), images.ExpectedOutput());
}

TEST_F(GraphLoadingTest, GivesTheGraphThatWasCompiled) {
  for (const auto& options : {std::vector<ImxOption>(), kStripes}) {
    const Images images(100, 48, options.empty() ? 0 : 32);
    const CompiledGraphPtr compiled = summing_.Compile(images, options);
    ASSERT_NE(compiled, nullptr);
    ASSERT_EQ(Save(compiled.get(), "sum"), IMX_SUCCESS);
    const CompiledGraphPtr loaded = Load(images, "sum");
    ASSERT_NE(loaded, nullptr);
    // The capture begins after compiling and loading, so that only messages of the comparison
    // count.
    const base::LogCapture log;
    EXPECT_EQ(ImxCompareCompiledGraphs(compiled.get(), loaded.get()),
              IMX_SUCCESS);
    EXPECT_THAT(log.Errors(), IsEmpty());
  }
}

TEST_F(GraphLoadingTest, NeedsNoProgramsToMoveAnImage) {
  const Images images(64, 48);
  // ImxCreateGraphFromPipelineIr takes the same name twice if one node is an input and the other
  // an output. With no program between them, the output must equal the input.
  const char* const names[] = {"__image", "__image"};
  const GraphPtr graph = CreateGraph({}, {names[0], names[1]},
                                     {images.nodes()[0], images.nodes()[1]});
  ASSERT_EQ(Save(summing_.Compile(graph).get(), "copy"), IMX_SUCCESS);
  ImxCompiledGraph* loaded = nullptr;
  ASSERT_EQ(ImxLoadMatchingPrecompiledGraph(folder_.PathOf("copy").c_str(),
                                            IMX_kPcgFileName, programs_.c_str(),
                                            images.nodes(), names, 2,
                                            &summing_.info(), &loaded),
            IMX_SUCCESS);
  const CompiledGraphPtr owner(loaded);
  EXPECT_EQ(summing_.Run(loaded, images), images.Input());
}

TEST_F(GraphLoadingTest, TakesTablesThatNoProgramNeedsAnyMore) {
  const Images images(64, 48);
  // The program multiplies the table's value by 0 before adding it, so the table cannot change the
  // output. The loaded graph still has to accept a setting for it, as callers cannot know that it
  // is of no use.
  const GraphPtr graph = CreateGraph(
      {"[a]\n!visa\n.external_type __lut UINT 16\ninput t0 <- __in[x][y][0];\n"
       "lut t1 <- __lut, 3;\nmul t1 <- t1, 0;\nadd t0 <- t0, t1;\n"
       "output __out[x][y][0] <- t0;\nterminate;\n"},
      {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]});
  ASSERT_EQ(Save(summing_.Compile(graph).get(), "table"), IMX_SUCCESS);
  const CompiledGraphPtr loaded = Load(images, "table");
  ASSERT_NE(loaded, nullptr);
  const uint16_t values[16] = {};
  ImxParameterSetting table = {};
  table.name = "__lut";
  table.type.element_type = IMX_UINT16;
  table.type.shape.dimensions = 1;
  table.type.shape.dimension[0].extent = 16;
  table.value = values;
  ImxJob* job = nullptr;
  ASSERT_EQ(ImxCreateJob(loaded.get(), &job), IMX_SUCCESS);
  EXPECT_EQ(ImxSetLateParameters(job, &table, 1), IMX_SUCCESS);
  // Only the name changes here, so the refusal is due to the unknown name and not to the type or
  // the value.
  table.name = "__other";
  EXPECT_EQ(ImxSetLateParameters(job, &table, 1), IMX_INVALID_ARGUMENT);
  EXPECT_EQ(ImxDeleteJob(job), IMX_SUCCESS);
}

TEST_F(GraphLoadingTest, CutsOtherImagesIntoStripes) {
  const Images images(200, 64, 64);
  ASSERT_EQ(Save(summing_.Compile(images, kStripes).get(), "sum"), IMX_SUCCESS);
  // The height of 48 is below the saved 64, so even 200 columns count as smaller and not as equal.
  // With stripes of 64 columns, 130 leaves 2 beyond two stripes, and 48 does not fill one.
  for (const int32_t width : {200, 130, 48}) {
    const Images smaller(width, 48, 64);
    EXPECT_EQ(Find(smaller, "sum"), IMX_PCG_SMALLER_THAN_MAXIMUM);
    const CompiledGraphPtr graph = Load(smaller, "sum");
    ASSERT_NE(graph, nullptr);
    EXPECT_EQ(summing_.Run(graph.get(), smaller), smaller.ExpectedOutput())
        << width;
  }
}

// They were made for stripes of one width.
TEST_F(GraphLoadingTest, LetsCopiesOfAStageShareOtherStripes) {
  const Images images(640, 48, 256);
  const GraphPtr graph = SummingGraph::Create(images, /*num_processors=*/2);
  ASSERT_EQ(Save(summing_.Compile(graph, kStripes).get(), "sum"), IMX_SUCCESS);
  // By division alone, 600 columns make 3, 6, 2 and 1 stripes of these widths. The graph was
  // compiled for 640 columns in stripes of 256, so only the first width is the one it knew.
  for (const int32_t stripe_width : {256, 100, 320, 640}) {
    const Images others(600, 48, stripe_width);
    const CompiledGraphPtr loaded = Load(others, "sum");
    ASSERT_NE(loaded, nullptr);
    EXPECT_EQ(summing_.Run(loaded.get(), others), others.ExpectedOutput())
        << stripe_width;
  }
}

TEST_F(GraphLoadingTest, TakesTheBorderFromTheCaller) {
  for (const auto& options : {std::vector<ImxOption>(), kStripes}) {
    const int32_t stripe_width = options.empty() ? 0 : 32;
    const Images images(100, 48, stripe_width, /*border=*/9);
    ASSERT_EQ(Save(summing_.Compile(images, options).get(), "sum"),
              IMX_SUCCESS);
    // Only the border value differs, 5000 instead of 9, so without stripes the graph is refused
    // for that alone.
    const Images others(100, 48, stripe_width, /*border=*/5000);
    const CompiledGraphPtr graph = Load(others, "sum");
    // Without stripes, there is nothing to lay out anew.
    ASSERT_EQ(graph != nullptr, !options.empty());
    if (graph == nullptr) continue;
    EXPECT_EQ(summing_.Run(graph.get(), others), others.ExpectedOutput());
  }
}

// Whatever the caller says about the image.
TEST_F(GraphLoadingTest, KeepsBordersThatAProgramHasChosen) {
  for (const char* border :
       {"zero", "repeat", "repeat_image", "mirror_image", "mirror_interior"}) {
    for (const auto& options : {std::vector<ImxOption>(), kStripes}) {
      SCOPED_TRACE(std::string(border) + (options.empty() ? "" : ", stripes"));
      const int32_t stripe_width = options.empty() ? 0 : 32;
      // Compiles for any images, so that the expected pixels come from a fresh graph with the same
      // border rule and need not be worked out here for each of the five.
      const auto compile = [&](const Images& images) {
        const GraphPtr graph = CreateGraph(
            {"[far]\n!visa\n.property "
             "__translator_option_enforce_padding_method"
             "=\"__in:" +
             std::string(border) +
             "\"\ninput t0 <- __in[x+-3][y+2][0];\n"
             "output __out[x][y][0] <- t0;\nterminate;\n"},
            {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]});
        return summing_.Compile(graph, options);
      };
      const Images images(100, 48, stripe_width, /*border=*/9);
      ASSERT_EQ(Save(compile(images).get(), "far"), IMX_SUCCESS);
      for (const int32_t width : {100, 80}) {
        // Without stripes a graph fits only its own size, so width 80 is tried only with them.
        if (width < 100 && options.empty()) continue;
        const Images others(width, 48, stripe_width, /*border=*/9);
        const CompiledGraphPtr loaded = Load(others, "far");
        ASSERT_NE(loaded, nullptr);
        EXPECT_EQ(summing_.Run(loaded.get(), others),
                  summing_.Run(compile(others).get(), others))
            << width;
      }
    }
  }
}

// Where an image ends decides how many of its rows are there again below it.
// The simulator would not miss them.
TEST_F(GraphLoadingTest, HasRoomForTheMirroredRowsOfLowerImages) {
  // The program reads 21 rows further down, so for an image of 50 rows the output from row 29 on
  // needs rows past the end.
  const auto compile = [&](const Images& images) {
    return summing_.Compile(
        CreateGraph({R"([far]
!visa
.property __translator_option_enforce_padding_method="__in:mirror_image"
input t0 <- __in[x][y+21][0];
output __out[x][y][0] <- t0;
terminate;
)"},
                    {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]}),
        kStripes);
  };
  const auto run = [&](ImxCompiledGraph* graph, const Images& images) {
    EXPECT_FALSE(summing_.Run(graph, images).empty());
    return graph->stripes->front();
  };
  ASSERT_EQ(Save(compile(Images(64, 136, 64)).get(), "far"), IMX_SUCCESS);
  for (const int32_t height : {136, 128, 100, 50}) {
    SCOPED_TRACE(height);
    const Images images(64, height, 64);
    const CompiledGraphPtr loaded = Load(images, "far");
    ASSERT_NE(loaded, nullptr);
    const korvane::StripeConfig actual = run(loaded.get(), images);
    const korvane::StripeConfig expected = run(compile(images).get(), images);
    EXPECT_EQ(actual.stp_configurations, expected.stp_configurations);
    // A loaded graph may keep more rows than one compiled for this height, but not fewer. at()
    // throws if it lacks a buffer, which fails the test as well.
    for (const auto& [id, buffer] : expected.linebuffer_configurations) {
      EXPECT_GE(actual.linebuffer_configurations.at(id).fb_rows,
                buffer.fb_rows);
    }
  }
}

// Its border begins where the caller says.
TEST_F(GraphLoadingTest, TakesTheSizeOfAnImageInsideFromTheCaller) {
  using korvane::mapping::SumStage;
  const char* const names[] = {"__in", "__out", "__copy"};
  const auto make_image = [](int32_t width) {
    ImxCreateInternalNodeInfo info;
    info.shape.dimensions = 2;
    info.shape.dimension[0] = {IMX_MAXIMUM_SIZE, width, 0};
    info.shape.dimension[1] = {IMX_MAXIMUM_SIZE, 48, 0};
    info.border = {IMX_BORDER_CONSTANT, 9};
    ImxNode* node = nullptr;
    EXPECT_EQ(ImxCreateInternalNode(&info, &node), IMX_SUCCESS);
    return std::unique_ptr<ImxNode>(node);
  };
  // Both differ only in width. In the narrow image the columns from 48 on are border, while the
  // outer images go on to 64, so keeping the saved width can show in the output.
  const auto wide = make_image(64), narrow = make_image(48);
  for (const auto& options : {std::vector<ImxOption>(), kStripes}) {
    const Images images(64, 48, options.empty() ? 0 : 32);
    const auto compile = [&](ImxNode* inside) {
      return summing_.Compile(
          CreateGraph({SumStage("copy", {{"__in"}}, "__copy"),
                       SumStage("sum", {{"__copy", -1, 1}}, "__out")},
                      {names[0], names[1], names[2]},
                      {images.nodes()[0], images.nodes()[1], inside}),
          options);
    };
    ASSERT_EQ(Save(compile(wide.get()).get(), "sum"), IMX_SUCCESS);
    // Only the third node is not the one that was compiled for, so without stripes the graph is
    // refused because of the image inside.
    ImxNode* const nodes[] = {images.nodes()[0], images.nodes()[1],
                              narrow.get()};
    ImxCompiledGraph* loaded = nullptr;
    ImxLoadMatchingPrecompiledGraph(folder_.PathOf("sum").c_str(),
                                    IMX_kPcgFileName, programs_.c_str(), nodes,
                                    names, 3, &summing_.info(), &loaded);
    // Without stripes, there is nothing to lay out anew.
    ASSERT_EQ(loaded != nullptr, !options.empty());
    if (loaded == nullptr) continue;
    const CompiledGraphPtr owner(loaded);
    EXPECT_EQ(summing_.Run(loaded, images),
              summing_.Run(compile(narrow.get()).get(), images));
  }
}

TEST_F(GraphLoadingTest, KnowsProgramsThatBeginAnywhere) {
  const Images images(100, 48, /*stripe_width=*/32);
  const GraphPtr graph =
      CreateGraph({"[copy]\n!visa\n"
                   ".property __start_address_alignment_x=5\n"
                   ".property __start_address_alignment_y=1\n"
                   ".property __start_address_alignment_x_offset=2\n"
                   ".property __start_address_alignment_y_offset=0\n"
                   "input t0 <- __in[x][y][0];\noutput __out[x][y][0] <- t0;\n"
                   "terminate;\n"},
                  {images.names()[0], images.names()[1]},
                  {images.nodes()[0], images.nodes()[1]});
  const CompiledGraphPtr compiled = summing_.Compile(graph, kStripes);
  ASSERT_EQ(Save(compiled.get(), "copy"), IMX_SUCCESS);
  const CompiledGraphPtr loaded = Load(images, "copy");
  ASSERT_NE(loaded, nullptr);
  EXPECT_EQ(summing_.Run(loaded.get(), images),
            summing_.Run(compiled.get(), images));
}

// Programs know how many planes there are, and draw the borders of wide images.
TEST_F(GraphLoadingTest, NeedsOtherProgramsForSomeImages) {
  // The input differs between the cases only in its border and its number of planes; everything
  // else, IMX_UINT32 included, stays as compiled.
  const auto make_options = [](int32_t border, int32_t planes) {
    return HostImage::Options{0,     0,      /*stripe_width=*/32, border,
                              false, planes, IMX_UINT32};
  };
  const HostImage output(IMX_DMA_OUTPUT_NODE, 100, 48, make_options(0, 1));
  const HostImage input(IMX_DMA_INPUT_NODE, 100, 48, make_options(9, 3));
  const GraphPtr graph =
      CreateGraph({"[copy]\n!visa\ninput.b32 t0 <- __in[x+1][y][2];\n"
                   "output.b32 __out[x][y][0] <- t0;\nterminate;\n"},
                  {"__in", "__out"}, {input.node(), output.node()});
  ASSERT_EQ(Save(summing_.Compile(graph, kStripes).get(), "copy"), IMX_SUCCESS);
  // The first pair is the saved one. The second changes just the border, the third just the
  // planes; with 2 of them, the program's plane 2 would no longer exist, as planes count from 0.
  for (const auto& [border, planes] :
       {std::pair(9, 3), std::pair(7, 3), std::pair(9, 2)}) {
    const HostImage other(IMX_DMA_INPUT_NODE, 100, 48,
                          make_options(border, planes));
    ImxNode* const nodes[] = {other.node(), output.node()};
    ImxFindPcgResult result;
    EXPECT_EQ(
        ImxFindMatchingPrecompiledGraph(
            folder_.PathOf("copy").c_str(), IMX_kPcgFileName, programs_.c_str(),
            nodes, Images::names(), 2, &summing_.info(), &result),
        border == 9 && planes == 3 ? IMX_SUCCESS : IMX_FAILURE)
        << border << ", " << planes;
  }
}

// With as much of the input as its stripes need.
TEST_F(GraphLoadingTest, LaysImagesOutForTheScaleOfEachJob) {
  constexpr char kProgram[] = R"([zoom]
!visa
ldc.s st0 <- __scale, 0;
max st1 <- st0, 2048;
min st2 <- st1, 8192;
input t0 <- __in, x, st2, 0, 4096, y, 1, 0, 1, 0;
output __out[x][y][0] <- t0;
terminate;
)";
  // A step of 8192 is two columns per output column, so 128 columns reach up to input column 254,
  // within the 300 there are. The input's width therefore never limits the result.
  constexpr int32_t kWidth = 128, kHeight = 24, kInputWidth = 300;
  HostImage input(IMX_DMA_INPUT_NODE, kInputWidth, kHeight, {0, 0, 32});
  const HostImage output(IMX_DMA_OUTPUT_NODE, kWidth, kHeight, {0, 0, 32});
  ImxNode* const nodes[] = {input.node(), output.node()};
  const GraphPtr graph =
      CreateGraph({kProgram}, {"__in", "__out"}, {nodes[0], nodes[1]});
  const CompiledGraphPtr compiled = summing_.Compile(graph, kStripes);
  ASSERT_NE(compiled, nullptr);
  ASSERT_EQ(Save(compiled.get(), "zoom"), IMX_SUCCESS);
  ImxCompiledGraph* loaded = nullptr;
  ASSERT_EQ(ImxLoadMatchingPrecompiledGraph(folder_.PathOf("zoom").c_str(),
                                            IMX_kPcgFileName, programs_.c_str(),
                                            nodes, Images::names(), 2,
                                            &summing_.info(), &loaded),
            IMX_SUCCESS);
  const CompiledGraphPtr owner(loaded);

  std::vector<uint16_t> pixels(kInputWidth * kHeight);
  // Numbers the 7200 pixels from 1 on, which fits 16 bits and makes each one different, so a pixel
  // from a wrong row or column is noticed.
  std::iota(pixels.begin(), pixels.end(), 1);
  input.Write(pixels);
  for (ImxCompiledGraph* const each : {compiled.get(), loaded}) {
    // 0 and 1000 are raised to 2048, and 9000 is lowered to 8192. The scales go up and down and
    // return to 4096, so a layout left over from an earlier job would show.
    for (const int16_t scale : {4096, 8192, 0, 2048, 1000, 9000, 4096}) {
      ImxParameterSetting setting;
      setting.name = "__scale";
      setting.type.element_type = IMX_INT16;
      setting.type.shape.dimensions = 1;
      setting.type.shape.dimension[0].extent = 1;
      setting.value = &scale;
      ASSERT_TRUE(
          RunGraph(each, {input.binding(), output.binding()}, {setting}));
      // Repeats the program's own limits. A step of 4096 is one column, and the division rounds
      // down: at 2048, output column 5 shows input column 2, and at 8192 column 10.
      const int32_t zoom = std::clamp<int32_t>(scale, 2048, 8192);
      std::vector<uint16_t> expected;
      for (int32_t y = 0; y < kHeight; ++y) {
        for (int32_t x = 0; x < kWidth; ++x) {
          expected.push_back(pixels[y * kInputWidth + x * zoom / 4096]);
        }
      }
      EXPECT_EQ(output.Read(), expected) << scale;
    }
  }
}

TEST_F(GraphLoadingTest, NeedsImagesThatAreNotLarger) {
  const Images images(1024, 768, 256);
  ASSERT_EQ(Save(summing_.Compile(images, kStripes).get(), "sum"), IMX_SUCCESS);
  // Loaded directly, because ImxFindMatchingPrecompiledGraph turns every refusal into
  // IMX_PCG_NOT_FOUND and would hide the differences between them.
  const auto stored = StoredGraph::Load(
      folder_.PathOf(std::string("sum/") + IMX_kPcgFileName), programs_);
  ASSERT_TRUE(stored.ok()) << stored.status();
  const struct {
    int32_t width, height;
    ImxFindPcgResult comparison, result;
  } kCases[] = {
      {1024, 768, IMX_PCG_EQUAL_DIMENSIONS, IMX_PCG_EQUAL_DIMENSIONS},
      {640, 480, IMX_PCG_SMALLER_THAN_MAXIMUM, IMX_PCG_SMALLER_THAN_MAXIMUM},
      {2048, 768, IMX_PCG_BIGGER_THAN_MAXIMUM, IMX_PCG_NOT_FOUND},
      {2048, 480, IMX_PCG_UNEQUAL_DIMENSIONS, IMX_PCG_NOT_FOUND}};
  for (const auto& [width, height, comparison, result] : kCases) {
    const Images others(width, height, 256);
    const NamedNodes nodes = {{"__in", others.nodes()[0]},
                              {"__out", others.nodes()[1]}};
    EXPECT_EQ((*stored)->Compare(nodes, summing_.info()), comparison) << width;
    // The empty name starts the search at the root, which holds no graph itself, so the one in sum
    // has to be found one level down.
    EXPECT_EQ(Find(others, ""), result) << width;
  }
}

TEST_F(GraphLoadingTest, WithoutStripesNeedsTheSameImages) {
  ASSERT_EQ(Save(summing_.Compile(Images(64, 48)).get(), "sum"), IMX_SUCCESS);
  EXPECT_EQ(Find(Images(64, 48), "sum"), IMX_PCG_EQUAL_DIMENSIONS);
  // A graph with stripes would take the narrower image; this one has a fixed size.
  EXPECT_EQ(Find(Images(48, 48), "sum"), IMX_PCG_NOT_FOUND);
}

TEST_F(GraphLoadingTest, PreloadsGoodFilesBesideDamagedOnes) {
  const Images images(64, 48);
  const CompiledGraphPtr compiled = summing_.Compile(images);
  // Two of these stay good: a lies directly below the root, and b/7 one level deeper. The other
  // two are damaged next, one cut off after 1000 bytes and one replaced by text.
  for (const char* folder : {"a", "b/7", "cut", "lost"}) {
    ASSERT_EQ(Save(compiled.get(), folder), IMX_SUCCESS);
  }
  std::filesystem::resize_file(
      folder_.PathOf(std::string("cut/") + IMX_kPcgFileName), 1000);
  std::ofstream(folder_.PathOf(std::string("lost/") + IMX_kPcgFileName))
      << "no graph";
  std::filesystem::create_directory(folder_.PathOf("empty"));
  std::filesystem::create_directory(folder_.PathOf("pipe"));
  // Nothing ever writes to this pipe, so opening it to read would hang the test; IsReadable has to
  // turn it down first.
  ASSERT_EQ(
      mkfifo(folder_.PathOf(std::string("pipe/") + IMX_kPcgFileName).c_str(),
             0600),
      0);

  ImxPrecompiledGraphs* graphs = nullptr;
  ASSERT_EQ(
      ImxPreloadPrecompiledGraphs(folder_.PathOf("").c_str(), IMX_kPcgFileName,
                                  programs_.c_str(), &graphs),
      IMX_SUCCESS);
  const std::unique_ptr<ImxPrecompiledGraphs> owner(graphs);
  EXPECT_EQ(graphs->stored_graphs.size(), 2u);
  const auto create = [&](const char* name, CompiledGraphPtr* graph) {
    ImxCompiledGraph* new_graph = nullptr;
    const ImxError error =
        ImxCreateCompiledGraph(graphs, name, images.nodes(), Images::names(), 2,
                               &summing_.info(), &new_graph);
    graph->reset(new_graph);
    return error;
  };
  CompiledGraphPtr first, second, none;
  ASSERT_EQ(create("a", &first), IMX_SUCCESS);
  ASSERT_EQ(create("a", &second), IMX_SUCCESS);
  EXPECT_EQ(create("b", &none), IMX_SUCCESS);
  EXPECT_EQ(create("cut", &none), IMX_NOT_FOUND);
  // Both graphs came from the same stored one, so this shows that deleting one leaves the other
  // working.
  first.reset();
  EXPECT_EQ(summing_.Run(second.get(), images), images.ExpectedOutput());
}

TEST_F(GraphLoadingTest, OnlyLoadingSaysWhyNothingWasSearched) {
  const Images images(64, 48);
  const base::LogCapture log;
  // The search must stay silent, so its log is checked before Load adds messages to the same
  // capture.
  EXPECT_EQ(Find(images, "nowhere"), IMX_PCG_NOT_FOUND);
  EXPECT_THAT(log.Errors(), IsEmpty());
  EXPECT_EQ(Load(images, "nowhere"), nullptr);
  EXPECT_THAT(
      log.Errors(),
      ElementsAre("Load Matching PCGs: error opening base directory '" +
                      folder_.PathOf("nowhere") +
                      "': No such file or directory",
                  StartsWith("Load Matching PCG: could not find match! ")));
}

// They know other machine words.
TEST(StoredGraphTest, IsNotForOtherProcessors) {
  const base::TempFolder folder;
  const std::string path = folder.PathOf("");
  // The images have the saved size in each call, so only the chip can make the difference. With a
  // null program folder, the programs are sought beside the graph.
  const auto find = [&path](korvane::Chip chip) {
    const SummingGraph summing(chip);
    const Images images(64, 48);
    ImxFindPcgResult result;
    return ImxFindMatchingPrecompiledGraph(
        path.c_str(), IMX_kPcgFileName, nullptr, images.nodes(),
        Images::names(), 2, &summing.info(), &result);
  };
  {
    const SummingGraph summing(korvane::kPelmar);
    ASSERT_EQ(ImxSaveCompiledGraph(path.c_str(), IMX_kPcgFileName, nullptr,
                                   summing.Compile(Images(64, 48)).get()),
              IMX_SUCCESS);
  }
  EXPECT_EQ(find(korvane::kPelmar), IMX_SUCCESS);
  EXPECT_EQ(find(korvane::kTavik), IMX_FAILURE);
}

// With its programs beside it.
TEST(StoredPipelineTest, GivesTheGraphBack) {
  const base::TempFolder folder;
  const std::string path = folder.PathOf("");
  AddingGraph adding;
  ASSERT_EQ(ImxSaveCompiledGraph(path.c_str(), IMX_kPcgFileName, nullptr,
                                 adding.graph()),
            IMX_SUCCESS);
  const auto bindings = adding.MakeBindings();
  ImxNode* const nodes[] = {bindings[0].node, bindings[1].node};
  ImxCompileGraphInfo info;
  info.device = adding.device();
  ImxCompiledGraph* graph = nullptr;
  // Failing calls leave graph as it is, so the pointer held by owner below is neither lost nor
  // deleted twice.
  const auto load = [&] {
    return ImxLoadMatchingPrecompiledGraph(path.c_str(), IMX_kPcgFileName,
                                           nullptr, nodes, Images::names(), 2,
                                           &info, &graph);
  };
  ASSERT_EQ(load(), IMX_SUCCESS);
  const CompiledGraphPtr owner(graph);
  ImxJob* job;
  ASSERT_EQ(ImxCreateJob(graph, &job), IMX_SUCCESS);
  EXPECT_EQ(ImxSetJobBuffers(job, bindings.data(), 2), IMX_SUCCESS);
  EXPECT_EQ(AddingGraph::Set("amount", 3, job), IMX_SUCCESS);
  adding.FillInput();
  EXPECT_EQ(ImxExecuteJob(job), IMX_SUCCESS);
  EXPECT_THAT(adding.TakeDifference(), Each(3));
  ImxDeleteJob(job);

  // Another device may have other machine words, or lack what it needs.
  const std::string file_path = path + IMX_kPcgFileName;
  PrecompiledGraph stored = ReadGraph(file_path);
  stored.mutable_pipeline_ir()->set_target_device_hash(18);
  WriteGraph(stored, file_path);
  const base::LogCapture log;
  EXPECT_EQ(load(), IMX_FAILURE);
  EXPECT_THAT(log.Errors(),
              Contains("Target device hash mismatch: current = 6, pipeline ir "
                       "device hash = 18"));
  // The wrong hash stays in the message, so the missing LBP has to be reported although the hash
  // is wrong as well.
  stored.mutable_linebuffer_configurations()
      ->mutable_linebuffer_configuration(0)
      ->mutable_linebuffer_identifier()
      ->set_lbp_id(77);
  WriteGraph(stored, file_path);
  EXPECT_EQ(load(), IMX_FAILURE);
  EXPECT_THAT(log.Infos(), Contains("Device does not have LBP: 77 required by "
                                    "precompiled_graph"));
}

TEST(StoredPipelineTest, SurvivesJobsOfDamagedFiles) {
  const base::TempFolder folder;
  const std::string path = folder.PathOf("");
  AddingGraph adding;
  // Ends each simulated program at once. What matters here is what loading and job setup do with
  // the damage, not the pixels.
  adding.ipu().SetProgramRunner([](int32_t, korvane::SimulatedUnits*) {
    return korvane::SimulatedProgramState::kEnds;
  });
  ASSERT_EQ(ImxSaveCompiledGraph(path.c_str(), IMX_kPcgFileName, nullptr,
                                 adding.graph()),
            IMX_SUCCESS);
  const std::string file_path = path + IMX_kPcgFileName;
  PrecompiledGraph stored = ReadGraph(file_path);
  const auto bindings = adding.MakeBindings();
  ImxNode* const nodes[] = {bindings[0].node, bindings[1].node};
  ImxCompileGraphInfo info;
  info.device = adding.device();
  std::mt19937 random = base::DamageSeed();
  for (int i = 0; i < 300; ++i) {
    // Each round starts from the intact message, so damage does not add up. Only the pipeline IR
    // is touched, while SurvivesWrongContent damages the whole message.
    auto damaged = stored;
    base::DamageMessage(&random, damaged.mutable_pipeline_ir());
    WriteGraph(damaged, file_path);
    ImxCompiledGraph* graph = nullptr;
    if (ImxLoadMatchingPrecompiledGraph(path.c_str(), IMX_kPcgFileName, nullptr,
                                        nodes, Images::names(), 2, &info,
                                        &graph) != IMX_SUCCESS) {
      continue;
    }
    const CompiledGraphPtr owner(graph);
    // The outcome of the run is ignored, as a damaged graph may fail or compute anything; the test
    // is passed if the process gets through all 300 rounds.
    RunGraph(graph, bindings);
  }
}

// Slices of such a buffer would have billions of pieces.
TEST_F(GraphLoadingTest, SoonRefusesBuffersThatFitNowhere) {
  using korvane::mapping::SumStage;
  // The images to load for are narrower, 56 columns instead of 64, so the saved layout cannot
  // simply be reused.
  const Images images(64, 48, 32), others(56, 48, 32);
  const GraphPtr graph =
      CreateGraph({SumStage("copy", {{"__in"}}, "__copy"),
                   SumStage("sum", {{"__copy", -1, 1}}, "__out")},
                  {"__in", "__out"}, {images.nodes()[0], images.nodes()[1]});
  ASSERT_EQ(Save(summing_.Compile(graph, kStripes).get(), "sum"), IMX_SUCCESS);
  const std::string path = folder_.PathOf("sum/") + IMX_kPcgFileName;
  PrecompiledGraph stored = ReadGraph(path);
  auto& pipeline = *stored.mutable_pipeline_graph();
  for (auto& buffer : *pipeline.mutable_buffer()) {
    if (buffer.program_buffer_name() != "__copy") continue;
    buffer.set_slice_id_width(1);
    // A scale of 1 << 30 on each edge that leaves the buffer makes the region it would have to
    // hold enormous.
    for (auto& edge : *pipeline.mutable_edge()) {
      if (edge.source() == buffer.name()) edge.mutable_scale()->set_x(1 << 30);
    }
    auto& places = *stored.mutable_pipeline_mapping()->mutable_buffer_mapping();
    // Counts down from the old size, so that the copies added at the end are not visited. The
    // entry is copied first, because Add may move the elements.
    for (int i = places.size(); i-- > 0;) {
      if (places[i].buffer_id() != buffer.buffer_id()) continue;
      auto slice = places[i];
      slice.set_slice_id(1);
      *places.Add() = slice;
    }
  }
  WriteGraph(stored, path);
  const CompiledGraphPtr loaded = Load(others, "sum");
  // Loading still succeeds; the refusal comes when the graph is run, which then gives no pixels.
  ASSERT_NE(loaded, nullptr);
  EXPECT_THAT(summing_.Run(loaded.get(), others), IsEmpty());
}

// Whatever is still taken may compute something else, but harms nobody.
TEST_F(GraphLoadingTest, SurvivesWrongContent) {
  std::mt19937 random = base::DamageSeed();
  // Programs with wrong data would take long.
  summing_.ipu().SetProgramRunner([](int32_t, korvane::SimulatedUnits*) {
    return korvane::SimulatedProgramState::kEnds;
  });
  for (const auto& options : {std::vector<ImxOption>(), kStripes}) {
    const int32_t stripe_width = options.empty() ? 0 : 32;
    const Images images(64, 48, stripe_width);
    // Without stripes any other size would be refused before the damage mattered, so the images
    // stay the same. With stripes, 56 columns instead of 64 mean that the graph has to be laid out
    // anew.
    const Images others(options.empty() ? 64 : 56, 48, stripe_width);
    ASSERT_EQ(Save(summing_.Compile(images, options).get(), "sum"),
              IMX_SUCCESS);
    const std::string path = folder_.PathOf("sum/") + IMX_kPcgFileName;
    PrecompiledGraph stored = ReadGraph(path);
    for (int i = 0; i < 100; ++i) {
      auto damaged = stored;
      base::DamageMessage(&random, &damaged);
      WriteGraph(damaged, path);
      const CompiledGraphPtr graph = Load(others, "sum");
      if (graph != nullptr) summing_.Run(graph.get(), others);
    }
  }
}

TEST_F(GraphLoadingTest, ChecksWhatProgramsWereCompiledFor) {
  const Images images(64, 48);
  ImxCompileGraphInfo info = summing_.info();
  ImxParameterSetting setting;
  int16_t value = -1;
  setting.name = "gain";
  setting.type.element_type = IMX_INT16;
  setting.value = &value;
  // info points to setting, and setting to value, so the later changes to value and name reach the
  // search without touching info.
  info.parameter_settings = &setting;
  info.num_parameter_settings = 1;
  ImxCompiledGraph* compiled = nullptr;
  ASSERT_EQ(
      ImxCompileGraph(SummingGraph::Create(images).get(), &info, &compiled),
      IMX_SUCCESS);
  EXPECT_EQ(compiled->early_parameters.at("gain"), -1);
  // The temporary owner deletes the graph at the end of this statement, so compiled must not be
  // used below; only the files remain.
  EXPECT_EQ(Save(CompiledGraphPtr(compiled).get(), ""), IMX_SUCCESS);
  const auto find = [&] {
    ImxFindPcgResult result;
    ImxFindMatchingPrecompiledGraph(
        folder_.PathOf("").c_str(), IMX_kPcgFileName, programs_.c_str(),
        images.nodes(), Images::names(), 2, &info, &result);
    return result;
  };
  EXPECT_EQ(find(), IMX_PCG_EQUAL_DIMENSIONS);
  const base::LogCapture log;
  value = 2;
  EXPECT_EQ(find(), IMX_PCG_NOT_FOUND);
  EXPECT_THAT(log.Errors(), Contains(StartsWith("Mismatched external symbol")));
  setting.name = nullptr;
  EXPECT_EQ(find(), IMX_PCG_NOT_FOUND);
  // The programs still have the one symbol they were compiled with, so giving no settings is a
  // mismatch too.
  info.num_parameter_settings = 0;
  EXPECT_EQ(find(), IMX_PCG_NOT_FOUND);
  EXPECT_THAT(log.Errors(), Contains(HasSubstr("has 1 symbols")));
}

}  // namespace
}  // namespace imx_internal
