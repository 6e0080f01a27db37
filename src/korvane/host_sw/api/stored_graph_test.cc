/*
 * Feeds cut, altered and contradictory graph files to StoredGraph and checks that they are refused
 * or still give a graph that works. For each test, the fixture compiles a graph, saves it into a
 * temporary folder and keeps the file's bytes. The tests then shorten the bytes, flip bits in
 * them, or parse them into a message, edit it and serialize it again. The fixture's Load writes
 * the result to a second file and loads that with the programs saved beside the first.
 */
#include "korvane/host_sw/api/stored_graph.h"

#include <fstream>
#include <functional>

#include "gtest/gtest.h"
#include "korvane/base/temp_folder.h"
#include "korvane/host_sw/api/layout_resizer.h"
#include "korvane/host_sw/api/summing_graph.h"

namespace imx_internal {
namespace {

using precompiled_graph_proto::PrecompiledGraph;
using Images = SummingGraph::Images;

class StoredGraphTest : public testing::Test {
 protected:
  StoredGraphTest() {
    const Images images(200, 48, 64);
    const CompiledGraphPtr graph = summing_.Compile(
        images,
        {{IMX_OPTION_RUNTIME_STRIPING, {IMX_OPTION_VALUE_TYPE_INT64, {1}}}});
    // The same folder takes the graph's file and its programs, so Load can pass it as the program
    // folder. EXPECT_EQ because gtest's fatal assertions can't be used in a constructor.
    EXPECT_EQ(ImxSaveCompiledGraph(folder_.PathOf("").c_str(), "graph",
                                   folder_.PathOf("").c_str(), graph.get()),
              IMX_SUCCESS);
    bytes_ = base::ReadFile(folder_.PathOf("graph"));
  }

  util::StatusOr<std::unique_ptr<StoredGraph>> Load(const std::string& bytes) {
    // The stream is a temporary, so the file is flushed and closed at the end of this statement,
    // before StoredGraph reads it.
    std::ofstream(folder_.PathOf("other"), std::ios::binary) << bytes;
    return StoredGraph::Load(folder_.PathOf("other"), folder_.PathOf(""));
  }

  const base::TempFolder folder_;
  const SummingGraph summing_;
  std::string bytes_;
};

TEST_F(StoredGraphTest, RefusesFilesThatAreCut) {
  // Starts with an empty file. A cut between two fields may still leave bytes that protobuf can
  // parse, so parsing without an error isn't enough to accept a file.
  for (size_t size = 0; size < bytes_.size(); size += 7) {
    EXPECT_FALSE(Load(bytes_.substr(0, size)).ok()) << size;
  }
  EXPECT_TRUE(Load(bytes_).ok());
}

// Some changes make another good graph.
TEST_F(StoredGraphTest, SurvivesChangedBytes) {
  // The first two sizes are below the 200 and 48 of the compiled graph, so a graph that survives
  // must also be fitted to other images.
  const Images images(130, 40, 64);
  const NamedNodes nodes = {{"__in", images.nodes()[0]},
                            {"__out", images.nodes()[1]}};
  int num_refused = 0;
  for (size_t i = 0; i < bytes_.size(); i += 11) {
    std::string changed = bytes_;
    // Flips one bit: % binds before <<, and << before ^. For i = 11 the mask is 1 << 3 = 8. As 11
    // and 8 have no common factor, the steps go through all eight bit positions.
    changed[i] = static_cast<char>(changed[i] ^ 1 << i % 8);
    const auto stored = Load(changed);
    if (!stored.ok() || !IsMatch((*stored)->Compare(nodes, summing_.info()))) {
      ++num_refused;
      continue;
    }
    const auto graph = (*stored)->CreateGraph(nodes, summing_.device());
    // Once Load and Compare have accepted a file, CreateGraph has no excuse to fail. Reading the
    // scales and resizing may still refuse it, which counts as a refusal below.
    ASSERT_TRUE(graph.ok()) << graph.status();
    const auto scales =
        ReadLateScales(*(*graph)->application, *(*graph)->layout);
    if (!scales.ok() || !ResizeLayout(*scales, graph->get()).ok()) {
      ++num_refused;
    }
  }
  // Shows that the changes do reach the checks. A round adds at most one, so this also needs at
  // least 101 rounds, that is a file of 1101 bytes or more.
  EXPECT_GT(num_refused, 100);
}

TEST_F(StoredGraphTest, HasNoPathAsName) {
  PrecompiledGraph message;
  ASSERT_TRUE(message.ParseFromString(bytes_));
  message.set_name("../..");
  const auto stored = Load(message.SerializeAsString());
  // An odd name is no reason to refuse the file; the graph just gets a name without dots or
  // slashes.
  ASSERT_TRUE(stored.ok()) << stored.status();
  const Images images(200, 48, 64);
  const auto graph = (*stored)->CreateGraph(
      {{"__in", images.nodes()[0]}, {"__out", images.nodes()[1]}},
      summing_.device());
  ASSERT_TRUE(graph.ok()) << graph.status();
  EXPECT_EQ((*graph)->name, "___");
}

TEST_F(StoredGraphTest, NeedsEachImageOnce) {
  const auto stored = Load(bytes_);
  ASSERT_TRUE(stored.ok()) << stored.status();
  const Images images(200, 48, 64);
  ImxNode* const input = images.nodes()[0];
  ImxNode* const output = images.nodes()[1];
  const auto compare = [&](const NamedNodes& nodes) {
    return (*stored)->Compare(nodes, summing_.info());
  };
  // The order of the images doesn't matter, as they are found by name.
  EXPECT_EQ(compare({{"__out", output}, {"__in", input}}),
            IMX_PCG_EQUAL_DIMENSIONS);
  EXPECT_EQ(compare({{"__in", input}}), IMX_PCG_INCOMPATIBLE);
  EXPECT_EQ(compare({{"__in", input}, {"__in", input}}), IMX_PCG_INCOMPATIBLE);
  // Both names are there, but the input image can't take the place of the output: a matching name
  // isn't enough.
  EXPECT_EQ(compare({{"__in", input}, {"__out", input}}), IMX_PCG_INCOMPATIBLE);
}

// One way to spoil a good message. The name becomes part of the test's name, so it must be unique
// and made of letters, digits or underscores.
struct Damage {
  const char* name;
  std::function<void(PrecompiledGraph*)> harm;
};

class DamagedGraphTest : public StoredGraphTest,
                         public testing::WithParamInterface<Damage> {};

// The edited message is serialized again, so its bytes are well formed and the refusal has to come
// from checks of the content.
TEST_P(DamagedGraphTest, IsRefused) {
  PrecompiledGraph message;
  ASSERT_TRUE(message.ParseFromString(bytes_));
  GetParam().harm(&message);
  EXPECT_FALSE(Load(message.SerializeAsString()).ok());
}

INSTANTIATE_TEST_SUITE_P(
    StoredGraph, DamagedGraphTest,
    testing::Values(
        Damage{"TwoBlobsWithOneId",
               [](auto* m) {
                 *m->mutable_application()->add_data_blob() =
                     m->application().data_blob(0);
               }},
        Damage{"BlobTooLarge",
               [](auto* m) {
                 // With this extent, a second row or elements of two bytes already take the size
                 // past what int32_t can hold.
                 m->mutable_application()->mutable_data_blob(0)->set_extent_0(
                     INT32_MAX);
               }},
        Damage{"ParameterBehindItsBlob",
               [](auto* m) {
                 m->mutable_application()
                     ->mutable_data_blob(0)
                     ->set_parameter_location(0, 5000);
               }},
        Damage{"BlobBeforeItsMemory",
               [](auto* m) {
                 m->mutable_application()
                     ->mutable_data_blob(0)
                     ->mutable_ipu_location(0)
                     ->set_offset(-512);
               }},
        Damage{"ThreePartitions",
               [](auto* m) {
                 m->mutable_application()->mutable_data_blob(0)->set_partitions(
                     3);
               }},
        Damage{"SymbolForUnknownBlob",
               [](auto* m) {
                 m->mutable_stripe_configuration(0)
                     ->mutable_stp_configuration(0)
                     ->mutable_late_bound_symbol(0)
                     ->set_data_blob_id(77);
               }},
        Damage{"SymbolForBytes",
               [](auto* m) {
                 // Changes all blobs, so that whichever one a late-bound symbol names holds bytes.
                 for (auto& blob :
                      *m->mutable_application()->mutable_data_blob()) {
                   blob.set_data_type(
                       precompiled_graph_proto::DataBlob::DATA_TYPE_INT8);
                 }
               }},
        Damage{"TooMuchData",
               [](auto* m) {
                 // No blob is extreme by itself, but together they have 1000 * 8388608 =
                 // 8388608000 elements, more than 32 bits can count. This aims at the sum, where
                 // BlobTooLarge aims at one blob.
                 for (int i = 0; i < 1000; ++i) {
                   auto* const blob = m->mutable_application()->add_data_blob();
                   *blob = m->application().data_blob(0);
                   // Without new ids the copies would be refused as duplicates of the first blob,
                   // and the test would pass for the wrong reason.
                   blob->set_id(1000 + i);
                   blob->set_dimensions(1);
                   blob->set_extent_0(1 << 23);
                 }
               }},
        Damage{"ProgramOutsideTheFolder",
               [](auto* m) {
                 m->mutable_program_blobs()->mutable_blob(0)->set_filename(
                     "../" + m->program_blobs().blob(0).filename());
               }},
        Damage{"DimensionTwice",
               [](auto* m) {
                 m->mutable_transfer_nodes()
                     ->mutable_transfer_node(0)
                     ->mutable_parameter_type()
                     ->mutable_shape()
                     ->mutable_dimension(1)
                     ->set_index(0);
               }},
        Damage{"NoChannels",
               [](auto* m) {
                 m->mutable_transfer_nodes()
                     ->mutable_transfer_node(0)
                     ->clear_dma_channel();
               }},
        Damage{"HalfAPipeline", [](auto* m) { m->clear_pipeline_mapping(); }},
        Damage{"StripesWithoutPipeline",
               [](auto* m) {
                 // All four parts go, so the file is consistent in having no pipeline, unlike in
                 // HalfAPipeline. What contradicts this is the stripe configurations that stay.
                 m->clear_pipeline_graph();
                 m->clear_pipeline_mapping();
                 m->clear_pipeline_shape();
                 m->clear_translator_options();
               }},
        Damage{"ProgramOffItsGrid",
               [](auto* m) {
                 for (auto& stage :
                      *m->mutable_pipeline_graph()->mutable_stage()) {
                   // Stages that name a DMA buffer are left alone; the others get an offset of 1
                   // in x against a base of 4.
                   if (stage.has_dma_buffer_name()) continue;
                   stage.mutable_alignment_base()->set_x(4);
                   stage.mutable_alignment_base()->set_y(4);
                   stage.mutable_alignment_offset()->set_x(1);
                 }
               }},
        Damage{"StageWithoutPlace",
               [](auto* m) {
                 // The mapping itself stays, with its DMA channels and buffers, so this gets past
                 // a check that merely asks whether there is a mapping.
                 m->mutable_pipeline_mapping()->clear_compute_stage_mapping();
               }}),
    [](const auto& info) { return std::string(info.param.name); });

}  // namespace
}  // namespace imx_internal
