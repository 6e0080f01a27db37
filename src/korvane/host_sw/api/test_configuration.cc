/*
 * Writes a text file that describes a compiled job as a test for the simulator.
 * DumpTestConfiguration picks the name of the test, lets DescribePipeline fill in images, symbols
 * and borders, and prints the result. Images and data blobs become parameters of the pipeline and,
 * under the same names, entries of the input sets. The program and the pixel files are only
 * referred to by relative names, not written here.
 */
#include "korvane/host_sw/api/test_configuration.h"

#include <cstdint>
#include <fstream>
#include <map>

#include "absl/strings/str_cat.h"
#include "base/log.h"
#include "google/protobuf/text_format.h"
#include "korvane/base/data_type.h"
#include "korvane/base/directory.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/pipeline_names.h"
#include "korvane/simulator/proto/frontend_config.pb.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using korvane::mapping::CompiledApplication;
using korvane::mapping::DataBlob;

// Zero bits mark a type that has no counterpart in the simulator.
struct StorageType {
  int32_t bits;
  proto::NumericType type;
};

// By ImxNumericType. The simulator has no others.
constexpr StorageType kStorageTypes[] = {
    {8, proto::Integer},   {8, proto::Unsigned}, {16, proto::Integer},
    {16, proto::Unsigned}, {32, proto::Integer}, {32, proto::Unsigned},
    {0, proto::Unknown},   {0, proto::Unknown},  {10, proto::Unsigned},
    {12, proto::Unsigned}};

// By DataType.
constexpr StorageType kDataTypes[] = {
    {0, proto::Unknown},   {8, proto::Integer},  {16, proto::Integer},
    {32, proto::Integer},  {8, proto::Unsigned}, {16, proto::Unsigned},
    {32, proto::Unsigned}, {0, proto::Unknown},  {0, proto::Unknown}};

// For a type without a counterpart, both fields stay unset rather than getting a wrong value.
void SetType(const StorageType& type, proto::ImageParameter* parameter) {
  if (type.bits == 0) return;
  parameter->set_bits_per_component(type.bits);
  parameter->set_numeric_type(type.type);
}

// Dimensions that the shape lacks count as extent 1 and origin 0, so images with two to four
// dimensions take the same path. For 64 x 48 x 3 this gives 3 * 1 = 3 components with 1 per plane;
// for 64 x 48 x 1 x 3 it gives 3 components, all in one plane.
void DescribeImage(const std::string& name, const ImxNode& node,
                   proto::ImageParameter* parameter) {
  parameter->set_name(name);
  const ImxShape& shape = node.parameter_type.shape;
  const auto extent = [&shape](int32_t i) {
    return i < shape.dimensions
               ? static_cast<int32_t>(shape.dimension[i].extent)
               : 1;
  };
  const auto min = [&shape](int32_t i) {
    return i < shape.dimensions ? static_cast<int32_t>(shape.dimension[i].min)
                                : 0;
  };
  parameter->set_width(extent(0));
  parameter->set_height(extent(1));
  parameter->set_origin_x(min(0));
  parameter->set_origin_y(min(1));
  parameter->set_components(extent(2) * extent(3));
  parameter->set_components_per_plane(extent(3));
  // Keeps the index inside the table, whose last entry is the one for 12 bits. Types behind it are
  // left out of the description.
  if (node.storage.element_type <= IMX_UINT12) {
    SetType(kStorageTypes[node.storage.element_type], parameter);
  }
  if (!node.is_input) parameter->set_stripe_width(node.stripe_tag);
  if (node.storage.layout == IMX_LAYOUT_PACKED_UINT10) {
    parameter->set_encoding(proto::ImageParameter::RAW10);
  }
}

// Needs at least one extent, which DescribePipeline checks before the call. A blob of 32-bit
// values whose first extent is 512 gets a width of 256.
void DescribeData(const DataBlob& blob, proto::ImageParameter* parameter) {
  parameter->set_name(blob.name());
  const auto& extents = blob.extents();
  const StorageType& type = kDataTypes[blob.data_type()];
  // Wide values are stored as two.
  parameter->set_width(type.bits == 32 ? extents[0] / 2 : extents[0]);
  if (extents.size() > 1) parameter->set_height(extents[1]);
  if (extents.size() > 2) parameter->set_components(extents[2]);
  SetType(type, parameter);
  parameter->set_preload(true);
}

// A split symbol is read as one 32-bit value under its base name. Others have 16 bits and keep
// their sign when they are widened, so -1 stays -1.
util::StatusOr<int32_t> ReadValue(const DataBlob& blob,
                                  const std::string& name) {
  if (IsSplitSymbolName(name)) {
    return blob.ReadParameterInt32(BaseSymbolName(name));
  }
  ASSIGN_OR_RETURN(const int16_t value, blob.ReadParameter(name));
  return value;
}

// Of the parameters that users set, with the values that they have now.
void AddSymbols(const DataBlob& blob,
                std::map<std::string, proto::Symbol>* symbols) {
  for (const auto& [name, entry] : blob.parameters()) {
    if (IsGeneratedSymbolName(name)) continue;
    // Names that are parts of one split symbol share this base name, so they meet in one entry of
    // the map and the symbol is listed once.
    const std::string base_name = BaseSymbolName(name);
    const util::StatusOr<int32_t> value = ReadValue(blob, name);
    // Has to come before the map is touched, since the lookup below would add an entry without a
    // value. One unreadable parameter does not stop the others.
    if (!value.ok()) continue;
    proto::Symbol& symbol = (*symbols)[base_name];
    symbol.set_name(base_name);
    symbol.set_value(*value);
    symbol.set_type(proto::Symbol::LATE_BOUND);
    symbol.set_bitwidth(IsSplitSymbolName(name) ? proto::Symbol::INT32
                                                : proto::Symbol::INT16);
  }
}

// The simulator has two methods for four modes. Zero is a constant of 0, and repeating the edge is
// a pattern with a period of one pixel.
void DescribeBorder(const std::string& name, const ImxNode& node,
                    proto::PaddingParameter* padding) {
  padding->set_buffer_name(name);
  const ImxBorder& border = node.border;
  switch (border.mode) {
    case IMX_BORDER_ZERO:
      padding->set_method(proto::PaddingParameter::CONSTANT);
      padding->set_value_or_period(0);
      break;
    case IMX_BORDER_CONSTANT:
      padding->set_method(proto::PaddingParameter::CONSTANT);
      padding->set_value_or_period(border.constant);
      break;
    case IMX_BORDER_REPEAT_EDGE:
      padding->set_method(proto::PaddingParameter::PERIODIC);
      padding->set_value_or_period(1);
      break;
    case IMX_BORDER_PERIODIC:
      padding->set_method(proto::PaddingParameter::PERIODIC);
      padding->set_value_or_period(border.period);
      break;
  }
  // The tie holds references, so these two names refer to the node's own dimensions and nothing is
  // copied.
  const auto& [columns, rows] =
      std::tie(node.parameter_type.shape.dimension[0],
               node.parameter_type.shape.dimension[1]);
  proto::ImageRegion* const region = padding->mutable_padding_region();
  region->set_x_min(static_cast<int32_t>(columns.min));
  // The maximum is the last pixel inside the region, not the one behind it: a minimum of -2 and an
  // extent of 68 give 65.
  region->set_x_max(static_cast<int32_t>(columns.min + columns.extent - 1));
  region->set_y_min(static_cast<int32_t>(rows.min));
  region->set_y_max(static_cast<int32_t>(rows.min + rows.extent - 1));
}

// One test with patterns, and one with the files of a job.
class InputSets {
 public:
  // The sets are added in the order in which the members are declared, so the one with patterns
  // comes first in the test.
  explicit InputSets(proto::TestConfig* test)
      : patterns_(*test->add_input_set()), files_(*test->add_input_set()) {
    patterns_.set_name("test_pattern");
    files_.set_name("original");
  }

  // Each input goes into both sets, so either can run the pipeline by itself. The input "__in" is
  // read from "./__in.tmp" in the second one.
  void AddInput(const std::string& name,
                proto::ImageData::TestPattern pattern) {
    proto::ImageData* const input = patterns_.add_input();
    input->set_name(name);
    input->set_pattern(pattern);
    AddFile(name, files_.add_input());
  }
  // Only the set with files gets expected outputs, because those of the job do not belong to the
  // generated patterns.
  void AddOutput(const std::string& name) {
    AddFile(name, files_.add_golden());
  }

 private:
  static void AddFile(const std::string& name, proto::ImageData* data) {
    data->set_name(name);
    data->set_filename("./" + name + ".tmp");
  }

  // The test keeps its lists in place.
  proto::InputSet& patterns_;
  proto::InputSet& files_;
};

// The test must have its name already, as the file name of the program is made from it.
void DescribePipeline(const ImxCompiledGraph& graph,
                      const CompiledApplication& application,
                      proto::TestConfig* test) {
  proto::PipelineConfig* const pipeline = test->mutable_pipeline();
  InputSets inputs(test);
  if (graph.pipeline.has_pipeline_graph()) {
    pipeline->set_pir_filename("./" + test->name() + ".pirl");
  } else {
    pipeline->set_isa_filename("./" + test->name() + ".init.visa");
  }
  for (const auto& node : graph.transfer_nodes) {
    const bool is_input = node.node->is_input;
    DescribeImage(node.name, *node.node,
                  is_input ? pipeline->add_input_parameter()
                           : pipeline->add_output_parameter());
    // The inputs of the sets carry the same names as the parameters added above, which is what
    // links the two.
    if (is_input) {
      inputs.AddInput(node.name, proto::ImageData::ShadedCheckerboard);
    } else {
      inputs.AddOutput(node.name);
    }
  }
  // Collects from all blobs before anything is added to the pipeline. A name that occurs in
  // several blobs gives one symbol, with the value read last, and the symbols come out sorted by
  // name.
  std::map<std::string, proto::Symbol> symbols;
  for (const auto& blob : application.data_blobs()) {
    // Blobs with parameters turn into symbols. Others are extra inputs of the pipeline, unless
    // they have no extents and thus no size to describe.
    if (blob->IsIpuParamsBlob()) {
      AddSymbols(*blob, &symbols);
    } else if (!blob->extents().empty()) {
      DescribeData(*blob, pipeline->add_input_parameter());
      inputs.AddInput(blob->name(), proto::ImageData::Gradient);
    }
  }
  for (const auto& [name, symbol] : symbols) *pipeline->add_symbol() = symbol;
  proto::PaddingConfig* const borders =
      pipeline->mutable_image_border_padding_config();
  borders->set_location(proto::PaddingConfig::PAD_IN_INPUT_BUFFER_ONLY);
  borders->mutable_global_parameter()->set_method(
      proto::PaddingParameter::CONSTANT);
  borders->mutable_global_parameter()->set_value_or_period(1);
  for (const auto& [name, node] : graph.internal_nodes) {
    DescribeBorder(name, *node, borders->add_buffer_parameters());
  }
}

}  // namespace

// Failures are only logged, so a dump that cannot be written does not stop the caller.
void DumpTestConfiguration(const CompiledApplication& job_application,
                           const std::string& folder, ImxCompiledGraph* graph) {
  proto::FrontendConfig config;
  proto::TestConfig* const test = config.add_test();
  // The count lives in the graph, so later dumps of it do not overwrite earlier ones in the same
  // folder: the first is pipeline.cfg, the second pipeline2.cfg. It goes up even if writing fails.
  const int32_t number = ++graph->num_test_configurations;
  test->set_name("pipeline");
  if (number > 1) absl::StrAppend(test->mutable_name(), number);
  DescribePipeline(*graph, job_application, test);
  proto::Option* const option = test->add_compiler_option();
  option->set_name("use_late_bound_pipeline_symbols");
  option->set_value("1");

  std::string text;
  google::protobuf::TextFormat::PrintToString(config, &text);
  std::ofstream file;
  // Without the folder the file stays closed. Writing to it then fails, and the check below
  // reports this case together with all others.
  if (base::MakeDirectories(folder)) {
    file.open(folder + "/" + test->name() + ".cfg");
  }
  file << text;
  // Flushing brings out errors that would otherwise appear only when the destructor closes the
  // file, where nobody would see them.
  if (!file.flush()) {
    LOG(ERROR) << "Cannot write " << test->name() << ".cfg to " << folder;
  }
}

}  // namespace imx_internal
