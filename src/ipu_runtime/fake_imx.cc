/*
 * Implements the host API in memory, with a plain function on the host in place of each compiled
 * graph. API functions pass their own names to FakeImx::Call, which records them and picks the
 * error to return. Nodes keep the info they were created with, graphs map nodes to argument names,
 * and jobs collect buffers and late parameters; RunJob joins these into a FakeRun for the function
 * set under the graph's name. Asynchronous jobs and deletions share one queue, which
 * ImxWaitForQueueEmpty works off in order. A FakeImx has to exist before the first handle is
 * created and until the last one is deleted, because both steps look it up.
 */
#include "ipu_runtime/fake_imx.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "absl/strings/strip.h"
#include "base/check.h"

using ipu_runtime::FakeImage;
using ipu_runtime::FakeImx;
using ipu_runtime::FakeRun;

// --- What the handles of the host API are here. All objects are counted.

namespace {

// Derived classes pass themselves as T, so that each type is counted under its own kName. Copying
// is ruled out because a copy would be destroyed without having been counted.
template <typename T>
class Counted {
 public:
  Counted() { ++FakeImx::Get().num_objects[T::kName]; }
  ~Counted() { --FakeImx::Get().num_objects[T::kName]; }
  Counted(const Counted&) = delete;
};

}  // namespace

class ImxDevice : Counted<ImxDevice> {
 public:
  static constexpr char kName[] = "device";
};

class ImxDeviceBuffer : Counted<ImxDeviceBuffer> {
 public:
  static constexpr char kName[] = "buffer";
  std::vector<uint8_t> bytes;
};

class ImxNode : Counted<ImxNode> {
 public:
  static constexpr char kName[] = "node";
  // A copy, because FakeImage needs the shape, layout and types when a job runs, long after the
  // node was created.
  ImxCreateTransferNodeInfo info;
};

class ImxGraph : Counted<ImxGraph> {
 public:
  static constexpr char kName[] = "graph";
  std::string name;
  // Keyed by handle, since job bindings refer to nodes and not to names.
  std::map<ImxNode*, std::string> node_names;
};

class ImxCompiledGraph : Counted<ImxCompiledGraph> {
 public:
  static constexpr char kName[] = "compiled graph";
  std::string name;
  std::map<ImxNode*, std::string> node_names;
  // Tells ImxDeleteCompiledGraph whether the name has to leave graphs_in_use.
  bool was_made_in_advance = false;
};

class ImxJob : Counted<ImxJob> {
 public:
  static constexpr char kName[] = "job";
  // Not owned. The compiled graph has to outlive each run of the job, including those still in the
  // queue.
  const ImxCompiledGraph* graph;
  std::map<ImxNode*, ImxBufferConfig> buffers;
  std::map<std::string, int64_t> values;
};

// Has no contents: callers only get to see whether the pointer is null.
class ImxPrecompiledGraphs {};

namespace {

ImxPrecompiledGraphs precompiled_graphs;
FakeImx* instance = nullptr;

// The argument's name.
std::string WithoutPrefix(const std::string& name) {
  // "__input" becomes "input"; a name without the prefix stays as it is.
  return std::string(absl::StripPrefix(name, "__"));
}

// Node i belongs to name i. A null node ends the test here, with the argument's name in the
// message, instead of in a later lookup.
std::map<ImxNode*, std::string> NameNodes(ImxNode* const* nodes,
                                          const char* const* names,
                                          int32_t count) {
  std::map<ImxNode*, std::string> result;
  for (int32_t i = 0; i < count; ++i) {
    CHECK(nodes[i] != nullptr) << names[i];
    result[nodes[i]] = WithoutPrefix(names[i]);
  }
  return result;
}

// A 16-bit value fills only the lower two bytes of the zeroed integer on a little-endian host, so
// the cast has to restore its sign: the bytes ff ff are first 65535, then -1.
int64_t ReadValue(const ImxParameterSetting& setting) {
  int32_t value = 0;
  const bool is_short = setting.type.element_type == IMX_INT16;
  std::memcpy(&value, setting.value, is_short ? 2 : 4);
  return is_short ? static_cast<int16_t>(value) : value;
}

// A graph without a function leaves the result buffers as they were, and that is no error.
void RunJob(const ImxJob& job) {
  const auto function = FakeImx::Get().graphs.find(job.graph->name);
  if (function == FakeImx::Get().graphs.end()) return;
  FakeRun run;
  run.values = job.values;
  for (const auto& [node, config] : job.buffers) {
    run.images.emplace(
        job.graph->node_names.at(node),
        FakeImage(node->info, config, config.device_buffer->bytes.data()));
  }
  function->second(&run);
}

// The caller passes its own name as the function, so that an error set for one of the two ways to
// create a graph does not hit the other. After an error the output pointer is untouched.
ImxError CreateGraph(const char* function, const char* name,
                     ImxNode* const* nodes, const char* const* node_names,
                     int32_t node_count, ImxGraph** graph) {
  const ImxError error = FakeImx::Get().Call(function);
  if (error != IMX_SUCCESS) return error;
  *graph = new ImxGraph;
  (*graph)->name = name;
  (*graph)->node_names = NameNodes(nodes, node_names, node_count);
  return IMX_SUCCESS;
}

// Copies the name and the node names, so the source graph may be deleted while the compiled one is
// still in use.
ImxError Compile(const char* function, const ImxGraph& graph,
                 ImxCompiledGraph** compiled_graph) {
  const ImxError error = FakeImx::Get().Call(function);
  if (error != IMX_SUCCESS) return error;
  *compiled_graph = new ImxCompiledGraph;
  (*compiled_graph)->name = graph.name;
  (*compiled_graph)->node_names = graph.node_names;
  return IMX_SUCCESS;
}

ImxPrecompiledGraphs* GetPreloadedGraphs() {
  return FakeImx::Get().has_preloaded_graphs ? &precompiled_graphs : nullptr;
}

// What has a name, but no work to do.
ImxError Note(const char* function) { return FakeImx::Get().Call(function); }

// The object is gone even when an error is returned. A test that makes a deletion fail therefore
// still ends with the right number of objects.
template <typename T>
ImxError Delete(const char* function, T* object) {
  const ImxError error = Note(function);
  delete object;
  return error;
}

// Sets the output pointer only on success. Callers fill in the members of the new object after
// checking the error.
template <typename T>
ImxError Create(const char* function, T** object) {
  const ImxError error = Note(function);
  if (error == IMX_SUCCESS) *object = new T;
  return error;
}

}  // namespace

namespace ipu_runtime {

// Keeps a copy of the info, but only borrows the bytes, which have to outlive the image. The
// offset is added once here, so the strides count from the first pixel.
FakeImage::FakeImage(const ImxCreateTransferNodeInfo& info,
                     const ImxBufferConfig& config, uint8_t* bytes)
    : info_(info), bytes_(bytes + config.offset_in_bytes) {
  // From the innermost dimension to the outermost.
  const bool is_planar = info.storage.layout == IMX_LAYOUT_PLANAR;
  // Dimension 0 is x and 1 is y. Components are dimension 2 in planar images and 3 in the others,
  // where they lie next to each other and so come first. An image of 640 x 480 with 3 components
  // of one byte gets strides 1 for components, 3 for x and 1920 for y; a planar one of two bytes
  // gets 2, 1280 and 614400.
  const int planar_order[] = {0, 1, 2, 3}, linear_order[] = {3, 0, 1, 2};
  // Relies on the order of the enum: types up to IMX_UINT8 take one byte, later ones two.
  int64_t stride = info.storage.element_type <= IMX_UINT8 ? 1 : 2;
  for (const int i : is_planar ? planar_order : linear_order) {
    // Zero means that the stride was not given. A given one is also the base for the dimensions
    // further out, so padding at the end of rows carries over to the planes.
    const int64_t given = config.host_strides_in_bytes[i];
    strides_[i] = given != 0 ? given : stride;
    // An unused dimension may have extent 0, which would turn the strides of all outer dimensions
    // to 0 without the lower limit.
    stride = strides_[i] * std::max<int64_t>(dimension(i).extent, 1);
  }
}

// An image without a component dimension has extent 0 there and counts as one component.
int64_t FakeImage::num_components() const {
  return std::max<int64_t>(
      1, dimension(info_.storage.layout == IMX_LAYOUT_PLANAR ? 2 : 3).extent);
}

// Turns a pipeline coordinate into a column from 0. With first_x 100 and width 640, x = 90 gives 0
// and x = 800 gives 639. The width has to be at least 1, or the bounds of the clamp would be
// reversed.
int64_t FakeImage::GetColumn(int64_t x) const {
  return std::clamp<int64_t>(x - first_x(), 0, width() - 1);
}

// Columns 0 to 4 start at bits 0, 10, 20, 30 and 40, which makes the shifts 0, 2, 4, 6 and 0. At
// most 6 + 10 = 16 bits are needed, so two bytes always hold a whole pixel.
int FakeImage::GetShift(int64_t x) const {
  return static_cast<int>(GetColumn(x) * 10 % 8);
}

// Coordinates are clamped, but the component is not and has to be below num_components().
uint8_t* FakeImage::Find(int64_t x, int64_t y, int64_t component) const {
  const int component_dimension =
      info_.storage.layout == IMX_LAYOUT_PLANAR ? 2 : 3;
  const int64_t column = GetColumn(x);
  const int64_t row = std::clamp<int64_t>(y - first_y(), 0, height() - 1);
  // Columns 0 to 4 of a packed row start in bytes 0, 1, 2, 3 and 5. The stride for x is not used
  // there, as 10 bits are no whole number of bytes.
  return bytes_ + (IsPacked() ? column * 10 / 8 : column * strides_[0]) +
         row * strides_[1] + component * strides_[component_dimension];
}

int32_t FakeImage::Get(int64_t x, int64_t y, int64_t component) const {
  const uint8_t* const bytes = Find(x, y, component);
  if (IsPacked()) {
    // The shift binds tighter than the mask, so the neighbour's bits are moved out or cut off in
    // one expression.
    const int32_t value = (bytes[0] | bytes[1] << 8) >> GetShift(x) & 0x3ff;
    const bool is_signed = info_.parameter_type.element_type == IMX_INT16;
    // Extends the sign of 10 bits: 0x1ff stays 511, 0x200 becomes -512 and 0x3ff becomes -1.
    return is_signed && value >= 0x200 ? value - 0x400 : value;
  }
  // The type the pipeline sees decides how the bytes are read; the storage type only tells whether
  // they are packed. Two-byte values have their low byte first.
  switch (info_.parameter_type.element_type) {
    case IMX_UINT8:
      return bytes[0];
    case IMX_INT16:
      return static_cast<int16_t>(bytes[0] | bytes[1] << 8);
    default:
      return bytes[0] | bytes[1] << 8;
  }
}

// Clamps like Get does, so writing outside the image changes the nearest pixel at its edge.
void FakeImage::Set(int64_t x, int64_t y, int64_t component, int32_t value) {
  uint8_t* const bytes = Find(x, y, component);
  if (IsPacked()) {
    // Two bytes also hold bits of neighbouring pixels, which have to survive. For column 1 the
    // shift is 2, the pixel covers bits 2 to 11, and bits 0, 1 and 12 to 15 are kept.
    const int32_t others = (bytes[0] | bytes[1] << 8) & ~(0x3ff << GetShift(x));
    value = others | (value & 0x3ff) << GetShift(x);
  }
  bytes[0] = static_cast<uint8_t>(value);
  if (info_.parameter_type.element_type != IMX_UINT8) {
    bytes[1] = static_cast<uint8_t>(value >> 8);
  }
}

FakeImx::FakeImx() {
  // The API functions have no argument to tell instances apart, so a second one at the same time
  // is refused.
  CHECK(instance == nullptr);
  instance = this;
}

FakeImx::~FakeImx() { instance = nullptr; }

FakeImx& FakeImx::Get() { return *CHECK_NOTNULL(instance); }

void FakeImx::SetGraph(const std::string& name, GraphFunction function) {
  graphs[name] = std::move(function);
}

// Errors are not queued: a second one for the same function replaces the first if no call came in
// between.
void FakeImx::Fail(const std::string& function, ImxError error) {
  next_errors_[function] = error;
}

void FakeImx::FailAlways(const std::string& function, ImxError error) {
  errors_[function] = error;
}

// Clears the errors only. Recorded calls, object counts and queued work remain.
void FakeImx::Repair() {
  next_errors_.clear();
  errors_.clear();
}

// Includes calls that failed, as Call records the name before it looks for an error.
int FakeImx::Count(const std::string& function) const {
  return static_cast<int>(std::count(calls.begin(), calls.end(), function));
}

int FakeImx::CountObjects() const {
  int count = 0;
  for (const auto& [type, number] : num_objects) count += number;
  return count;
}

// An error for the next call goes before a lasting one and is used up by it. After both Fail and
// FailAlways for a function, its first call returns the former and later calls the latter.
ImxError FakeImx::Call(const char* function) {
  calls.push_back(function);
  const auto next = next_errors_.find(function);
  if (next != next_errors_.end()) {
    const ImxError error = next->second;
    next_errors_.erase(next);
    return error;
  }
  const auto always = errors_.find(function);
  return always != errors_.end() ? always->second : IMX_SUCCESS;
}

}  // namespace ipu_runtime

// --- The session and devices

ImxError ImxOpenSession(const char*) { return Note(__func__); }
ImxError ImxSetCommandLineOptions(const char* const*, int32_t) {
  return Note(__func__);
}

ImxError ImxGetDeviceWithOptions(const ImxDeviceDescription*,
                                 int32_t num_options,
                                 const char* const* options,
                                 ImxDevice** device) {
  // Copies the texts, because the caller's pointers need not last. They are noted even if creating
  // the device then fails.
  FakeImx::Get().device_options.assign(options, options + num_options);
  *device = nullptr;
  return Create(__func__, device);
}

ImxError ImxGetDeviceWithOptionsBlocking(const ImxDeviceDescription*, int32_t,
                                         const char* const*, uint64_t,
                                         ImxDevice** device) {
  *device = nullptr;
  return Create(__func__, device);
}

// The count comes in as the room in the list and goes out as the number of ids written: room for 2
// gives 0 and 1, room for 8 gives 0, 1 and 5. The ids have a gap, so they can't be used as
// indices.
ImxError ImxGetDeviceDescription(ImxDevice*,
                                 ImxDeviceDescription* description) {
  ImxNumberList& channels = description->core_ids.dma_channels;
  channels.count = std::min(channels.count, 3);
  const int32_t ids[] = {0, 1, 5};
  std::copy_n(ids, channels.count, channels.numbers);
  return Note(__func__);
}

ImxError ImxGetDeviceIdentifier(ImxDevice*, ImxDeviceIdentifier* identifier) {
  identifier->device_hash = FakeImx::Get().device_hash;
  return Note(__func__);
}

ImxError ImxResetDevice(ImxDevice*) { return Note(__func__); }

ImxError ImxReleaseDevice(ImxDevice* device) {
  // Holds a reference of its own, so the notification lives through the wait even if the test
  // drops it. The call is recorded only after the wait.
  const auto may_release = FakeImx::Get().may_release;
  if (may_release != nullptr) may_release->WaitForNotification();
  return Delete(__func__, device);
}

ImxError ImxWaitForQueueEmpty(ImxDevice*) {
  const ImxError error = Note(__func__);
  // The queue is emptied before the work runs, so anything added meanwhile stays for the next
  // wait. The work is done even if an error is returned.
  for (const auto& work : std::exchange(FakeImx::Get().queue, {})) work();
  return error;
}

// --- Buffers

ImxError ImxCreateDeviceBuffer(uint64_t size_bytes, uint32_t,
                               ImxDeviceBuffer** buffer) {
  const ImxError error = Create(__func__, buffer);
  // New bytes are zero. The size never changes afterwards, so a pointer from ImxLockDeviceBuffer
  // holds until the buffer is deleted.
  if (error == IMX_SUCCESS) (*buffer)->bytes.resize(size_bytes);
  return error;
}

ImxError ImxDeleteDeviceBuffer(ImxDeviceBuffer* buffer) {
  return Delete(__func__, buffer);
}

ImxError ImxDeleteDeviceBufferAsync(ImxDeviceBuffer* buffer, ImxDevice*) {
  // Takes its place behind jobs queued earlier, which may still use the bytes. Until somebody
  // waits, the buffer counts as an object.
  FakeImx::Get().queue.push_back([buffer] { delete buffer; });
  return Note(__func__);
}

ImxError ImxLockDeviceBuffer(ImxDeviceBuffer* buffer, void** vaddr) {
  const ImxError error = Note(__func__);
  if (error == IMX_SUCCESS) *vaddr = buffer->bytes.data();
  return error;
}

ImxError ImxUnlockDeviceBuffer(ImxDeviceBuffer*) { return Note(__func__); }

ImxError ImxDefaultCopyDeviceBufferInfo(ImxCopyDeviceBufferInfo*) {
  return Note(__func__);
}

// No bytes move in either direction of copying; tests can only see that the call was made.
ImxError ImxCopyDeviceBufferToHostVaddr(ImxDevice*,
                                        const ImxCopyDeviceBufferInfo*,
                                        ImxDeviceBuffer*, void*) {
  return Note(__func__);
}

ImxError ImxCopyDeviceBufferFromHostVaddrDeferred(
    ImxDevice*, const ImxCopyDeviceBufferInfo*, const void*, ImxDeviceBuffer*) {
  return Note(__func__);
}

// --- Nodes

ImxError ImxDefaultCreateTransferNodeInfo(ImxCreateTransferNodeInfo* info) {
  *info = {};
  return Note(__func__);
}

ImxError ImxCreateTransferNode(const ImxCreateTransferNodeInfo* info,
                               ImxNode** node) {
  const ImxError error = Create(__func__, node);
  if (error == IMX_SUCCESS) (*node)->info = *info;
  return error;
}

ImxError ImxCreateInternalNode(const ImxCreateInternalNodeInfo*,
                               ImxNode** node) {
  return Create(__func__, node);
}

ImxError ImxDeleteNode(ImxNode* node) { return Delete(__func__, node); }

// --- Graphs

ImxError ImxCreateGraphFromPipelineIr(const char* cluster_name, const void*,
                                      size_t, ImxNode* const* nodes,
                                      const char* const* node_names,
                                      int32_t node_count, ImxGraph** graph) {
  return CreateGraph(__func__, cluster_name, nodes, node_names, node_count,
                     graph);
}

ImxError ImxStaticCreateGraphFromPipelineIr(
    const char* cluster_name, const void*, size_t, ImxNode* const* nodes,
    const char* const* node_names, int32_t node_count, ImxGraph** graph) {
  return CreateGraph(__func__, cluster_name, nodes, node_names, node_count,
                     graph);
}

ImxError ImxCompileGraph(ImxGraph* graph, const ImxCompileGraphInfo*,
                         ImxCompiledGraph** compiled_graph) {
  return Compile(__func__, *graph, compiled_graph);
}

ImxError ImxStaticCompileGraph(ImxGraph* graph, const ImxCompileGraphInfo*,
                               ImxCompiledGraph** compiled_graph) {
  return Compile(__func__, *graph, compiled_graph);
}

ImxError ImxDeleteGraph(ImxGraph* graph) { return Delete(__func__, graph); }

ImxError ImxDeleteCompiledGraph(ImxCompiledGraph* compiled_graph) {
  // Gives the name free, so that ImxStaticCreateCompiledGraph can hand out this graph again.
  if (compiled_graph->was_made_in_advance) {
    FakeImx::Get().graphs_in_use.erase(compiled_graph->name);
  }
  return Delete(__func__, compiled_graph);
}

ImxError ImxCompareCompiledGraphs(ImxCompiledGraph*, ImxCompiledGraph*) {
  return Note(__func__);
}

// Does not go through Call, so it works without a FakeImx.
void RegisterEmbeddedPrecompiledGraph(const void*, size_t) {}

ImxError ImxHasStaticallyCompiledGraphs(bool* has_graphs) {
  *has_graphs = FakeImx::Get().has_embedded_graphs;
  return Note(__func__);
}

ImxError ImxPreloadCompiledGraphsFromPipelineIrs(
    ImxDevice* device, ImxPrecompiledGraphs** graphs) {
  CHECK(device != nullptr);
  *graphs = GetPreloadedGraphs();
  return Note(__func__);
}

ImxError ImxStaticCreateCompiledGraph(
    ImxPrecompiledGraphs*, const char* base_name, ImxNode* const* nodes,
    const char* const* node_names, int32_t node_count,
    const ImxCompileGraphInfo*, ImxCompiledGraph** compiled_graph) {
  const ImxError error = Note(__func__);
  if (error != IMX_SUCCESS) return error;
  // A graph made in advance exists once: a second request for the name fails until the first
  // compiled graph is deleted. The name is taken only after the check for a set error, so a failed
  // call does not block it.
  if (!FakeImx::Get().graphs_in_use.insert(base_name).second) {
    return IMX_PRECOMPILED_GRAPH_IN_USE;
  }
  *compiled_graph = new ImxCompiledGraph;
  (*compiled_graph)->name = base_name;
  (*compiled_graph)->node_names = NameNodes(nodes, node_names, node_count);
  (*compiled_graph)->was_made_in_advance = true;
  return IMX_SUCCESS;
}

ImxError ImxSaveCompiledGraph(const char* base_dir, const char*, const char*,
                              ImxCompiledGraph*) {
  // Only the folder is remembered, which is enough for ImxLoadMatchingPrecompiledGraph to succeed
  // later.
  FakeImx::Get().stored_graphs.insert(base_dir);
  return Note(__func__);
}

ImxError ImxFindMatchingPrecompiledGraph(const char*, const char*, const char*,
                                         ImxNode* const*, const char* const*,
                                         int32_t, const ImxCompileGraphInfo*,
                                         ImxFindPcgResult* result) {
  *result = IMX_PCG_NOT_FOUND;
  return Note(__func__);
}

ImxError ImxLoadMatchingPrecompiledGraph(const char* base_dir, const char*,
                                         const char*, ImxNode* const* nodes,
                                         const char* const* node_names,
                                         int32_t node_count,
                                         const ImxCompileGraphInfo*,
                                         ImxCompiledGraph** compiled_graph) {
  // An unknown folder fails before Create, so the call is not recorded and does not use up an
  // error set for it.
  if (FakeImx::Get().stored_graphs.count(base_dir) == 0) return IMX_FAILURE;
  const ImxError error = Create(__func__, compiled_graph);
  if (error == IMX_SUCCESS) {
    (*compiled_graph)->node_names = NameNodes(nodes, node_names, node_count);
  }
  return error;
}

ImxError ImxPreloadPrecompiledGraphs(const char*, const char*, const char*,
                                     ImxPrecompiledGraphs** graphs) {
  *graphs = GetPreloadedGraphs();
  return Note(__func__);
}

ImxError ImxCreateCompiledGraph(ImxPrecompiledGraphs*, const char*,
                                ImxNode* const* nodes,
                                const char* const* node_names,
                                int32_t node_count, const ImxCompileGraphInfo*,
                                ImxCompiledGraph** compiled_graph) {
  const ImxError error = Create(__func__, compiled_graph);
  if (error == IMX_SUCCESS) {
    (*compiled_graph)->node_names = NameNodes(nodes, node_names, node_count);
  }
  return error;
}

// --- Jobs

ImxError ImxCreateJob(ImxCompiledGraph* compiled_graph, ImxJob** job) {
  const ImxError error = Create(__func__, job);
  if (error == IMX_SUCCESS) (*job)->graph = compiled_graph;
  return error;
}

ImxError ImxDeleteJob(ImxJob* job) { return Delete(__func__, job); }

// Adds to earlier bindings: a node bound again gets the new buffer, and nodes not mentioned keep
// theirs.
ImxError ImxSetJobBuffers(ImxJob* job, const ImxTransferNodeBinding* bindings,
                          int32_t count) {
  for (int32_t i = 0; i < count; ++i) {
    job->buffers[bindings[i].node] = bindings[i].buffer_config;
  }
  return Note(__func__);
}

ImxError ImxSetLateParameters(ImxJob* job, const ImxParameterSetting* settings,
                              int32_t count) {
  for (int32_t i = 0; i < count; ++i) {
    // The value is read at once, so the caller's memory need not last until the job runs.
    job->values[WithoutPrefix(settings[i].name)] = ReadValue(settings[i]);
  }
  return Note(__func__);
}

ImxError ImxUpdateImageDimensionsIfNecessary(ImxJob*) { return Note(__func__); }
ImxError ImxStaticUpdateImageDimensionsIfNecessary(ImxJob*) {
  return Note(__func__);
}

ImxError ImxExecuteJob(ImxJob* job) {
  const ImxError error = Note(__func__);
  if (error == IMX_SUCCESS) RunJob(*job);
  return error;
}

// The timeout has no effect, and the call is recorded as ImxExecuteJob. Errors for it have to be
// set under that name too.
ImxError ImxExecuteJobWithTimeout(ImxJob* job, int64_t) {
  return ImxExecuteJob(job);
}

ImxError ImxExecuteJobAsync(ImxJob* job) {
  const ImxError error = Note(__func__);
  if (error == IMX_SUCCESS) {
    // Holds only the pointer, so the job has to exist until the queue is worked off. Buffers and
    // parameters are read then, and changes made in between count.
    FakeImx::Get().queue.push_back([job] { RunJob(*job); });
  }
  return error;
}

ImxError ImxExecuteJobAsyncWithTimeout(ImxJob* job, int64_t) {
  return ImxExecuteJobAsync(job);
}

ImxError ImxProfilerSetPhaseName(const char*) { return Note(__func__); }
