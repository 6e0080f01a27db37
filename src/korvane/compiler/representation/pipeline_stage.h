#ifndef KORVANE_COMPILER_REPRESENTATION_PIPELINE_STAGE_H_
#define KORVANE_COMPILER_REPRESENTATION_PIPELINE_STAGE_H_

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "korvane/base/image_region.h"
#include "korvane/compiler/representation/buffer_dependencies.h"
#include "korvane/compiler/representation/dma_operation.h"
#include "korvane/compiler/representation/pipeline_node.h"
#include "korvane/compiler/representation/program.h"

namespace korvane {

class PipelineBuffer;

// A step of a pipeline. A compute stage runs a program for every place of its
// image; a DMA stage moves an image into the pipeline or out of it.
class PipelineStage final : public PipelineNode {
 public:
  // The program stays its owner's.
  PipelineStage(int32_t stage_id, Program* program);
  PipelineStage(int32_t stage_id, std::unique_ptr<DmaOperation> operation);

  int32_t stage_id() const { return stage_id_; }
  std::string ToString() const override;

  bool IsComputeStage() const { return dma_operation_ == nullptr; }
  bool IsDmaStage() const { return dma_operation_ != nullptr; }
  // Into the pipeline, and out of it.
  bool IsInputDmaStage() const { return IsDmaStage() && inputs_.empty(); }
  bool IsOutputDmaStage() const { return IsDmaStage() && outputs_.empty(); }
  bool IsSkipConfigureDmaStage() const {
    return IsDmaStage() && dma_operation_->skip_configure_dma;
  }

  // Of a compute stage.
  Program* program() const;
  void ForgetProgram() { program_ = nullptr; }
  // Deletes the old one.
  void ReplaceProgram(std::unique_ptr<Program> program);
  // Of a DMA stage.
  DmaOperation* dma_operation() const;
  const std::string& program_or_operation_name() const;

  // Transfers from and to cameras use one of the processor's interfaces.
  bool IsMipiDmaStage() const { return mipi_interface_.has_value(); }
  int32_t mipi_interface() const;
  void set_mipi_interface(int32_t index);

  // --- Buffers, in the order in which they were connected.

  const std::vector<PipelineBuffer*>& input_buffers() const { return inputs_; }
  const std::vector<PipelineBuffer*>& output_buffers() const {
    return outputs_;
  }
  bool HasInputBuffer(const PipelineBuffer* buffer) const;
  bool HasOutputBuffer(const PipelineBuffer* buffer) const;
  // By the name that programs use. Null if there is none.
  PipelineBuffer* FindInputBufferByName(std::string_view name) const;
  PipelineBuffer* FindOutputBufferByName(std::string_view name) const;
  // Whether there is one with an image.
  bool HasImageInputBuffer() const;
  bool HasImageOutputBuffer() const;

  // Only this side of the connection; PipelineBuffer makes and cuts both. What
  // is removed must be there.
  void AddInputBuffer(PipelineBuffer* buffer) { inputs_.push_back(buffer); }
  void AddOutputBuffer(PipelineBuffer* buffer) { outputs_.push_back(buffer); }
  void RemoveInputBuffer(PipelineBuffer* buffer);
  void RemoveOutputBuffer(PipelineBuffer* buffer);

  // At first every output depends on all inputs.
  const BufferDependencies& buffer_dependencies() const {
    return buffer_dependencies_;
  }
  BufferDependencies& buffer_dependencies() { return buffer_dependencies_; }
  void InitializeBufferDependencies();
  // The inputs that an output needs.
  std::vector<PipelineBuffer*> GetInputBuffersOf(
      const PipelineBuffer& output) const;

  // Whether it does the work of several stages.
  bool is_merged() const { return is_merged_; }
  void set_is_merged(bool is_merged) { is_merged_ = is_merged; }

  // --- Other stages

  // Those that write its inputs or read its outputs, each once, without itself.
  std::vector<PipelineStage*> ProducerStages() const;
  std::vector<PipelineStage*> ConsumerStages() const;
  // Through any number of stages.
  bool DependsOn(const PipelineStage* other) const;
  bool FeedsInto(const PipelineStage* other) const;
  std::vector<PipelineBuffer*> OutputBuffersReadBy(
      const PipelineStage* reader) const;

  // The DMA stages with which it transfers an image without line buffers.
  const std::vector<PipelineStage*>& combined_stages() const {
    return combined_stages_;
  }
  // For both stages.
  void CombineWith(PipelineStage* other);

  // --- Steps. A stage goes over its image region in steps of this size.

  Pixels Stride() const;
  TraversalMethod GetTraversalMethod() const;
  // Columns and rows of steps.
  Pixels IterationCount() const;
  base::ImageRegion FirstIterationRegion() const;
  // What one step reads or writes. A program must declare the buffer.
  BufferSize IterationSizeInBuffer(const PipelineBuffer& buffer) const;

  // Whether the program itself says when it has finished with this input. Every
  // transfer does.
  bool IsInputBufferImplicitlyUpdated(const PipelineBuffer* input) const;

 private:
  const int32_t stage_id_;
  Program* program_ = nullptr;
  const std::unique_ptr<DmaOperation> dma_operation_;
  std::optional<int32_t> mipi_interface_;
  bool is_merged_ = false;
  std::vector<PipelineBuffer*> inputs_;
  std::vector<PipelineBuffer*> outputs_;
  std::vector<PipelineStage*> combined_stages_;
  BufferDependencies buffer_dependencies_;
};

}  // namespace korvane

#endif  // KORVANE_COMPILER_REPRESENTATION_PIPELINE_STAGE_H_
