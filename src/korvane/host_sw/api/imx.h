#ifndef KORVANE_HOST_SW_API_IMX_H_
#define KORVANE_HOST_SW_API_IMX_H_

#include <cstddef>
#include <cstdint>

// The host's interface to the image processor: devices, memory that they share
// with the host, graphs of programs, and jobs that run these.
//
//   ImxOpenSession("");
//   ImxDeviceDescription description;
//   description.core_resource_description_mode = IMX_ALL_RESOURCES_DESCRIPTION;
//   ImxDevice* device;
//   if (ImxGetDeviceWithOptions(&description, 0, nullptr, &device) !=
//       IMX_SUCCESS) ...
//   ImxCreateJob(graph, &job);
//   ImxSetJobBuffers(job, buffers, num_buffers);
//   ImxExecuteJobAsync(job);
//   ImxWaitForQueueEmpty(device);
//   ...
//   ImxReleaseDevice(device);
//
// Handles belong to the caller until the matching release or deletion. Failures
// are logged; results are written only on success, unless said otherwise. Null
// handles and wrong orders of calls may end the process.
//
// The session, buffers and queued work may be used by any thread, and several
// threads may compile graphs for a device. Everything else is used by one
// thread at a time.

class ImxCompiledGraph;
class ImxDevice;
class ImxDeviceBuffer;
class ImxGraph;
class ImxJob;
class ImxNode;
class ImxPrecompiledGraphs;

enum ImxError : int32_t {
  IMX_SUCCESS = 0,
  IMX_FAILURE = 1,
  IMX_INVALID_ARGUMENT = 2,
  IMX_RESOURCE_UNAVAILABLE = 3,  // Somebody else has it.
  IMX_OUT_OF_MEMORY = 4,
  IMX_TIMEOUT = 5,
  IMX_NOT_FOUND = 6,
  // Of a setting and the program, or of a setting and the hardware.
  IMX_PARAMETER_MISMATCH = 7,
  IMX_MIPI_INPUT_OVERFLOW = 8,
  IMX_CANCELLED = 9,
  IMX_PRECOMPILED_GRAPH_IN_USE = 10,
};

// ---- Values and images.

enum ImxNumericType : int32_t {
  IMX_INT8 = 0,
  IMX_UINT8 = 1,
  IMX_INT16 = 2,
  IMX_UINT16 = 3,
  IMX_INT32 = 4,
  IMX_UINT32 = 5,
  IMX_FLOAT16 = 6,
  IMX_FLOAT32 = 7,
  // Only in memory. The packed ones hold all components of a pixel.
  IMX_UINT10 = 8,  // Has a sign in programs. "and t0 <- t0, 1023" removes it.
  IMX_UINT12 = 9,
  IMX_PACKED656 = 10,
  IMX_PACKED5551 = 11,
  IMX_PACKED1555 = 12,
  IMX_PACKED2101010 = 13,
  IMX_PACKED1010102 = 14,
};
constexpr int32_t IMX_kMaxProcessorNumericType = 8;

enum ImxSizeKind : int32_t {
  IMX_ACTUAL_SIZE = 0,
  IMX_MAXIMUM_SIZE = 1,
  IMX_UNKNOWN_SIZE = 2,
};

struct ImxDimension {
  ImxSizeKind kind = IMX_ACTUAL_SIZE;
  int64_t extent = 0;
  int64_t min = 0;
};

constexpr int32_t IMX_DIM_MAX = 4;

struct ImxShape {
  int32_t dimensions = 0;  // None is a scalar.
  ImxDimension dimension[IMX_DIM_MAX];
};

struct ImxParameterType {
  ImxShape shape;
  ImxNumericType element_type = IMX_INT8;
};

enum ImxLayout : int32_t {
  IMX_LAYOUT_LINEAR = 0,
  IMX_LAYOUT_PLANAR = 1,
  IMX_LAYOUT_LINEAR_PLANAR = 2,
  IMX_LAYOUT_PACKED_UINT10 = 3,
  IMX_LAYOUT_TILED = 5,
};

struct ImxStorage {
  ImxNumericType element_type = IMX_INT8;
  ImxLayout layout = IMX_LAYOUT_LINEAR;
};

// ---- Devices.

// How much of an image processor somebody wants.
enum ImxResourceDescriptionMode : int32_t {
  IMX_NO_RESOURCES_DESCRIPTION = 0,
  IMX_ALL_RESOURCES_DESCRIPTION = 1,
  IMX_NUMBER_OF_RESOURCES_DESCRIPTION = 2,
  IMX_SPECIFIC_RESOURCES_DESCRIPTION = 3,
  IMX_ALL_RESOURCES_IMMEDIATE_DESCRIPTION = 4,  // Whatever is free.
};

struct ImxNumberList {
  int32_t* numbers;
  int32_t count;
};

struct ImxCoreResourceIds {
  ImxNumberList stencil_processors;  // Count from 1.
  ImxNumberList line_buffer_pools;
  ImxNumberList dma_channels;
};

struct ImxCoreResourceCounts {
  int32_t stencil_processors;
  int32_t line_buffer_pools;
  int32_t dma_channels;
};

struct ImxDeviceDescription {
  ImxResourceDescriptionMode core_resource_description_mode =
      IMX_NO_RESOURCES_DESCRIPTION;
  union {
    ImxCoreResourceIds core_ids = {};
    ImxCoreResourceCounts core_counts;
  };
  ImxResourceDescriptionMode io_resource_description_mode =
      IMX_NO_RESOURCES_DESCRIPTION;
  // Ids of streams, or how many of each interface.
  ImxNumberList mipi_inputs = {};
  ImxNumberList mipi_outputs = {};
  void* reserved = nullptr;
  const char* device_path = nullptr;  // By default, the one that is there.
  void* reserved_too[2] = {};
};
static_assert(sizeof(void*) != 4 || sizeof(ImxDeviceDescription) == 64);

struct ImxDeviceIdentifier {
  int32_t device_hash = 0;  // Graphs are compiled for one of these.
};

constexpr int32_t IMX_kMaxDmaChannels = 32;

// ---- Nodes: images outside a graph, and such inside that need a border.

enum ImxTransferNodeType : int32_t {
  IMX_DMA_INPUT_NODE = 0,
  IMX_DMA_OUTPUT_NODE = 1,
  IMX_MIPI_INPUT_NODE = 2,
  IMX_MIPI_OUTPUT_NODE = 3,
};

enum ImxConversion : int32_t {
  IMX_CONVERT_NONE = 0,
  IMX_CONVERT_LOWBITS = 1,  // The type in memory differs from the program's.
};

enum ImxBorderMode : int32_t {
  IMX_BORDER_ZERO = 0,
  IMX_BORDER_CONSTANT = 1,
  IMX_BORDER_REPEAT_EDGE = 2,
  IMX_BORDER_PERIODIC = 3,  // Nodes cannot be created with it.
};

struct ImxBorder {
  ImxBorderMode mode = IMX_BORDER_ZERO;
  int32_t constant = 0;
  int32_t period = 0;
};

struct ImxMipiSettings {
  int32_t mipi_link_id = 0;
  int32_t mipi_virtual_channel_id = 0;
  int32_t mipi_data_type = 0;
};

struct ImxTransferNodeOverrides {
  int32_t skip_configure_linebuffer = 0;
  int32_t skip_configure_dma = 0;
  int32_t has_linebuffer_num_consumers = 0;
  int32_t linebuffer_num_consumers = -1;
};

// ImxDefaultCreateTransferNodeInfo() fills in what callers leave alone. The
// extents are always theirs.
struct ImxCreateTransferNodeInfo {
  ImxTransferNodeType type = IMX_DMA_INPUT_NODE;
  ImxParameterType parameter_type;
  ImxStorage storage;
  ImxConversion conversion = IMX_CONVERT_NONE;
  ImxBorder border;
  ImxMipiSettings mipi;
  int32_t stripe_tag = 0;         // Above 0, the image is cut into stripes.
  int32_t dma_stripe_height = 0;  // In rows; 0 is up to the compiler.
  ImxTransferNodeOverrides transfer_node_overrides;
};

struct ImxCreateInternalNodeInfo {
  ImxShape shape;  // Two dimensions of maximum size.
  ImxBorder border;
};

// ---- Graphs.

struct ImxParameterSetting {
  ImxNode* node = nullptr;  // Stays null.
  const char* name = nullptr;
  ImxParameterType type;
  const void* value = nullptr;
  int32_t reserved = 0;
};

enum ImxOptionKey : int32_t {
  IMX_OPTION_DUMP_PATH = 0,
  IMX_OPTION_RESERVED_TEXT = 1,
  IMX_OPTION_GENERATE_PISA = 2,
  IMX_OPTION_USE_ASSEMBLER = 3,
  IMX_OPTION_RUNTIME_STRIPING = 6,
};
constexpr int32_t IMX_kMaxCompileGraphOption = 7;

enum ImxOptionValueType : int32_t {
  IMX_OPTION_VALUE_TYPE_INT64 = 0,
  IMX_OPTION_VALUE_TYPE_POINTER = 1,
};

struct ImxOptionValue {
  ImxOptionValueType type = IMX_OPTION_VALUE_TYPE_INT64;
  union {
    int64_t int64_value = 0;
    const void* pointer_value;
  };
};

struct ImxOption {
  int32_t key = 0;  // An ImxOptionKey.
  ImxOptionValue value;
};

struct ImxCompileGraphInfo {
  ImxDevice* device = nullptr;
  const ImxParameterSetting* parameter_settings = nullptr;  // Scalars.
  int32_t num_parameter_settings = 0;
  const ImxOption* options = nullptr;
  int32_t num_options = 0;
};

// What a search for a stored graph has found.
enum ImxFindPcgResult : int32_t {
  IMX_PCG_GENERIC_FAILURE = 0,
  IMX_PCG_NOT_FOUND = 1,
  IMX_PCG_UNKNOWN_DIMENSIONS = 2,
  IMX_PCG_INCOMPATIBLE = 3,
  IMX_PCG_UNEQUAL_DIMENSIONS = 4,
  IMX_PCG_EQUAL_DIMENSIONS = 5,  // A match.
  IMX_PCG_BIGGER_THAN_MAXIMUM = 6,
  IMX_PCG_SMALLER_THAN_MAXIMUM = 7,  // A match.
};

constexpr char IMX_kPcgFileName[] = "halide_program.pcg";

// ---- Buffers and jobs.

struct ImxCopyDeviceBufferInfo {
  uint32_t flags = 0;  // Only 0.
};

enum ImxBufferType : int32_t {
  IMX_DEVICE_BUFFER = 0,
  IMX_MIPI_BUFFER = 1,  // None: the camera link's stream.
};

struct ImxBufferConfig {
  ImxBufferType buffer_type = IMX_DEVICE_BUFFER;
  ImxDeviceBuffer* device_buffer = nullptr;
  int64_t offset_in_bytes = 0;
  int64_t host_strides_in_bytes[IMX_DIM_MAX] = {};  // 0 follows from the shape.
};

struct ImxTransferNodeBinding {
  ImxNode* node = nullptr;
  ImxBufferConfig buffer_config;
};

extern "C" {

// ---- The session. Options are "--flag=value"; the first text is skipped.

// At most once, before anything else but options.
ImxError ImxOpenSession(const char* device_path);
ImxError ImxSetCommandLineOptions(const char* const* argv, int32_t argc);

// ---- Devices.

// Null in `device` after a failure.
ImxError ImxGetDeviceWithOptions(const ImxDeviceDescription* description,
                                 int32_t num_options,
                                 const char* const* options,
                                 ImxDevice** device);
// Waits until others have released what is missing. For streams and for a
// number of core units, it does not wait. Every failure is a time-out.
ImxError ImxGetDeviceWithOptionsBlocking(
    const ImxDeviceDescription* description, int32_t num_options,
    const char* const* options, uint64_t timeout_ns, ImxDevice** device);
// Lists the ids of what the device has, as far as the caller's arrays reach.
// Without an array, only counts.
ImxError ImxGetDeviceDescription(ImxDevice* device,
                                 ImxDeviceDescription* description);
ImxError ImxGetDeviceIdentifier(ImxDevice* device,
                                ImxDeviceIdentifier* identifier);
ImxError ImxResetDevice(ImxDevice* device);
ImxError ImxReleaseDevice(ImxDevice* device);
// Once a queued job has failed, this returns its error each time, and later
// jobs may not run. Only a new device has a new queue.
ImxError ImxWaitForQueueEmpty(ImxDevice* device);

// ---- Buffers.

ImxError ImxCreateDeviceBuffer(uint64_t size_bytes, uint32_t flags,
                               ImxDeviceBuffer** buffer);
ImxError ImxDeleteDeviceBuffer(ImxDeviceBuffer* buffer);
// After the jobs that are queued.
ImxError ImxDeleteDeviceBufferAsync(ImxDeviceBuffer* buffer, ImxDevice* device);
// The address is the same each time, and lasts as long as the buffer.
ImxError ImxLockDeviceBuffer(ImxDeviceBuffer* buffer, void** vaddr);
ImxError ImxUnlockDeviceBuffer(ImxDeviceBuffer* buffer);
ImxError ImxDefaultCopyDeviceBufferInfo(ImxCopyDeviceBufferInfo* copy_info);
ImxError ImxCopyDeviceBufferToHostVaddr(
    ImxDevice* device, const ImxCopyDeviceBufferInfo* copy_info,
    ImxDeviceBuffer* buffer, void* host_vaddr);
// A job that is given the buffer finishes the copy.
ImxError ImxCopyDeviceBufferFromHostVaddrDeferred(
    ImxDevice* device, const ImxCopyDeviceBufferInfo* copy_info,
    const void* host_vaddr, ImxDeviceBuffer* buffer);

// ---- Nodes.

ImxError ImxDefaultCreateTransferNodeInfo(ImxCreateTransferNodeInfo* info);
ImxError ImxCreateTransferNode(const ImxCreateTransferNodeInfo* info,
                               ImxNode** node);
ImxError ImxCreateInternalNode(const ImxCreateInternalNodeInfo* info,
                               ImxNode** node);
ImxError ImxDeleteNode(ImxNode* node);

// ---- Graphs. Nodes have the names beside them.

ImxError ImxCreateGraphFromPipelineIr(const char* cluster_name,
                                      const void* pipeline_ir,
                                      size_t pipeline_ir_size,
                                      ImxNode* const* nodes,
                                      const char* const* node_names,
                                      int32_t node_count, ImxGraph** graph);
ImxError ImxCompileGraph(ImxGraph* graph, const ImxCompileGraphInfo* info,
                         ImxCompiledGraph** compiled_graph);
// The same two for programs that are compiled already.
ImxError ImxStaticCreateGraphFromPipelineIr(
    const char* cluster_name, const void* pipeline_ir, size_t pipeline_ir_size,
    ImxNode* const* nodes, const char* const* node_names, int32_t node_count,
    ImxGraph** graph);
ImxError ImxStaticCompileGraph(ImxGraph* graph, const ImxCompileGraphInfo* info,
                               ImxCompiledGraph** compiled_graph);
ImxError ImxDeleteGraph(ImxGraph* graph);
ImxError ImxDeleteCompiledGraph(ImxCompiledGraph* compiled_graph);
ImxError ImxCompareCompiledGraphs(ImxCompiledGraph* a, ImxCompiledGraph* b);

// ---- Graphs that are part of this library.

// The message is not copied.
void RegisterEmbeddedPrecompiledGraph(const void* pipeline_ir, size_t size);
ImxError ImxHasStaticallyCompiledGraphs(bool* has_graphs);
ImxError ImxPreloadCompiledGraphsFromPipelineIrs(ImxDevice* device,
                                                 ImxPrecompiledGraphs** graphs);
ImxError ImxStaticCreateCompiledGraph(
    ImxPrecompiledGraphs* graphs, const char* base_name, ImxNode* const* nodes,
    const char* const* node_names, int32_t node_count,
    const ImxCompileGraphInfo* info, ImxCompiledGraph** compiled_graph);

// ---- Graphs in files.

ImxError ImxSaveCompiledGraph(const char* base_dir, const char* file_name,
                              const char* program_dir,
                              ImxCompiledGraph* compiled_graph);
ImxError ImxFindMatchingPrecompiledGraph(
    const char* base_dir, const char* file_name, const char* program_dir,
    ImxNode* const* nodes, const char* const* node_names, int32_t node_count,
    const ImxCompileGraphInfo* info, ImxFindPcgResult* result);
ImxError ImxLoadMatchingPrecompiledGraph(
    const char* base_dir, const char* file_name, const char* program_dir,
    ImxNode* const* nodes, const char* const* node_names, int32_t node_count,
    const ImxCompileGraphInfo* info, ImxCompiledGraph** compiled_graph);
ImxError ImxPreloadPrecompiledGraphs(const char* root_dir,
                                     const char* file_name,
                                     const char* program_dir,
                                     ImxPrecompiledGraphs** graphs);
ImxError ImxCreateCompiledGraph(ImxPrecompiledGraphs* graphs,
                                const char* base_name, ImxNode* const* nodes,
                                const char* const* node_names,
                                int32_t node_count,
                                const ImxCompileGraphInfo* info,
                                ImxCompiledGraph** compiled_graph);

// ---- Jobs. One that is queued runs with what it has: changes to it wait.

ImxError ImxCreateJob(ImxCompiledGraph* compiled_graph, ImxJob** job);
ImxError ImxDeleteJob(ImxJob* job);
ImxError ImxSetJobBuffers(ImxJob* job, const ImxTransferNodeBinding* bindings,
                          int32_t count);
// Scalars and arrays that the program reads by name.
ImxError ImxSetLateParameters(ImxJob* job, const ImxParameterSetting* settings,
                              int32_t count);
// Fits the graph to the sizes of its images, and to the zoom that the job's
// tables tell. Images in stripes need that after each change of these.
ImxError ImxUpdateImageDimensionsIfNecessary(ImxJob* job);
ImxError ImxStaticUpdateImageDimensionsIfNecessary(ImxJob* job);
ImxError ImxExecuteJob(ImxJob* job);
ImxError ImxExecuteJobWithTimeout(ImxJob* job, int64_t timeout_ns);
ImxError ImxExecuteJobAsync(ImxJob* job);
ImxError ImxExecuteJobAsyncWithTimeout(ImxJob* job, int64_t timeout_ns);
// Names what the host is doing, for profiles.
ImxError ImxProfilerSetPhaseName(const char* name);

}  // extern "C"

#endif  // KORVANE_HOST_SW_API_IMX_H_
