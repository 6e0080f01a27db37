#ifndef KORVANE_COMPILER_REPRESENTATION_PIPELINE_BUFFER_H_
#define KORVANE_COMPILER_REPRESENTATION_PIPELINE_BUFFER_H_

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "korvane/base/buffer_padding.h"
#include "korvane/base/image_region.h"
#include "korvane/base/partition_parameters.h"
#include "korvane/base/range.h"
#include "korvane/compiler/representation/line_buffer_mapping.h"
#include "korvane/compiler/representation/pipeline_node.h"
#include "korvane/compiler/representation/program_buffer.h"
#include "korvane/interfaces/hardware/line_buffer_size.h"

namespace korvane {

class PipelineStage;

// What stages hand on to each other, or keep for themselves.
class PipelineBuffer final : public PipelineNode {
 public:
  // The numbers are stored with compiled pipelines.
  enum Kind : int32_t {
    INPUT_OUTPUT = 0,  // An image.
    ACCUMULATOR = 1,   // An image that a stage writes and reads.
    LUT = 2,
    CONSTANTS = 3,
    LOCAL = 4,
    BLOCK_CONSTANTS = 5,
    GROUP_LOCAL = 6,
    INSTRUCTION = 7,
  };

  PipelineBuffer(int32_t buffer_id, std::string program_buffer_name, Kind kind);

  int32_t buffer_id() const { return buffer_id_; }
  std::string ToString() const override;
  // By which programs know it.
  const std::string& program_buffer_name() const {
    return program_buffer_name_;
  }
  Kind kind() const { return kind_; }
  void set_kind(Kind kind) { kind_ = kind; }
  bool IsImage() const { return kind_ == INPUT_OUTPUT || kind_ == ACCUMULATOR; }
  // Each program has its own, whatever others call theirs.
  static bool IsMemory(Kind kind) {
    return kind == LOCAL || kind == GROUP_LOCAL;
  }

  const common::hardware::BufferPadding& padding() const { return padding_; }
  void set_padding(const common::hardware::BufferPadding& padding) {
    padding_ = padding;
  }
  // Programs that are compiled for the padding work with no other.
  bool is_padding_compiled() const { return is_padding_compiled_; }
  void set_is_padding_compiled() { is_padding_compiled_ = true; }
  const base::Range& component_range() const { return component_range_; }
  void set_component_range(const base::Range& range) {
    component_range_ = range;
  }

  // --- Stages, in the order in which they were connected.

  const std::vector<PipelineStage*>& writers() const { return writers_; }
  const std::vector<PipelineStage*>& readers() const { return readers_; }
  bool HasWriter(const PipelineStage* stage) const;
  bool HasReader(const PipelineStage* stage) const;
  bool HasUniqueReader() const { return readers_.size() == 1; }
  bool HasDmaWriter() const;
  bool HasDmaReader() const;
  // The one that counts: several may write if others configure their transfers.
  PipelineStage* GetUniqueWriter() const;
  PipelineStage* GetUniqueReader() const;
  bool IsWriterAlsoReader() const { return HasReader(GetUniqueWriter()); }
  // Its place among the readers, ordered by their ids.
  int32_t ReaderIndex(const PipelineStage* reader) const;

  // Both sides of the connection.
  void ConnectWriter(PipelineStage* stage);
  void ConnectReader(PipelineStage* stage);
  void DisconnectWriter(PipelineStage* stage);
  void DisconnectReader(PipelineStage* stage);
  // Only this side.
  void AddWriter(PipelineStage* stage) { writers_.push_back(stage); }
  void AddReader(PipelineStage* stage) { readers_.push_back(stage); }
  void RemoveWriter(PipelineStage* stage);
  void RemoveReader(PipelineStage* stage);

  // --- What programs say about it

  // The stage must be a compute stage that reads, or writes, the buffer.
  const ProgramBuffer& GetProgramBuffer(const PipelineStage* reader) const;
  const ProgramBuffer& GetWriterProgramBuffer(
      const PipelineStage* writer) const;
  // The layout on which all readers agree.
  base::PartitionParameters GetPartitionParameters() const;
  // Whether it is loaded before the pipeline runs.
  bool IsPreloaded() const;
  // Whether programs address its memory, not its image. All must do the same.
  bool UsesPhysicalAddressing() const;
  // The fields of the first entry for this buffer in an option such as
  // "__translator_option_lbp_spanning". Writers are asked before readers.
  std::vector<std::string> FindOption(std::string_view option) const;

  // --- Its place

  const LineBufferMapping& preferred_mapping() const { return mapping_; }
  // Changes the number of slices.
  void set_preferred_mapping(const LineBufferMapping& mapping);
  const common::hardware::LineBufferSize& preferred_size() const {
    return mapping_.size;
  }
  void set_preferred_size(const common::hardware::LineBufferSize& size) {
    mapping_.size = size;
  }
  void SetSlices(int32_t id_width, int32_t id_lsb);
  int32_t num_slices() const { return 1 << mapping_.address.slice_id_width; }

  bool IsAllocated() const { return mapping_.IsAllocated(); }
  // False for what a transfer hands on, or processors keep in their memory.
  bool RequiresLineBuffer() const;

  // The part of the image that a slice holds.
  base::ImageRegion SliceRegion(int32_t slice_id) const;
  int64_t NumElements() const;
  // 0 without an image region or components.
  int64_t SizeInBytes() const;
  int64_t SliceSizeInBytes(int32_t slice_id) const;
  // The whole rows of a sliding buffer, which lie in front of its window.
  int64_t SliceFbSizeInBytes(int32_t slice_id) const;

 private:
  int64_t RegionSizeInBytes(const base::ImageRegion& region) const;

  const int32_t buffer_id_;
  const std::string program_buffer_name_;
  Kind kind_;
  common::hardware::BufferPadding padding_;
  bool is_padding_compiled_ = false;
  base::Range component_range_;
  LineBufferMapping mapping_;
  std::vector<PipelineStage*> writers_;
  std::vector<PipelineStage*> readers_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PIPELINE_BUFFER_H_
