/*
 * Works out what one stripe of an image needs: symbols for programs, settings for DMA channels and
 * for line buffers. Generate first fills fb_offsets_, which programs and sliding line buffers both
 * read later. It then goes through the stages and the buffers, adding to one StripeConfig, and
 * lets MakeRoom settle addresses once the sizes of all line buffers are known. The shape of the
 * whole image tells where borders lie and what offsets count from, that of the stripe what is
 * processed now. The first error ends the work, and no configuration is returned.
 */
#include "korvane/host_sw/api/stripe_configuration_generator.h"

#include <algorithm>
#include <limits>
#include <map>

#include "base/vlog.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/common/line_buffer_util.h"
#include "korvane/compiler/pipeline_ir/message_converter.h"
#include "korvane/compiler/pipeline_ir/pipeline_graph_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_ir_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_reshape_info_util.h"
#include "korvane/compiler/pipeline_ir/pipeline_shape_util.h"
#include "korvane/interfaces/software/symbol_name.h"
#include "util/task/status_builder.h"

namespace korvane {
namespace {

using base::CeilOfRatio;
using base::FloorOfRatio;
using base::ImageRegion;
using base::RoundDownToCongruent;
using base::RoundUpToCongruent;
using pipeline_ir::FindOrNull;
using pipeline_ir::GetBufferShape;
using pipeline_ir::GetStageShape;
using pipeline_ir::ImageShape;
using pipeline_ir::PipelineShape;
using pipeline_ir::SortedMapEntries;
using pipeline_ir::TransferDescription;
using DimensionParameters =
    pipeline_ir::StreamingCoordinateTransformParameters::DimensionParameters;

constexpr int kColumns = 0;
constexpr int kRows = 1;
constexpr int kImageDimensions = 3;
constexpr int32_t kDmaColumns = 4;  // Channels move whole groups of columns.

// Both ends belong to a region, so columns 0 to 1279 are 1280 wide. A shape with a single
// dimension gets row 0 alone.
ImageRegion RegionOf(const ImageShape& shape) {
  ImageRegion region = {shape.dimension(kColumns).start(),
                        shape.dimension(kColumns).end(), 0, 0};
  if (shape.dimension_size() > kRows) {
    region.top = shape.dimension(kRows).start();
    region.bottom = shape.dimension(kRows).end();
  }
  return region;
}

int32_t StartOf(const ImageShape& shape, int dimension) {
  return dimension < shape.dimension_size() ? shape.dimension(dimension).start()
                                            : 0;
}

// Stages go over their rows in bands. The first row that a stage uses of a
// buffer in the band in which it reaches the given row.
int64_t FirstAccessedRow(int64_t buffer_row, int64_t stage_top,
                         int64_t band_rows, const DimensionParameters& edge) {
  // The smallest position whose last used row, (scale * position + end) / divisor rounded up,
  // reaches buffer_row. With scale 2, divisor 1, end 1 and row 10 this is 9 / 2 rounded up, so 5:
  // it uses rows up to 11, while position 4 stops at 9.
  const int64_t last_position =
      CeilOfRatio(edge.divisor() * (buffer_row - 1) + 1 - edge.offset().end(),
                  edge.scale());
  // Counts bands from zero. With bands of 16 rows and a stage that begins at row 0, position 15 is
  // in band 0 and position 16 in band 1. Positions before the stage's top count as band 0, because
  // the stage begins there.
  const int64_t band = std::max<int64_t>(
      CeilOfRatio(last_position - stage_top + 1, band_rows) - 1, 0);
  // The band's first position reaches furthest up, so the start of the offset counts here and not
  // its end. Rounding down includes a row that is used in part. The result may lie above
  // buffer_row.
  return FloorOfRatio(
      edge.scale() * (stage_top + band * band_rows) + edge.offset().start(),
      edge.divisor());
}

util::Status MakeBadRegionStatus(int32_t buffer_id, const ImageRegion& region) {
  return util::MakeInvalidArgumentStatus()
         << "Cannot transfer " << region << " of buffer " << buffer_id;
}

}  // namespace

// What MakeRoom needs to know of a line buffer. The config points into the map of the StripeConfig
// that Generate fills. Entries of a std::map stay where they are when others are added, so the
// pointer holds until Generate returns.
struct StripeConfigurationGenerator::Place {
  int32_t buffer_id;
  int32_t pool_id;
  int64_t required_size;
  int64_t allocated_size;
  int32_t sb_base_address;  // That goes with it.
  common::hardware::LineBufferConfig* config;
};

util::StatusOr<StripeConfig> StripeConfigurationGenerator::Generate(
    int32_t stripe_id) {
  VLOG(2) << "Generating stripe configurations: " << stripe_id;
  VLOG(2) << "Stripe shape: " << stripe_shape_.DebugString();
  StripeConfig config;
  config.stripe_id = stripe_id;
  // This must come before the stages and buffers below: AddProgram hands the offsets to the
  // symbols, and AddLineBuffer looks them up with at(). Entries are sorted because protobuf maps
  // have no fixed order, and the first error should not depend on it.
  for (const auto* entry : SortedMapEntries(
           ir_.pipeline_configurations().line_buffer_size_parameters())) {
    const auto& [id, size] = *entry;
    if (!size.has_sb_size()) continue;
    ASSIGN_OR_RETURN(fb_offsets_[id], ComputeFbOffset(id));
  }
  for (const auto* entry : SortedMapEntries(ir_.pipeline_graph().stage_map())) {
    const auto& [id, stage] = *entry;
    if (stage.has_program()) RETURN_IF_ERROR(AddProgram(id, &config));
    if (stage.has_transfer()) RETURN_IF_ERROR(AddTransfer(id, &config));
  }
  // Line buffers can only get their final addresses together, since one that grows pushes those
  // behind it. So they are collected here first.
  std::vector<Place> places;
  for (const auto* entry :
       SortedMapEntries(ir_.pipeline_graph().buffer_map())) {
    RETURN_IF_ERROR(AddLineBuffer(entry->first, &config, &places));
  }
  RETURN_IF_ERROR(MakeRoom(std::move(places)));
  return config;
}

const PipelineShape& StripeConfigurationGenerator::ShapeFor(
    int32_t buffer_id) const {
  return pipeline_ir::IsImageBuffer(
             ir_.pipeline_graph().buffer_map().at(buffer_id))
             ? stripe_shape_
             : image_shape_;
}

// Padding begins outside the image: what the host says of the buffer, or else
// of the transfer that fills it.
ImageRegion StripeConfigurationGenerator::GetImage(int32_t buffer_id,
                                                   int32_t writer_id) const {
  // This asks for the shape in the whole image, not in the stripe. Borders between two stripes are
  // therefore not padded: both halves of an image 1280 wide get columns 0 to 1279.
  const auto buffer = GetBufferShape(image_shape_, buffer_id);
  if (buffer.ok()) return RegionOf(**buffer);
  // The writer may have no shape, as when it gathers from an image of unknown size. That is no
  // error here, and a default region is returned.
  const auto writer = GetStageShape(image_shape_, writer_id);
  return writer.ok() ? RegionOf(**writer) : ImageRegion();
}

// How far the whole rows of a sliding buffer stay behind its window.
util::StatusOr<int32_t> StripeConfigurationGenerator::ComputeFbOffset(
    int32_t buffer_id) const {
  const auto& buffer = ir_.pipeline_graph().buffer_map().at(buffer_id);
  const auto& configurations = ir_.pipeline_configurations();
  const auto& strides = configurations.stage_traversal_strides();
  const int32_t writer = buffer.writer_stage_id();
  const int32_t reader = buffer.reader_stage_id(0);
  const DimensionParameters& written =
      pipeline_ir::GetOutputEdgeCoordinateParameters(buffer_id, writer,
                                                     ir_.reshape_info())
          .dimension(kRows);
  const DimensionParameters& read =
      pipeline_ir::GetInputEdgeCoordinateParameters(buffer_id, reader,
                                                    ir_.reshape_info())
          .dimension(kRows);
  // FirstAccessedRow divides by these scales, so zero must not get that far.
  if (written.scale() < 1 || read.scale() < 1) {  // Hosts choose some scales.
    return util::MakeInvalidArgumentStatus()
           << "Bad scale for buffer " << buffer_id;
  }
  ASSIGN_OR_RETURN(const ImageShape* const buffer_shape,
                   GetBufferShape(stripe_shape_, buffer_id, kRows + 1));
  ASSIGN_OR_RETURN(const ImageShape* const writer_shape,
                   GetStageShape(stripe_shape_, writer, kRows + 1));
  ASSIGN_OR_RETURN(const ImageShape* const reader_shape,
                   GetStageShape(stripe_shape_, reader, kRows + 1));

  const int64_t top = StartOf(*buffer_shape, kRows);
  const int64_t writer_top = FirstAccessedRow(
      top, StartOf(*writer_shape, kRows), strides.at(writer).y(), written);
  // The number of buffer rows that the writer fills in one of its bands. The product is taken in
  // 64 bits, so a large scale cannot overflow it.
  const int64_t band = FloorOfRatio(
      int64_t{written.scale()} * strides.at(writer).y(), written.divisor());
  const int32_t window = configurations.line_buffer_size_parameters()
                             .at(buffer_id)
                             .sb_size()
                             .sb_rows();
  // Starts with the height of the window and takes off the rows by which the writer's band begins
  // above the top of the buffer. If both begin at row 0, a window of 12 rows gives 12.
  int64_t offset = window - top + writer_top;
  VLOG(3) << "FB offset calculation: buffer id " << buffer_id << ", writer "
          << writer << ", reader " << reader;
  VLOG(3) << "  buffer top " << top << ", writer top " << writer_top
          << ", sb_rows " << window << ", fb_offset " << offset;
  // The offset must not end up positive, and one band is all that is taken off. With bands of 16
  // rows, 12 becomes -4 and 16 becomes 0, but 40 becomes 24 and is refused below.
  if (offset > 0) {
    offset -= band;
    VLOG(3) << "  Adjusting positive fb_offset: writer buffer stride " << band
            << " new fb_offset " << offset;
  }
  const int64_t reader_top = FirstAccessedRow(
      top, StartOf(*reader_shape, kRows), strides.at(reader).y(), read);
  // Zero is enough only if the first band of the reader begins no higher than the buffer. If it
  // reaches up to row -1 of a buffer that begins at 0, the rows stay another whole band behind:
  // -16 for bands of 16.
  if (offset == 0 && reader_top < top) {
    offset = -band;
    VLOG(3) << "  Adjusting zero fb_offset: writer buffer stride " << band
            << " new fb_offset " << offset << ", reader top " << reader_top;
  }
  // The lower limit keeps the cast below from changing the value.
  if (offset > 0 || offset < std::numeric_limits<int32_t>::min()) {
    return util::MakeInvalidArgumentStatus()
           << "Buffer " << buffer_id << " cannot slide along its rows";
  }
  return static_cast<int32_t>(offset);
}

util::Status StripeConfigurationGenerator::AddProgram(
    int32_t stage_id, StripeConfig* config) const {
  ASSIGN_OR_RETURN(
      ShapeSymbols symbols,
      PipelineShapeSymbols(stage_id, ir_, stripe_shape_, fb_offsets_,
                           /*is_later_stripe=*/config->stripe_id != 0));
  // Comes second, and emplace does not replace, so symbols that the shapes have already given keep
  // their values.
  AddEdges(stage_id, &symbols);
  // Stages with a program must be mapped to a processor. AddTransfer, in contrast, passes over
  // stages without a mapping.
  const int32_t stp_id =
      ir_.pipeline_mapping().stage_mappings().at(stage_id).node_id().id();
  config->stp_configurations.emplace(stp_id, std::move(symbols));
  return util::OkStatus();
}

// Where images begin and end, for programs that draw a wide border: line
// buffers only know 16 bits of it.
void StripeConfigurationGenerator::AddEdges(int32_t stage_id,
                                            ShapeSymbols* symbols) const {
  const auto& stage = ir_.pipeline_graph().stage_map().at(stage_id);
  for (const int32_t buffer_id : stage.input_buffer_id()) {
    const auto& buffer = ir_.pipeline_graph().buffer_map().at(buffer_id);
    if (buffer.padding_parameter().value() == 0) continue;
    const ImageRegion image = GetImage(buffer_id, buffer.writer_stage_id());
    // Right and bottom are given as the first column and row past the image, so 1279 is told as
    // 1280. The first pair is spelled out because the type of the list is deduced from it, and the
    // others take their form from there.
    for (const auto& [side, place] : {std::pair("left", image.left),
                                      {"right", image.right + 1},
                                      {"top", image.top},
                                      {"bottom", image.bottom + 1}}) {
      symbols->emplace(common::software::MakeInputSymbolName(
                           stage.program().name(), buffer.name(), side),
                       place);
    }
  }
}

util::StatusOr<std::vector<StripeConfigurationGenerator::ChannelRegion>>
StripeConfigurationGenerator::GetInputRegions(int32_t stage_id) const {
  const auto& stage = ir_.pipeline_graph().stage_map().at(stage_id);
  const bool is_gather = stage.transfer().is_gather();
  ImageRegion image;
  // A gather may read from an image whose size nobody has given, so it must not ask for the shape,
  // and its regions are not clipped below either.
  if (!is_gather) {
    ASSIGN_OR_RETURN(const ImageShape* const shape,
                     GetStageShape(image_shape_, stage_id));
    image = RegionOf(*shape);
  }
  VLOG(2) << "Calculating input dma channel regions: stage " << stage_id
          << ", original region " << image;
  std::vector<ChannelRegion> regions;
  for (const int32_t buffer_id : stage.output_buffer_id()) {
    ASSIGN_OR_RETURN(const ImageShape* const shape,
                     GetBufferShape(ShapeFor(buffer_id), buffer_id));
    ImageRegion region = RegionOf(*shape);
    if (region.GetWidth() > 0) {
      // Widens the region to the right until its width is a multiple of four. Columns -4 to 640
      // are 645 wide, which becomes 648, so the right end moves to 643. Clipping to the image
      // comes afterwards and leaves 0 to 643. In the other order, the region could end past the
      // image.
      region.right = region.left +
                     RoundUpToCongruent(region.GetWidth(), kDmaColumns, 0) - 1;
    }
    if (!is_gather) region = region.Intersect(image);
    VLOG(2) << "  Output buffer " << buffer_id << ", region " << region;
    regions.emplace_back(buffer_id, region);
  }
  return regions;
}

// Buffers that share an image meet between two groups of columns.
util::StatusOr<std::vector<StripeConfigurationGenerator::ChannelRegion>>
StripeConfigurationGenerator::GetOutputRegions(int32_t stage_id) const {
  const auto& stage = ir_.pipeline_graph().stage_map().at(stage_id);
  ASSIGN_OR_RETURN(const ImageShape* const stage_shape,
                   GetStageShape(stripe_shape_, stage_id));
  const ImageRegion stripe = RegionOf(*stage_shape);
  VLOG(2) << "Calculating output dma channel regions: stage " << stage_id
          << ", stripe region " << stripe;
  std::vector<ChannelRegion> regions;
  for (const int32_t buffer_id : stage.input_buffer_id()) {
    ASSIGN_OR_RETURN(const ImageShape* const shape,
                     GetBufferShape(stripe_shape_, buffer_id));
    const ImageRegion region = RegionOf(*shape).Intersect(stripe);
    if (!region.IsValid()) return MakeBadRegionStatus(buffer_id, region);
    VLOG(2) << "  Input buffer " << buffer_id << ", region " << region;
    regions.emplace_back(buffer_id, region);
  }
  // Compares each region with the one after it, in the order of the stage's inputs. A region that
  // was cut at its left goes on to the next comparison in that form. Regions that share no pixel
  // stay as they are.
  for (size_t i = 1; i < regions.size(); ++i) {
    ImageRegion& current = regions[i - 1].second;
    ImageRegion& next = regions[i].second;
    if (!current.Intersect(next).IsValid()) continue;
    // If the next region begins further left, the current one is stretched to begin there too, and
    // both keep their overlap: 8 to 20 and 4 to 15 become 4 to 20 and 4 to 15. If the next one
    // lies within the current one, neither branch applies and nothing changes.
    if (next.left < current.left) {
      current.left = next.left;
    } else if (current.right < next.right) {
      // The cut goes after the last column of a whole group, the largest number up to
      // current.right that leaves 3 when divided by four. For 0 to 10 and 8 to 20 that is 7, so
      // the parts are 0 to 7 and 8 to 20.
      const int64_t split =
          RoundDownToCongruent(current.right, kDmaColumns, kDmaColumns - 1);
      current.right = split;
      next.left = split + 1;
    }
    // Cutting can use up a narrow region: 4 to 6, followed by 5 to 20, would be cut at 3 and end
    // before it begins.
    if (!current.IsValid())
      return MakeBadRegionStatus(regions[i - 1].first, current);
    if (!next.IsValid()) return MakeBadRegionStatus(regions[i].first, next);
  }
  return regions;
}

util::Status StripeConfigurationGenerator::AlignRegions(
    int32_t stage_id, std::vector<ChannelRegion>* regions) const {
  // A stage that the reshape info doesn't know has no alignment to keep, so its regions stay as
  // they are.
  if (!pipeline_ir::HasStage(stage_id, ir_.reshape_info()))
    return util::OkStatus();
  const pipeline_ir::NodeAlignment& alignment =
      pipeline_ir::GetStagePostAlignment(stage_id, ir_.reshape_info());
  if (alignment.dimension_size() <= kRows) {
    return util::MakeInvalidArgumentStatus()
           << "No alignment for the rows of stage " << stage_id;
  }
  VLOG(2) << "Align dma channel regions: stage " << stage_id << ", alignment "
          << alignment.ShortDebugString();
  const bool is_output =
      ir_.pipeline_graph().stage_map().at(stage_id).transfer().direction() ==
      TransferDescription::IPU_TO_HOST;
  const pipeline_ir::Alignment& rows = alignment.dimension(kRows);
  for (auto& [buffer_id, region] : *regions) {
    // Outputs keep their left edge, which GetOutputRegions has fitted to the stripe and to
    // neighbouring buffers. Moving it back could make them overlap again.
    if (!is_output)
      region.left = RoundDownToCongruent(region.left, kDmaColumns, 0);
    // Only the top moves, and only up, so no row is lost. With a stride of 4 and an offset of 1,
    // row 7 becomes row 5.
    region.top = RoundDownToCongruent(region.top, rows.stride(), rows.offset());
    VLOG(2) << "  aligned channel region : " << region;
  }
  return util::OkStatus();
}

util::Status StripeConfigurationGenerator::AddTransfer(
    int32_t stage_id, StripeConfig* config) const {
  const auto* const mapping =
      FindOrNull(ir_.pipeline_mapping().stage_mappings(), stage_id);
  if (mapping == nullptr) return util::OkStatus();
  const TransferDescription& transfer =
      ir_.pipeline_graph().stage_map().at(stage_id).transfer();
  const bool is_input =
      transfer.direction() == TransferDescription::HOST_TO_IPU;
  ASSIGN_OR_RETURN(
      std::vector<ChannelRegion> regions,
      is_input ? GetInputRegions(stage_id) : GetOutputRegions(stage_id));
  RETURN_IF_ERROR(AlignRegions(stage_id, &regions));
  // Checked against the regions, of which there is one for each buffer, so a gather without a
  // buffer is refused as well.
  if (transfer.is_gather() && regions.size() != 1) {
    return util::MakeInvalidArgumentStatus()
           << "DMA Gather supports up to 1 channels so no parition/cloning";
  }

  const auto& parameters =
      ir_.pipeline_configurations().dma_transfer_parameters().at(stage_id);
  for (const auto& [buffer_id, region] : regions) {
    const auto& location =
        ir_.pipeline_mapping().buffer_mappings().at(buffer_id).location(0);
    ASSIGN_OR_RETURN(const ImageShape* const shape,
                     GetBufferShape(stripe_shape_, buffer_id));
    const pipeline_ir::Range& components =
        shape->dimension(shape->dimension_size() - 1);

    DmaChannelInfo channel;
    channel.channel_id = mapping->dma_channel_id_map().at(buffer_id);
    auto& address = channel.line_buffer_address;
    address.pool_id = location.node_id().id();
    address.lb_id = location.line_buffer_location().line_buffer_id();
    // Inputs write to the line buffer and use 0. Outputs are one of perhaps several readers and
    // need their own index among them.
    address.ptr_id = is_input ? 0
                              : pipeline_ir::GetReaderIndex(
                                    buffer_id, stage_id, ir_.pipeline_graph());
    // The full range of 32 bits sets no limit on the coordinates.
    address.x_abstract_min = address.y_abstract_min =
        std::numeric_limits<int32_t>::min();
    address.x_abstract_max = address.y_abstract_max =
        std::numeric_limits<int32_t>::max();
    const DmaChannelInfo::Pixels corner = {static_cast<int32_t>(region.left),
                                           static_cast<int32_t>(region.top)};
    // A gather has no known image to count from, so its corner goes into the line buffer's offset
    // and image_offset stays zero. Other transfers count from the start of the whole image: a
    // stripe whose region begins at column 636 of an image that begins at 0 gets an image offset
    // of 636.
    if (transfer.is_gather()) {
      channel.line_buffer_offset = corner;
    } else {
      ASSIGN_OR_RETURN(const ImageShape* const image,
                       GetStageShape(image_shape_, stage_id));
      channel.line_buffer_offset = {StartOf(*image, kColumns),
                                    StartOf(*image, kRows)};
      channel.image_offset = {corner.x - channel.line_buffer_offset.x,
                              corner.y - channel.line_buffer_offset.y};
    }
    channel.image_region = region;
    channel.component_range = {components.start(), components.end()};
    channel.sheet_size = {parameters.sheet_size().width(),
                          parameters.sheet_size().height()};
    channel.stripe_height = parameters.stripe_height();
    channel.noc_outstanding = ipu_.dma_desc.max_noc_outstanding;
    channel.retry_interval = ipu_.dma_desc.default_retry_interval;
    channel.gather_mode = transfer.is_gather();
    channel.is_table = ir_.pipeline_configurations()
                           .line_buffer_size_parameters()
                           .at(buffer_id)
                           .has_cb_size();
    config->dma_channel_configurations.emplace(channel.channel_id, channel);
  }
  return util::OkStatus();
}

util::Status StripeConfigurationGenerator::AddLineBuffer(
    int32_t buffer_id, StripeConfig* config, std::vector<Place>* places) const {
  const auto* const mapping =
      FindOrNull(ir_.pipeline_mapping().buffer_mappings(), buffer_id);
  // Buffers that are not placed in a line buffer need no configuration.
  if (mapping == nullptr || mapping->location_size() == 0 ||
      !mapping->location(0).has_line_buffer_location()) {
    return util::OkStatus();
  }
  const auto& location = mapping->location(0);
  const auto& buffer = ir_.pipeline_graph().buffer_map().at(buffer_id);
  const auto& writer =
      ir_.pipeline_graph().stage_map().at(buffer.writer_stage_id());
  const auto& sizes =
      ir_.pipeline_configurations().line_buffer_size_parameters();

  PlacedLineBuffer placed;
  ASSIGN_OR_RETURN(placed.size, pipeline_ir::ConvertLineBufferSizeParameter(
                                    sizes.at(buffer_id)));
  placed.num_consumers = buffer.reader_stage_id_size();
  placed.fb_base_address = location.line_buffer_location().fb_base_address();
  // The size converted from the pipeline is the same for every stripe, but this offset depends on
  // the stripe's shape and so comes from Generate's first step.
  if (placed.size.type == common::hardware::MAPPING_SLIDING) {
    placed.size.fb_offset = fb_offsets_.at(buffer_id);
  }
  if (placed.size.type != common::hardware::MAPPING_CONSTANT) {
    ASSIGN_OR_RETURN(
        const ImageShape* const shape,
        GetBufferShape(ShapeFor(buffer_id), buffer_id, kImageDimensions));
    const pipeline_ir::Range& components =
        shape->dimension(kImageDimensions - 1);
    placed.region = RegionOf(*shape);
    placed.components = {components.start(), components.end()};
  } else {
    placed.region = {0, 0, 0, 0};  // The number of entries decides.
    ASSIGN_OR_RETURN(const ImageShape* const table,
                     GetStageShape(image_shape_, buffer.writer_stage_id()));
    const pipeline_ir::Range& entries = table->dimension(0);
    // Ends are inclusive, so the last index must be below the number of entries that the compiler
    // has planned: with 100 entries, 99 fits and 100 does not. Afterwards the number is lowered to
    // what the host really sends, and the sizes below follow from that.
    if (entries.start() != 0 || entries.end() >= placed.size.cb_num_entries) {
      return util::MakeInvalidArgumentStatus()
             << "Too much data for buffer " << buffer_id;
    }
    placed.size.cb_num_entries = entries.end() + 1;
  }
  // Gathers keep this plain border of zeros, since the image that would set the padding region may
  // be unknown.
  placed.padding = {common::hardware::PaddingMethod::CONSTANT, 0, {}};
  if (buffer.has_padding_parameter() && !writer.transfer().is_gather()) {
    ASSIGN_OR_RETURN(placed.padding, pipeline_ir::ConvertPaddingParameter(
                                         buffer.padding_parameter()));
    placed.padding.padding_region =
        GetImage(buffer_id, buffer.writer_stage_id());
  }

  ASSIGN_OR_RETURN(const common::hardware::LineBufferConfig line_buffer,
                   MakeLineBufferConfig(placed));
  const int64_t required =
      LineBufferSizeInBytes(placed.size, placed.region, placed.components);
  const StripeConfig::LineBufferId id = {
      location.node_id().id(),
      location.line_buffer_location().line_buffer_id()};
  const auto [entry, is_new] =
      config->linebuffer_configurations.emplace(id, line_buffer);
  // Several buffers may be mapped to the same line buffer. The first one sets its configuration
  // and gets the only place, so MakeRoom neither counts nor moves it twice.
  if (is_new) {
    places->push_back({buffer_id, id.first, required,
                       location.line_buffer_location().allocation_size(),
                       location.line_buffer_location().sb_base_address(),
                       &entry->second});
  }
  return util::OkStatus();
}

// Stripes that begin within a block of an image that several positions share
// need another one. Then all behind it move up, if there is room, and windows
// follow right behind their rows.
util::Status StripeConfigurationGenerator::MakeRoom(
    std::vector<Place> places) const {
  const auto small =
      std::find_if(places.begin(), places.end(), [](const Place& place) {
        return place.required_size > place.allocated_size;
      });
  // Everything fits where the compiler has put it, so its addresses stand, and windows go back to
  // where it planned them. The size of the pool is not checked in this case.
  if (small == places.end()) {
    for (const Place& place : places) {
      place.config->sb_base_address = place.sb_base_address;
    }
    return util::OkStatus();
  }
  // Must be made before sorting, which puts another place where small points.
  const util::Status status =
      util::MakeInvalidArgumentStatus()
      << "Allocated size is smaller than required size for buffer "
      << small->buffer_id << ": " << small->allocated_size << " vs "
      << small->required_size;
  // Places are packed from the lowest address up, so that each one sees where those before it end.
  // Pools are mixed in this order, but each has its own end below.
  std::stable_sort(
      places.begin(), places.end(), [](const Place& a, const Place& b) {
        return a.config->fb_base_address < b.config->fb_base_address;
      });
  std::map<int32_t, int64_t> ends;  // By pool.
  for (const Place& place : places) {
    int64_t& end = ends[place.pool_id];
    // Line buffers only move up, and only as far as needed, so a gap in front of one absorbs
    // growth. If the first needs 10368 bytes and the second begins at 10240, the second moves by
    // 128.
    const int64_t distance =
        std::max<int64_t>(end - place.config->fb_base_address, 0);
    // Counts the required size and not the allocated one, so room that is left over in one place
    // helps those behind it. The sum has 64 bits and is compared with the pool before anything is
    // cast to 32.
    end = place.config->fb_base_address + distance + place.required_size;
    if (end > int64_t{ipu_.lbp_desc.size_kbytes} * 1024) return status;
    place.config->fb_base_address += static_cast<int32_t>(distance);
    // Here the window keeps the address that MakeLineBufferConfig gave it and not the compiler's,
    // and moves along with its rows.
    if (place.config->sb_enable) {
      place.config->sb_base_address += static_cast<int32_t>(distance);
    }
  }
  return util::OkStatus();
}

}  // namespace korvane
