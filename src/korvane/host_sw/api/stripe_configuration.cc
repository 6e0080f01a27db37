/*
 * Prints stripe configurations and completes them in two independent steps. One step finds the
 * place in the data blobs for each named value of an STP, and the other spreads the consumers of a
 * crowded line buffer over two. Both change the given configuration directly and return an error
 * if a value or a line buffer does not fit.
 */
#include "korvane/host_sw/api/stripe_configuration.h"

#include <tuple>

#include "util/task/status_builder.h"

namespace korvane {

using common::hardware::LineBufferConfig;

std::ostream& operator<<(std::ostream& stream, const DmaChannelInfo& channel) {
  const auto& [lb_offset, image_offset, sheet] = std::tie(
      channel.line_buffer_offset, channel.image_offset, channel.sheet_size);
  return stream << "channel_id " << channel.channel_id << ",lb_addr "
                << channel.line_buffer_address << ",lb_off " << lb_offset.x
                << ":" << lb_offset.y << ",im_off " << image_offset.x << ":"
                << image_offset.y << ",im_reg " << channel.image_region
                << ",comp " << channel.component_range << ",sheet " << sheet.x
                << ":" << sheet.y << ",height " << channel.stripe_height
                << ",noc_out " << channel.noc_outstanding << ",retry "
                << channel.retry_interval << ",gather_mode "
                << channel.gather_mode;
}

// The late bound symbols are not printed, so stripes that differ only there give the same text.
std::ostream& operator<<(std::ostream& stream, const StripeConfig& config) {
  stream << "stripe_config[" << config.stripe_id << "\n";
  for (const auto& [id, line_buffer] : config.linebuffer_configurations) {
    stream << "  lbp " << id.first << ",lb " << id.second << ": " << line_buffer
           << "\n";
  }
  for (const auto& [id, channel] : config.dma_channel_configurations) {
    stream << "  channel " << id << ": " << channel << "\n";
  }
  for (const auto& [id, symbols] : config.stp_configurations) {
    stream << "  stp id: " << id << "\n";
    for (const auto& [name, value] : symbols) {
      stream << "    name: " << name << ", value: " << value << "\n";
    }
  }
  return stream << "]";
}

util::Status ResolveLateBoundSymbols(
    const mapping::CompiledApplication& application, StripeConfig* config) {
  for (const auto& [stp_id, symbols] : config->stp_configurations) {
    for (const auto& [name, value] : symbols) {
      const auto* const blob =
          application.FindDataBlob({common::hardware::STP_NODE, stp_id}, name);
      if (blob == nullptr) continue;  // The program does not ask.
      // Values must fit into 16 bits with sign: -32768 passes, 40000 is refused. Names that no
      // blob asks for were skipped before, so their size does not matter.
      if (value < INT16_MIN || value > INT16_MAX) {
        return util::MakeInvalidArgumentStatus()
               << "Too far away for programs: " << name << " is " << value;
      }
      config->late_bound_symbols.push_back(
          {value, blob->id(), blob->parameters().find(name)->second});
    }
  }
  return util::OkStatus();
}

util::Status ChainLineBuffers(
    const common::hardware::LineBufferPoolDescription& pool,
    StripeConfig* config) {
  if (pool.lbp_version < common::hardware::LbpVersion::MIRLOX) {
    return util::OkStatus();
  }
  const int32_t max_consumers = pool.max_num_line_buffer_consumers;
  // Collected apart and merged after the loop; inserted at once, a new line buffer would directly
  // follow its first one and be visited too.
  std::map<StripeConfig::LineBufferId, LineBufferConfig> next_ones;
  for (auto& [id, first] : config->linebuffer_configurations) {
    if (first.num_consumers <= max_consumers) continue;
    const StripeConfig::LineBufferId next_id = {id.first, id.second + 1};
    // Two line buffers take at most twice the limit, and a pair starts at an even id whose
    // successor exists and is unused.
    if (first.num_consumers > 2 * max_consumers || id.second % 2 != 0 ||
        next_id.second >= pool.max_num_line_buffers ||
        config->linebuffer_configurations.count(next_id) != 0) {
      return util::MakeInvalidArgumentStatus()
             << "Line buffer " << id.first << ":" << id.second
             << " has nobody to share its " << first.num_consumers
             << " consumers with";
    }
    // Set before the copy, so that both carry it. With a limit of 8 and 11 consumers, line buffer
    // 2 keeps 8 and line buffer 3 gets the other 3.
    first.enable_chaining = true;
    LineBufferConfig& next = next_ones[next_id] = first;
    next.num_consumers -= max_consumers;
    first.num_consumers = max_consumers;
  }
  config->linebuffer_configurations.merge(next_ones);
  return util::OkStatus();
}

}  // namespace korvane
