#include "korvane/host_sw/api/replay_configuration.h"

#include <cstddef>
#include <cstdint>
#include <fstream>
#include <map>
#include <tuple>
#include <vector>

#include "absl/strings/escaping.h"
#include "absl/strings/str_cat.h"
#include "base/log.h"
#include "base/text_stream.h"
#include "korvane/base/data_type.h"
#include "korvane/base/directory.h"
#include "korvane/host_sw/api/node.h"
#include "korvane/host_sw/api/pipeline_names.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

using korvane::mapping::CompiledApplication;
using korvane::mapping::DataBlob;

struct StorageType {
  int32_t bits;
  const char* name;
};

// By ImxNumericType. The front end has no others.
constexpr StorageType kStorageTypes[] = {
    {8, "Integer"},   {8, "Unsigned"},  {16, "Integer"}, {16, "Unsigned"},
    {32, "Integer"},  {32, "Unsigned"}, {0, ""},         {0, ""},
    {10, "Unsigned"}, {12, "Unsigned"}};

// By DataType.
constexpr StorageType kDataTypes[] = {
    {0, ""},          {8, "Integer"},  {16, "Integer"},
    {32, "Integer"},  {8, "Unsigned"}, {16, "Unsigned"},
    {32, "Unsigned"}, {0, ""},         {0, ""}};

// Lines of the form that the front end reads.
class ConfigText {
 public:
  void Open(const char* block) {
    Indent() << block << ": {\n";
    ++depth_;
  }
  void Close() {
    --depth_;
    Indent() << "}\n";
  }
  // A number, or a constant of the front end.
  template <typename T>
  void Add(const char* field, const T& value) {
    Indent() << field << ": " << value << "\n";
  }
  void AddText(const char* field, const std::string& text) {
    Indent() << field << ": \"" << absl::CEscape(text) << "\"\n";
  }
  // Of images that tests fill.
  void AddImageName(const std::string& name) {
    Indent() << "name:\"" << absl::CEscape(name) << "\"\n";
  }

  std::string text() const { return text_.str(); }

 private:
  std::ostream& Indent() { return text_ << std::string(2 * depth_, ' '); }

  base::TextStream text_;
  size_t depth_ = 0;
};

void AddType(const StorageType& type, ConfigText* config) {
  if (type.bits == 0) return;
  config->Add("bits_per_component", type.bits);
  config->Add("numeric_type", type.name);
}

void AddImage(const std::string& name, const ImxNode& node,
              ConfigText* config) {
  const ImxShape& shape = node.parameter_type.shape;
  const auto extent = [&shape](int32_t i) {
    return i < shape.dimensions ? shape.dimension[i].extent : 1;
  };
  const auto min = [&shape](int32_t i) {
    return i < shape.dimensions ? shape.dimension[i].min : 0;
  };
  config->Open(node.is_input ? "input_parameter" : "output_parameter");
  config->AddText("name", name);
  config->Add("width", extent(0));
  config->Add("height", extent(1));
  config->Add("origin_x", min(0));
  config->Add("origin_y", min(1));
  config->Add("components", extent(2) * extent(3));
  config->Add("components_per_plane", extent(3));
  if (node.storage.element_type <= IMX_UINT12) {
    AddType(kStorageTypes[node.storage.element_type], config);
  }
  if (!node.is_input) config->Add("stripe_width", node.stripe_tag);
  if (node.storage.layout == IMX_LAYOUT_PACKED_UINT10) {
    config->Add("encoding", "RAW10");
  }
  config->Close();
}

void AddData(const DataBlob& blob, ConfigText* config) {
  const auto& extents = blob.extents();
  const StorageType& type = kDataTypes[blob.data_type()];
  config->Open("input_parameter");
  config->AddImageName(blob.name());
  // Wide values are stored as two.
  config->Add("width", type.bits == 32 ? extents[0] / 2 : extents[0]);
  if (extents.size() > 1) config->Add("height", extents[1]);
  if (extents.size() > 2) config->Add("components", extents[2]);
  AddType(type, config);
  config->Add("preload", 1);
  config->Close();
}

struct Symbol {
  int32_t value;
  const char* width;
};

util::StatusOr<int32_t> ReadValue(const DataBlob& blob,
                                  const std::string& name) {
  if (IsSplitSymbolName(name)) {
    return blob.ReadParameterInt32(BaseSymbolName(name));
  }
  ASSIGN_OR_RETURN(const int16_t value, blob.ReadParameter(name));
  return value;
}

// The parameters that users set, with the values that they have now.
void AddSymbols(const CompiledApplication& application, ConfigText* config) {
  std::map<std::string, Symbol> symbols;
  for (const auto& blob : application.data_blobs()) {
    if (!blob->IsIpuParamsBlob()) continue;
    for (const auto& [name, entry] : blob->parameters()) {
      if (IsGeneratedSymbolName(name)) continue;
      const util::StatusOr<int32_t> value = ReadValue(*blob, name);
      if (!value.ok()) continue;
      symbols[BaseSymbolName(name)] = {
          *value, IsSplitSymbolName(name) ? "INT32" : "INT16"};
    }
  }
  for (const auto& [name, symbol] : symbols) {
    config->Open("symbol");
    config->AddText("name", name);
    config->Add("value", symbol.value);
    config->Add("type", "LATE_BOUND");
    config->Add("bitwidth", symbol.width);
    config->Close();
  }
}

void AddBorder(const std::string& name, const ImxNode& node,
               ConfigText* config) {
  const ImxBorder& border = node.border;
  const char* method = "CONSTANT";
  int32_t value_or_period = 0;
  switch (border.mode) {
    case IMX_BORDER_ZERO:
      break;
    case IMX_BORDER_CONSTANT:
      value_or_period = border.constant;
      break;
    case IMX_BORDER_REPEAT_EDGE:
      method = "PERIODIC";
      value_or_period = 1;
      break;
    case IMX_BORDER_PERIODIC:
      method = "PERIODIC";
      value_or_period = border.period;
      break;
  }
  const auto& [columns, rows] =
      std::tie(node.parameter_type.shape.dimension[0],
               node.parameter_type.shape.dimension[1]);
  config->Open("buffer_parameters");
  config->AddText("buffer_name", name);
  config->Add("method", method);
  config->Add("value_or_period", value_or_period);
  config->Open("padding_region");
  config->Add("x_min", columns.min);
  config->Add("y_min", rows.min);
  config->Add("x_max", columns.min + columns.extent - 1);
  config->Add("y_max", rows.min + rows.extent - 1);
  config->Close();
  config->Close();
}

void AddPipeline(const ImxCompiledGraph& graph,
                 const CompiledApplication& application,
                 const std::vector<const DataBlob*>& data,
                 const std::string& test_name, ConfigText* config) {
  config->Open("pipeline");
  if (graph.pipeline.has_pipeline_graph()) {
    config->AddText("pir_filename", "./" + test_name + ".pirl");
  } else {
    config->AddText("isa_filename", "./" + test_name + ".init.visa");
  }
  for (const auto& node : graph.transfer_nodes) {
    AddImage(node.name, *node.node, config);
  }
  for (const DataBlob* blob : data) AddData(*blob, config);
  AddSymbols(application, config);
  config->Open("image_border_padding_config");
  config->Add("global_parameter", "{ method: CONSTANT value_or_period: 1 }");
  config->Add("location", "PAD_IN_INPUT_BUFFER_ONLY");
  for (const auto& [name, node] : graph.internal_nodes) {
    AddBorder(name, *node, config);
  }
  config->Close();
  config->Close();
}

void AddPattern(const std::string& name, const char* pattern,
                ConfigText* config) {
  config->Open("input");
  config->AddImageName(name);
  config->Add("pattern", pattern);
  config->Close();
}

void AddFile(const char* block, const std::string& name, ConfigText* config) {
  config->Open(block);
  config->AddImageName(name);
  config->AddText("filename", "./" + name + ".tmp");
  config->Close();
}

// Once with patterns, and once with the files of a job.
void AddInputSets(const ImxCompiledGraph& graph,
                  const std::vector<const DataBlob*>& data,
                  ConfigText* config) {
  config->Open("input_set");
  config->AddText("name", "test_pattern");
  for (const auto& node : graph.transfer_nodes) {
    if (node.node->is_input) {
      AddPattern(node.name, "ShadedCheckerboard", config);
    }
  }
  for (const DataBlob* blob : data) {
    AddPattern(blob->name(), "Gradient", config);
  }
  config->Close();

  config->Open("input_set");
  config->AddText("name", "original");
  for (const auto& node : graph.transfer_nodes) {
    if (node.node->is_input) AddFile("input", node.name, config);
  }
  for (const DataBlob* blob : data) AddFile("input", blob->name(), config);
  for (const auto& node : graph.transfer_nodes) {
    if (!node.node->is_input) AddFile("golden", node.name, config);
  }
  config->Close();
}

}  // namespace

void DumpReplayConfiguration(const CompiledApplication& job_application,
                             const std::string& folder,
                             ImxCompiledGraph* graph) {
  const int32_t number = ++graph->num_replay_configurations;
  const std::string name =
      number > 1 ? absl::StrCat("pipeline", number) : "pipeline";
  std::vector<const DataBlob*> data;
  for (const auto& blob : job_application.data_blobs()) {
    if (!blob->IsIpuParamsBlob() && !blob->extents().empty()) {
      data.push_back(blob.get());
    }
  }
  ConfigText config;
  config.Open("test");
  config.AddText("name", name);
  AddPipeline(*graph, job_application, data, name, &config);
  AddInputSets(*graph, data, &config);
  config.Add("compiler_option",
             "{ name: \"use_late_bound_pipeline_symbols\" value: \"1\" }");
  config.Close();

  std::ofstream file;
  if (base::MakeDirectories(folder)) file.open(folder + "/" + name + ".cfg");
  file << config.text();
  if (!file.flush()) {
    LOG(ERROR) << "Cannot write " << name << ".cfg to " << folder;
  }
}

}  // namespace imx_internal
