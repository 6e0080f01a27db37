/*
 * Turns the parts of a compiled graph into protos and back: the application with its data blobs,
 * line buffers, stripes and the transfers of host images. Overloads named Store and Load handle
 * the single values, and the functions outside the unnamed namespace combine them. Loading checks
 * counts, ids and ranges on the way and returns an error through Refuse. An application has to be
 * loaded before its stripes, because ProtoToStripe finds symbols through the stored application
 * and the loaded one together.
 */
#include "korvane/host_sw/api/stored_records.h"

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "korvane/compiler/mapping/stage_queries.h"
#include "korvane/host_sw/api/parameter_type.h"
#include "korvane/host_sw/api/stored_region.h"
#include "util/task/status_builder.h"

namespace imx_internal {
namespace {

namespace proto = precompiled_graph_proto;
using common::hardware::LineBufferAddressMode;
using common::hardware::LineBufferConfig;
using common::hardware::PaddingMethod;
using korvane::DmaChannelInfo;
using korvane::StripeConfig;
using korvane::mapping::CompiledApplication;
using korvane::mapping::DataBlob;
using Pixels = DmaChannelInfo::Pixels;

// Where transfers start and end, as files know it.
enum Terminal : int32_t {
  // These numbers are written into files, so changing one changes the meaning of graphs that are
  // already stored.
  kLineBuffer = 0,
  kMemory = 2,
  kCamera = 3,
  kOtherTransfer = 4,  // Between a camera and memory.
  // Not a terminal itself but the upper bound for the range check in ProtoToTransferNode.
  kNumTerminals = 5,
};

// Joins all arguments into one message by folding them over the stream operator, so callers can
// mix text and numbers. The status converts to whatever StatusOr the caller returns.
template <typename... Texts>
util::Status Refuse(const Texts&... texts) {
  util::StatusBuilder status = util::MakeInvalidArgumentStatus();
  status << "Stored graph: ";
  (status << ... << texts);
  return status;
}

// --- Values of several kinds

void Store(const Pixels& pixels, proto::CoordinatePair* stored) {
  stored->set_x(pixels.x);
  stored->set_y(pixels.y);
}

Pixels Load(const proto::CoordinatePair& stored) {
  return {stored.x(), stored.y()};
}

// Fields are copied one by one, so a new field of LineBufferConfig is lost in files until it is
// added both here and in the Load below.
void Store(const LineBufferConfig& config, proto::LinebufferConfig* stored) {
  stored->set_w(config.image_width);
  stored->set_h(config.image_height);
  stored->set_z(config.num_components);
  stored->mutable_offset()->set_x(config.image_offset.x);
  stored->mutable_offset()->set_y(config.image_offset.y);
  stored->mutable_offset()->set_z(config.image_offset.z);
  stored->set_consumers(config.num_consumers);
  stored->set_fb_rows(config.fb_rows);
  stored->set_reuse_rows(config.num_reuse_rows);
  stored->set_fb_base(config.fb_base_address);
  stored->set_sb_enable(config.sb_enable);
  stored->set_sb_rows(config.sb_rows);
  stored->set_sb_cols(config.sb_cols);
  stored->set_fb_offset(config.fb_offset);
  stored->set_sb_base(config.sb_base_address);
  proto::PaddingParameter* const padding = stored->mutable_padding();
  // Only the number of the method is carried over, so the proto's enum and the hardware's enum
  // have to agree on it. The same holds for the other enum casts in both directions.
  padding->set_method(static_cast<proto::PaddingParameter::PaddingMethod>(
      config.padding.method));
  padding->set_value_or_period(config.padding.value_or_period);
  StoreRegion(config.padding.padding_region, padding->mutable_padding_region());
  stored->set_enable_chaining(config.enable_chaining);
  // The mode shrinks to one bit: physical or not. Load sets PHYSICAL for true and otherwise keeps
  // the mode that a new LineBufferConfig starts with.
  stored->set_is_physically_addressed(config.address_mode ==
                                      LineBufferAddressMode::PHYSICAL);
}

LineBufferConfig Load(const proto::LinebufferConfig& stored) {
  LineBufferConfig config;
  config.image_width = stored.w();
  config.image_height = stored.h();
  config.num_components = stored.z();
  config.image_offset = {stored.offset().x(), stored.offset().y(),
                         stored.offset().z()};
  config.num_consumers = stored.consumers();
  config.fb_rows = stored.fb_rows();
  config.num_reuse_rows = stored.reuse_rows();
  config.fb_base_address = stored.fb_base();
  config.sb_enable = stored.sb_enable();
  config.sb_rows = stored.sb_rows();
  config.sb_cols = stored.sb_cols();
  config.fb_offset = stored.fb_offset();
  config.sb_base_address = stored.sb_base();
  const proto::PaddingParameter& padding = stored.padding();
  // Without this check, a file that lacks the method would replace the default of LineBufferConfig
  // with the proto's default. The padding region below is guarded for the same reason.
  if (padding.has_method()) {
    config.padding.method = static_cast<PaddingMethod>(padding.method());
  }
  config.padding.value_or_period = padding.value_or_period();
  if (padding.has_padding_region()) {
    config.padding.padding_region = LoadRegion(padding.padding_region());
  }
  config.enable_chaining = stored.enable_chaining();
  if (stored.is_physically_addressed()) {
    config.address_mode = LineBufferAddressMode::PHYSICAL;
  }
  return config;
}

// The proto type is a template parameter, so that the repeated fields of both a stripe and a
// separate list of line buffers can be passed. Entries are appended in the order of the map, by
// pool id and then by line buffer id.
template <typename Configs>
void StoreLineBuffers(const LineBufferConfigs& configs, Configs* stored) {
  for (const auto& [id, config] : configs) {
    auto* const entry = stored->Add();
    entry->mutable_linebuffer_identifier()->set_lbp_id(id.first);
    entry->mutable_linebuffer_identifier()->set_lb_id(id.second);
    Store(config, entry->mutable_linebuffer_config());
  }
}

template <typename Configs>
util::StatusOr<LineBufferConfigs> LoadLineBuffers(const Configs& stored) {
  LineBufferConfigs configs;
  for (const proto::LinebufferConfiguration& entry : stored) {
    const StripeConfig::LineBufferId id = {
        entry.linebuffer_identifier().lbp_id(),
        entry.linebuffer_identifier().lb_id()};
    // emplace does not overwrite, so a false second means that the id came before. Refusing it
    // avoids a silent choice between two configurations: two entries for 0:3 give the error "line
    // buffer 0:3 twice".
    if (!configs.emplace(id, Load(entry.linebuffer_config())).second) {
      return Refuse("line buffer ", id.first, ":", id.second, " twice");
    }
  }
  return configs;
}

void Store(const DmaChannelInfo& channel, proto::DmaChannelInfo* stored) {
  stored->set_channel_id(channel.channel_id);
  const auto& address = channel.line_buffer_address;
  stored->mutable_linebuffer_address()->set_pool_id(address.pool_id);
  stored->mutable_linebuffer_address()->set_lb_id(address.lb_id);
  stored->mutable_linebuffer_address()->set_ptr_id(address.ptr_id);
  Store(channel.line_buffer_offset, stored->mutable_linebuffer_offset());
  Store(channel.image_offset, stored->mutable_image_offset());
  StoreRegion(channel.image_region, stored->mutable_image_region());
  stored->mutable_component_range()->set_start(channel.component_range.start);
  stored->mutable_component_range()->set_end(channel.component_range.end);
  Store(channel.sheet_size, stored->mutable_sheet_size());
  stored->set_stripe_height(channel.stripe_height);
  stored->set_noc_outstanding(channel.noc_outstanding);
  stored->set_retry_interval(channel.retry_interval);
}

util::StatusOr<DmaChannelInfo> Load(const proto::DmaChannelInfo& stored) {
  DmaChannelInfo channel;
  channel.channel_id = stored.channel_id();
  auto& address = channel.line_buffer_address;
  // Starts from the address of a fresh LineBufferMapping, so that parts of the address which the
  // file does not keep have that type's defaults. The three stored ids must therefore be set after
  // this line.
  address = korvane::LineBufferMapping().address;
  address.pool_id = stored.linebuffer_address().pool_id();
  address.lb_id = stored.linebuffer_address().lb_id();
  address.ptr_id = stored.linebuffer_address().ptr_id();
  channel.line_buffer_offset = Load(stored.linebuffer_offset());
  channel.image_offset = Load(stored.image_offset());
  channel.image_region = LoadRegion(stored.image_region());
  // The only part of a channel whose loading can fail, and the reason why this overload returns a
  // StatusOr.
  ASSIGN_OR_RETURN(channel.component_range,
                   LoadRange(stored.component_range()));
  channel.sheet_size = Load(stored.sheet_size());
  channel.stripe_height = stored.stripe_height();
  channel.noc_outstanding = stored.noc_outstanding();
  channel.retry_interval = stored.retry_interval();
  return channel;
}

// --- Data

void Store(const DataBlob& blob, proto::DataBlob* stored) {
  stored->set_name(blob.name());
  stored->set_buffer_name(blob.buffer_name());
  // Names and locations go into two parallel lists, where entries with the same position belong
  // together. Load insists on equal lengths before it pairs them again.
  for (const auto& [name, entry] : blob.parameters()) {
    stored->add_parameter_name(name);
    stored->add_parameter_location(entry);
  }
  std::vector<int32_t> extents = blob.extents();
  stored->set_dimensions(static_cast<int32_t>(extents.size()));
  // Works on a copy and fills it up with zeros, so that four extents can be read whatever the blob
  // has. The real count was stored before: extents {256} become dimensions 1 with 256, 0, 0, 0.
  extents.resize(4);
  stored->set_extent_0(extents[0]);
  stored->set_extent_1(extents[1]);
  stored->set_extent_2(extents[2]);
  stored->set_extent_3(extents[3]);
  stored->set_data_type(
      static_cast<proto::DataBlob::DataType>(blob.data_type()));
  for (const auto& location : blob.ipu_locations()) {
    proto::IpuMemoryLocation* const place = stored->add_ipu_location();
    const auto& [node, type] = location.memory_identifier;
    auto* const memory = place->mutable_memory_identifier();
    memory->mutable_node()->set_type(
        static_cast<proto::IpuNodeIdentifier::IpuNodeType>(node.type));
    memory->mutable_node()->set_id(node.id);
    memory->set_type(
        static_cast<proto::IpuMemoryIdentifier::IpuMemoryType>(type));
    place->set_offset(location.offset);
  }
  stored->set_id(blob.id());
  stored->set_partitions(blob.partition_parameters().partitions());
  stored->set_vector_width(blob.partition_parameters().granularity());
  stored->set_minimum_size_for_partitioning(
      blob.minimum_size_for_partitioning());
}

// Builds a new blob and returns the first error it meets, in which case the unfinished blob is
// dropped. The stored id is not put into the blob; ProtoToApplication checks it, and ProtoToStripe
// looks it up in the proto.
util::StatusOr<std::unique_ptr<DataBlob>> Load(const proto::DataBlob& stored) {
  auto blob = std::make_unique<DataBlob>(stored.name(), stored.buffer_name());
  blob->set_data_type(
      static_cast<common::software::DataType>(stored.data_type()));
  if (stored.dimensions() != 1 && stored.dimensions() != 3) {
    return Refuse("(num_dimensions == 1) || (num_dimensions == 3)");
  }
  // Only as many extents are read as the dimensions say, so the zeros that Store filled in do not
  // become extents.
  std::vector<int32_t> extents = {stored.extent_0()};
  if (stored.dimensions() == 3) {
    extents.insert(extents.end(), {stored.extent_1(), stored.extent_2()});
  }
  RETURN_IF_ERROR(blob->SetExtents(extents));
  // Must come before the loop, which uses one index for both lists and would otherwise read past
  // the end of the shorter one.
  if (stored.parameter_name_size() != stored.parameter_location_size()) {
    return Refuse(
        "proto_data_blob.parameter_name_size() == "
        "proto_data_blob.parameter_location_size()");
  }
  for (int i = 0; i < stored.parameter_name_size(); ++i) {
    RETURN_IF_ERROR(blob->AddParameter(stored.parameter_name(i),
                                       stored.parameter_location(i)));
  }
  for (const proto::IpuMemoryLocation& place : stored.ipu_location()) {
    const auto& memory = place.memory_identifier();
    if (place.offset() < 0) return Refuse("a place of ", stored.name());
    RETURN_IF_ERROR(blob->AddIpuLocation(
        {{{static_cast<common::hardware::IpuNodeType>(memory.node().type()),
           memory.node().id()},
          static_cast<common::hardware::IpuMemoryType>(memory.type())},
         place.offset()}));
  }
  // Both numbers are checked before partition parameters are built from them at the end. A file
  // with 3 partitions, for example, is refused here.
  if (!base::PartitionParameters::IsSupported(stored.partitions())) {
    return Refuse("number of partitions must be 1, 2, 4, or 8");
  }
  if (!base::PartitionParameters::IsSupported(stored.vector_width())) {
    return Refuse("granularity must be 1, 2, 4, or 8");
  }
  blob->SetPartitioning({stored.partitions(), stored.vector_width()},
                        stored.minimum_size_for_partitioning());
  return blob;
}

// The name of the parameter that begins there, which files leave out.
std::string FindParameter(const DataBlob& blob, int32_t entry) {
  // Walks all parameters, since they are ordered by name and not by entry. If several begin at the
  // same entry, the first one in the map's order is returned.
  for (const auto& [name, first_entry] : blob.parameters()) {
    if (first_entry == entry) return name;
  }
  return "";
}

// --- Images

util::StatusOr<ImxParameterType> Load(const proto::ParameterType& stored) {
  ImxParameterType type;
  type.element_type = static_cast<ImxNumericType>(stored.element_type());
  type.shape.dimensions = stored.shape().num_dimensions();
  // Equal counts matter for more than this check: together with the refusal of repeated indices
  // below, they ensure that every dimension of the shape gets filled.
  if (type.shape.dimensions != stored.shape().dimension_size()) {
    return Refuse(
        "parameter_type.shape.dimensions == proto_shape.dimension_size()");
  }
  // Marks the indices seen so far. Dimensions may come in any order: for three of them, 2, 0, 1 is
  // accepted, while 0, 1, 1 is refused at the second 1.
  std::vector<bool> is_known(IMX_DIM_MAX);
  for (const proto::ParameterDimension& dimension :
       stored.shape().dimension()) {
    const int32_t i = dimension.index();
    // The order of these conditions matters, as is_known may be read only after the index has
    // proved to be within IMX_DIM_MAX. That bound also protects the fixed array of the shape when
    // a file claims more dimensions than fit.
    if (i < 0 || i >= IMX_DIM_MAX || i >= type.shape.dimensions ||
        is_known[i]) {
      return Refuse("dimension ", i, " of ", type.shape.dimensions);
    }
    is_known[i] = true;
    type.shape.dimension[i] = {static_cast<ImxSizeKind>(dimension.kind()),
                               dimension.extent(), dimension.min()};
  }
  return type;
}

void Store(const ImxParameterType& type, proto::ParameterType* stored) {
  stored->set_element_type(
      static_cast<proto::ParameterType::NumericType>(type.element_type));
  stored->mutable_shape()->set_num_dimensions(type.shape.dimensions);
  for (int32_t i = 0; i < type.shape.dimensions; ++i) {
    const auto& [kind, extent, min] = type.shape.dimension[i];
    proto::ParameterDimension* const dimension =
        stored->mutable_shape()->add_dimension();
    // Written explicitly because Load places each dimension by this index and not by its position
    // in the list.
    dimension->set_index(i);
    dimension->set_kind(static_cast<proto::ParameterDimension::SizeKind>(kind));
    dimension->set_extent(static_cast<int32_t>(extent));
    dimension->set_min(static_cast<int32_t>(min));
  }
}

// Leaves out whether the stream goes straight to memory. That flag belongs to the transfer node's
// proto, where TransferNodeToProto writes it.
void Store(const ImxCompiledGraph::MipiStream& stream,
           proto::MipiStreamInfo* stored) {
  const imx_hal::MipiStreamConfig& config = stream.config;
  stored->set_image_width(config.image_width);
  stored->set_image_height(config.image_height);
  stored->set_stream_id(stream.id);
  stored->set_processor_data_type(config.processor_data_type);
  stored->set_stripe_height(config.stripe_height);
  stored->set_segment_start(config.segment_start);
  stored->set_segment_end(config.segment_end);
  stored->set_segment_words_per_row(config.segment_words_per_row);
  stored->set_segments_per_row(config.segments_per_row);
}

// The result is incomplete until ProtoToTransferNode has set to_memory from the node's own flag.
ImxCompiledGraph::MipiStream Load(const proto::MipiStreamInfo& stored) {
  ImxCompiledGraph::MipiStream stream;
  stream.id = stored.stream_id();
  imx_hal::MipiStreamConfig& config = stream.config;
  config.image_width = static_cast<int32_t>(stored.image_width());
  config.image_height = static_cast<int32_t>(stored.image_height());
  config.processor_data_type = stored.processor_data_type();
  config.stripe_height = stored.stripe_height();
  config.segment_start = stored.segment_start();
  config.segment_end = stored.segment_end();
  config.segment_words_per_row = stored.segment_words_per_row();
  config.segments_per_row = stored.segments_per_row();
  return stream;
}

}  // namespace

proto::CompiledApplication ApplicationToProto(
    const CompiledApplication& application) {
  proto::CompiledApplication stored;
  stored.set_program_type(application.program_type());
  stored.set_emulate_32bit_io(application.emulate_32bit_io());
  for (const auto& blob : application.data_blobs()) {
    // A blob without extents would be stored with 0 dimensions, which Load refuses, and the whole
    // application could then not be loaded.
    if (!blob->extents().empty()) Store(*blob, stored.add_data_blob());
  }
  for (const std::string& table : application.GetUnneededTables()) {
    stored.add_unneeded_table(table);
  }
  return stored;
}

util::StatusOr<std::unique_ptr<CompiledApplication>> ProtoToApplication(
    const proto::CompiledApplication& stored) {
  auto application =
      std::make_unique<CompiledApplication>(korvane::PROGRAM_PISA);
  application->set_emulate_32bit_io(stored.emulate_32bit_io());
  std::set<int32_t> ids;
  for (const proto::DataBlob& stored_blob : stored.data_blob()) {
    // Symbols of stripes name their blob by this id. With a doubled id, ProtoToStripe would take
    // the first match and could set a value in the wrong blob.
    if (!ids.insert(stored_blob.id()).second) {
      return Refuse("data blob ", stored_blob.id(), " twice");
    }
    ASSIGN_OR_RETURN(std::unique_ptr<DataBlob> blob, Load(stored_blob));
    // One blob is added for each stored one and in the same order. ProtoToStripe depends on this
    // when it uses a position in the proto as an index into the application's blobs.
    application->AddDataBlob(std::move(blob));
  }
  for (const std::string& table : stored.unneeded_table()) {
    application->AddUnneededTable(table);
  }
  return application;
}

proto::LinebufferConfigurations LineBuffersToProto(
    const LineBufferConfigs& configs) {
  proto::LinebufferConfigurations stored;
  StoreLineBuffers(configs, stored.mutable_linebuffer_configuration());
  return stored;
}

util::StatusOr<LineBufferConfigs> ProtoToLineBuffers(
    const proto::LinebufferConfigurations& stored) {
  return LoadLineBuffers(stored.linebuffer_configuration());
}

// Symbols are stored as a value, a blob id and a location, without their names, so the application
// must be the one that the stripe was made for. The stripe's late_bound_symbols are not written,
// because ProtoToStripe builds them again from these entries.
proto::StripeConfiguration StripeToProto(
    const StripeConfig& stripe, const CompiledApplication& application) {
  proto::StripeConfiguration stored;
  stored.set_stripe_id(stripe.stripe_id);
  for (const auto& [stp_id, symbols] : stripe.stp_configurations) {
    proto::StpStripeConfiguration* const stp = stored.add_stp_configuration();
    stp->set_stp_id(stp_id);
    for (const auto& [name, value] : symbols) {
      const DataBlob* const blob =
          application.FindDataBlob({common::hardware::STP_NODE, stp_id}, name);
      // No blob on this STP has a parameter of that name, so there is no id or location to store.
      // Such a symbol is missing from the stripe after loading.
      if (blob == nullptr) continue;
      proto::LateBoundExternalSymbol* const symbol =
          stp->add_late_bound_symbol();
      symbol->mutable_symbol()->set_value(value);
      symbol->set_data_blob_id(blob->id());
      // The iterator is used unchecked, which relies on FindDataBlob having found the blob by this
      // very parameter name.
      symbol->set_parameter_location(blob->parameters().find(name)->second);
    }
  }
  StoreLineBuffers(stripe.linebuffer_configurations,
                   stored.mutable_linebuffer_configuration());
  for (const auto& [id, channel] : stripe.dma_channel_configurations) {
    Store(channel, stored.add_dma_channel_configuration());
  }
  return stored;
}

// The application must be the one that ProtoToApplication made from stored_application. Each
// symbol goes from its stored blob id to a position in the proto, from there to the loaded blob,
// and from its location to the parameter's name. The result fills both the symbols by name and the
// late bound list.
util::StatusOr<StripeConfig> ProtoToStripe(
    const proto::StripeConfiguration& stored,
    const proto::CompiledApplication& stored_application,
    const CompiledApplication& application) {
  StripeConfig stripe;
  stripe.stripe_id = stored.stripe_id();
  for (const proto::StpStripeConfiguration& stp : stored.stp_configuration()) {
    if (stp.stp_id() <= 0) return Refuse("stp_id > 0");
    // The brackets create the entry even if the STP has no symbols, so an STP with an empty list
    // is still there after loading.
    auto& symbols = stripe.stp_configurations[stp.stp_id()];
    for (const auto& symbol : stp.late_bound_symbol()) {
      const auto& blobs = stored_application.data_blob();
      const auto blob = std::find_if(blobs.begin(), blobs.end(),
                                     [&symbol](const proto::DataBlob& b) {
                                       return b.id() == symbol.data_blob_id();
                                     });
      if (blob == blobs.end())
        return Refuse("it != data_blob_by_id_map_.end()");
      // The position stands in for the stored id. With stored blobs 5 and 9, a symbol for blob 9
      // gets index 1, and this index also goes into late_bound_symbols, since loaded blobs are
      // numbered anew.
      const auto index = static_cast<int32_t>(blob - blobs.begin());
      const int32_t entry = symbol.parameter_location();
      const std::string name =
          FindParameter(*application.data_blobs()[index], entry);
      // Refuses a location at which no parameter could be named, and a parameter that cannot be
      // read from the blob. Nothing is entered into the stripe for such a symbol.
      if (name.empty() ||
          !application.data_blobs()[index]->ReadParameter(name).ok()) {
        return Refuse("nothing to set at ", entry, " of ", blob->name());
      }
      symbols[name] = symbol.symbol().value();
      stripe.late_bound_symbols.push_back(
          {symbol.symbol().value(), index, entry});
    }
  }
  ASSIGN_OR_RETURN(stripe.linebuffer_configurations,
                   LoadLineBuffers(stored.linebuffer_configuration()));
  for (const auto& stored_channel : stored.dma_channel_configuration()) {
    ASSIGN_OR_RETURN(const DmaChannelInfo channel, Load(stored_channel));
    // The map's key is not stored separately but taken from the channel itself, so key and
    // channel_id agree after loading.
    stripe.dma_channel_configurations.emplace(channel.channel_id, channel);
  }
  return stripe;
}

// Describes a transfer by its two ends. The outside is memory or a camera, the inside is a line
// buffer or another transfer, and the direction decides which of them is the source.
proto::GraphTransferNode TransferNodeToProto(
    const ImxCompiledGraph::TransferNode& node) {
  const bool is_input = node.node->is_input;
  const bool is_camera = node.mipi.has_value();
  // A camera's node says itself whether it bypasses the line buffers. A node without a camera
  // counts as direct only if it is an output whose source is the MIPI terminal, so an ordinary
  // input never does.
  const bool is_direct =
      is_camera ? node.mipi->to_memory
                : !is_input && node.source ==
                                   common::hardware::DMA_CHANNEL_TERMINAL_MIPI;
  // An ordinary input thus goes from 2 to 0 and an ordinary output from 0 to 2. A camera input
  // straight to memory goes from 3 to 4, and the output that receives such data goes from 4 to 2.
  const Terminal outside = is_camera ? kCamera : kMemory;
  const Terminal inside = is_direct ? kOtherTransfer : kLineBuffer;

  proto::GraphTransferNode stored;
  stored.set_pipeline_node_name(
      korvane::mapping::MakeInternalNodeName(node.name, is_input));
  stored.set_parameter_name(node.name);
  Store(node.node->parameter_type, stored.mutable_parameter_type());
  stored.set_source_terminal(is_input ? outside : inside);
  stored.set_destination_terminal(is_input ? inside : outside);
  for (const DmaChannelInfo& channel : node.channels) {
    Store(channel, stored.add_dma_channel());
  }
  // The stream has to be present exactly when one end is a camera, as ProtoToTransferNode refuses
  // other combinations.
  if (is_camera) Store(*node.mipi, stored.mutable_mipi_stream());
  stored.set_is_mipi_direct_to_dram_transfer(is_direct);
  return stored;
}

// Reads direction and camera back from the two terminals instead of from fields of their own. The
// node pointer in the result is null, so the caller has to connect the host's node before using
// it.
util::StatusOr<StoredNode> ProtoToTransferNode(
    const proto::GraphTransferNode& stored) {
  const int32_t source = stored.source_terminal();
  const int32_t destination = stored.destination_terminal();
  // Checked first, because the numbers are later cast to an enum, and a file can contain any
  // int32.
  for (const int32_t terminal : {source, destination}) {
    if (terminal < 0 || terminal >= kNumTerminals) {
      return Refuse("Invalid DmaChannelTerminal: ", terminal);
    }
  }
  if (stored.dma_channel().empty()) {
    return Refuse("proto_transfer_node.dma_channel_size() > 0");
  }
  // Works because TransferNodeToProto puts memory or a camera at the source of inputs only; the
  // source of an output is a line buffer or another transfer.
  const bool is_input = source == kMemory || source == kCamera;
  const bool is_camera = source == kCamera || destination == kCamera;
  if (is_camera != stored.has_mipi_stream()) {
    return Refuse("stream of ", stored.parameter_name());
  }
  StoredNode node = {{nullptr, stored.parameter_name()}, {}, is_input};
  ASSIGN_OR_RETURN(node.type, Load(stored.parameter_type()));
  // A file's 4 becomes the MIPI terminal, the same value by which TransferNodeToProto recognises a
  // direct output, so such a node can be stored again. Other numbers are taken over unchanged.
  const auto to_terminal = [](int32_t terminal) {
    return terminal == kOtherTransfer
               ? common::hardware::DMA_CHANNEL_TERMINAL_MIPI
               : static_cast<common::hardware::DmaChannelTerminal>(terminal);
  };
  node.transfer.source = to_terminal(source);
  node.transfer.destination = to_terminal(destination);
  for (const proto::DmaChannelInfo& stored_channel : stored.dma_channel()) {
    ASSIGN_OR_RETURN(const DmaChannelInfo channel, Load(stored_channel));
    node.transfer.channels.push_back(channel);
  }
  if (is_camera) {
    node.transfer.mipi = Load(stored.mipi_stream());
    // Has to follow the line above, which replaces the whole stream and knows nothing of this
    // flag.
    node.transfer.mipi->to_memory = stored.is_mipi_direct_to_dram_transfer();
  }
  return node;
}

}  // namespace imx_internal
