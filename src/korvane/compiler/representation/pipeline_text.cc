/*
 * Writes a pipeline in three forms: a readable listing, a Graphviz picture, and the text of its
 * programs. The listing goes stage by stage with the buffers of each, while DotWriter goes over
 * stages and buffers separately and then draws the edges from the buffers' side. FindProgramBuffer
 * gives both of them the program's view of a buffer. The functions that write files report failure
 * only through their result.
 */
#include "korvane/compiler/representation/pipeline_text.h"

#include <fstream>
#include <locale>
#include <vector>

#include "base/text_stream.h"
#include "korvane/base/integer_math.h"
#include "korvane/compiler/representation/program_pass.h"

namespace korvane {
namespace {

using common::hardware::LineBufferSize;

// What the stage's program says about a buffer. Null for transfers, and for
// buffers that the program doesn't declare.
const ProgramBuffer* FindProgramBuffer(const PipelineStage& stage,
                                       const PipelineBuffer& buffer) {
  // Transfers have to be sorted out first, because program() ends the process for a DMA stage.
  return stage.IsDmaStage()
             ? nullptr
             : stage.program()->FindBuffer(buffer.program_buffer_name());
}

void PrintBuffers(const std::vector<PipelineBuffer*>& buffers,
                  const PipelineStage& stage, std::ostream& text) {
  for (const PipelineBuffer* buffer : buffers) {
    // Local buffers are left out of the listing altogether.
    if (buffer->kind() == PipelineBuffer::LOCAL) continue;
    text << "      " << *buffer;
    const ProgramBuffer* const program_buffer =
        FindProgramBuffer(stage, *buffer);
    if (program_buffer != nullptr) {
      text << ", params: " << program_buffer->DebugString();
      // Without a valid image region the size in bytes is left out.
      if (buffer->image_region().IsValid()) {
        text << ", bytes=" << buffer->SizeInBytes();
      }
    }
    text << "\n";
  }
}

void PrintOperation(const DmaOperation& operation, std::ostream& text) {
  text << "    dma operation: in: " << operation.input_name
       << " out: " << operation.output_name << " origin: " << operation.origin.x
       << ":" << operation.origin.y
       << " gather_mode: " << operation.gather_mode;
  if (operation.buffer.has_value()) text << " buffer: " << *operation.buffer;
  text << "\n";
}

// One picture of a pipeline.
class DotWriter {
 public:
  // Keeps references only, so the pipeline and the stream must outlive the writer.
  DotWriter(const Pipeline& pipeline, bool is_simple, std::ostream& stream)
      : pipeline_(pipeline), is_simple_(is_simple), stream_(stream) {}

  void Write() {
    stream_ << "digraph G {\n  bgcolor=white;\n  size=11;\n";
    for (const PipelineStage* stage : pipeline_.stages()) {
      if (!IsHidden(*stage)) WriteStage(*stage);
    }
    for (const PipelineBuffer* buffer : pipeline_.buffers()) {
      if (!IsHidden(*buffer)) WriteBuffer(*buffer);
    }
    for (const PipelineBuffer* buffer : pipeline_.buffers()) {
      // Hidden buffers must be skipped here too: Graphviz draws a node for each name in an edge,
      // even one that was never declared. As edges are written per buffer, those of a hidden
      // buffer's stages go with it.
      if (!IsHidden(*buffer)) WriteEdges(*buffer);
    }
    stream_ << "}\n";
  }

 private:
  bool IsHidden(const PipelineBuffer& buffer) const {
    return is_simple_ && !buffer.IsImage();
  }
  bool IsHidden(const PipelineStage& stage) const {
    // The test for empty() protects front(). Only the first output decides, and an input transfer
    // without outputs stays visible. Transfers out of the pipeline are never hidden.
    return stage.IsInputDmaStage() && !stage.output_buffers().empty() &&
           IsHidden(*stage.output_buffers().front());
  }

  void WriteStage(const PipelineStage& stage) {
    // The doubled backslash puts the two characters \n into the label, where Graphviz reads them
    // as a line break. A real line break would end up inside the quoted string.
    stream_ << "  " << stage.name() << " [label=\"" << stage.stage_id() << ":"
            << stage.program_or_operation_name() << "\\n";
    if (stage.HasMappedIpuNode()) {
      stream_ << "(" << stage.GetMappedIpuNode()->id() << ")";
    }
    stream_ << stage.image_region()
            << "\" shape=" << (stage.IsDmaStage() ? "box" : "ellipse")
            << ", color=black];\n";
  }

  void WriteBuffer(const PipelineBuffer& buffer) {
    stream_ << "  " << buffer.name() << " [label=\"" << buffer.buffer_id()
            << ":" << buffer.program_buffer_name();
    if (buffer.HasMappedIpuNode()) WritePlace(buffer);
    stream_ << "\\n"
            << buffer.image_region() << "(" << buffer.component_range().start
            << ":" << buffer.component_range().end << ")";
    // WriteSize leaves its bracket open, and the next statement closes it after the size. That
    // size is rounded up to whole units of 1024 bytes, so 1500 bytes appear as 2K.
    WriteSize(buffer.preferred_size());
    stream_ << ":" << base::CeilOfRatio(buffer.SizeInBytes(), 1024)
            << "K]\" shape=plaintext, fontcolor=" << Color(buffer) << "];\n";
  }

  void WritePlace(const PipelineBuffer& buffer) {
    const IpuNode& pool = *buffer.GetMappedIpuNode();
    const common::hardware::LineBufferAddress& address =
        buffer.preferred_mapping().address;
    stream_ << "(" << pool.id() << ":" << pool.LineBufferOf(buffer, 0);
    // A width of 0 means that there are no slices to show.
    if (address.slice_id_width != 0) {
      stream_ << ":" << address.slice_id_width << ":" << address.slice_id_lsb;
    }
    stream_ << ") ";
  }

  // Each case starts with "[" and leaves the closing bracket to WriteBuffer, so a new case must do
  // the same.
  void WriteSize(const LineBufferSize& size) {
    switch (size.type) {
      case common::hardware::MAPPING_UNKNOWN:
        stream_ << "[UNKNOWN";
        break;
      case common::hardware::MAPPING_FULLWIDTH:
        stream_ << "[FB:" << size.fb_rows << ":" << size.reuse_rows;
        break;
      case common::hardware::MAPPING_SLIDING:
        stream_ << "[SB:" << size.fb_rows << ":" << size.sb_rows << ":"
                << size.sb_cols << ":" << size.fb_offset;
        break;
      case common::hardware::MAPPING_CONSTANT:
        stream_ << "[CS:" << size.cb_num_entries;
        break;
    }
  }

  static const char* Color(const PipelineBuffer& buffer) {
    // Comes before the test for images, so an accumulator is blue whether or not it holds an
    // image.
    if (buffer.kind() == PipelineBuffer::ACCUMULATOR) return "blue";
    return buffer.IsImage() ? "black" : "red";
  }

  void WriteEdges(const PipelineBuffer& buffer) {
    // Arrows follow the data, from writer to buffer to reader. WriteScale ends each of these
    // lines, so it has to be called even when there is no scale to show.
    for (const PipelineStage* writer : buffer.writers()) {
      stream_ << "  " << writer->name() << " -> " << buffer.name();
      WriteScale(*writer, buffer);
    }
    for (const PipelineStage* reader : buffer.readers()) {
      stream_ << "  " << buffer.name() << " -> " << reader->name();
      WriteScale(*reader, buffer);
    }
  }

  void WriteScale(const PipelineStage& stage, const PipelineBuffer& buffer) {
    const ProgramBuffer* const program_buffer =
        FindProgramBuffer(stage, buffer);
    if (program_buffer != nullptr) {
      const BufferAxis& x = program_buffer->x;
      const BufferAxis& y = program_buffer->y;
      // Only a scale other than 1/1 gets a label. A program that reads at twice the size in both
      // directions gives "2/1:2/1".
      if (x.scale != 1 || x.divisor != 1 || y.scale != 1 || y.divisor != 1) {
        stream_ << "[label=\"" << x.scale << "/" << x.divisor << ":" << y.scale
                << "/" << y.divisor << "\"]";
      }
    }
    // Outside the conditions, since edges of transfers and of undeclared buffers need their
    // semicolon too.
    stream_ << ";\n";
  }

  const Pipeline& pipeline_;
  const bool is_simple_;
  std::ostream& stream_;
};

}  // namespace

std::string PipelineToString(const Pipeline& pipeline) {
  base::TextStream text;
  text << "## Pipeline contents:\n* Stages:\n";
  for (const PipelineStage* stage : pipeline.stages()) {
    text << "  " << *stage << "\n";
    if (stage->IsDmaStage()) PrintOperation(*stage->dma_operation(), text);
    text << "    input buffers: \n";
    PrintBuffers(stage->input_buffers(), *stage, text);
    text << "    output buffers: \n";
    PrintBuffers(stage->output_buffers(), *stage, text);
    text << "\n";
  }
  return text.str();
}

bool WritePipelineDot(const Pipeline& pipeline, bool is_simple,
                      const std::string& file_name) {
  std::ofstream file(file_name);
  // A new stream takes the global locale, which may group digits, as in 1,024. Graphviz and
  // readers of the labels need plain numbers.
  file.imbue(std::locale::classic());
  DotWriter(pipeline, is_simple, file).Write();
  // Closing writes out what is still buffered, so a full disk shows only now. The state is read
  // afterwards for that reason; a file that couldn't be opened gives false as well.
  file.close();
  return file.good();
}

void PrintPrograms(const Pipeline& pipeline, const ProgramTextOptions& options,
                   std::ostream* stream) {
  // The pipeline's comments come before the first program, each as a comment line.
  for (const std::string& comment : pipeline.comments()) {
    *stream << "// " << comment << "\n";
  }
  for (const PipelineStage* stage : pipeline.compute_stages()) {
    *stream << stage->program()->ToString(options);
  }
}

void ResolveSymbolsInPrograms(Pipeline* pipeline) {
  // Changes the programs in place, so later output shows the resolved form.
  for (const PipelineStage* stage : pipeline->compute_stages()) {
    RunProgramPass(ProgramPass::kResolveSymbols, stage->program());
  }
}

bool WritePrograms(const Pipeline& pipeline, const std::string& base_name) {
  // The ending follows the common type of all programs. Mixed types end the process in
  // GetProgramType(), and a pipeline without programs gets ".pisa".
  std::ofstream file(base_name + (pipeline.GetProgramType() == PROGRAM_VISA
                                      ? ".visa"
                                      : ".pisa"));
  PrintPrograms(pipeline, {}, &file);
  file.close();
  return file.good();
}

}  // namespace korvane
