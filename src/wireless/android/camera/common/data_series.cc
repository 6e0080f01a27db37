/*
 * Gives the DataSeries template its operations and instantiates it for a fixed set of element
 * types. The constructor fills a DataInterface with functions that hand a call on to a member of
 * the storage. WriteData and ReadData work on a run of scalars inside one element: they fetch it
 * with Write or Read, fit the run to it and leave the conversion to ArrayStaticCastCopy. Float
 * lists are the exception in length, so WriteData resizes them where it clips the run for other
 * types.
 */
#include "wireless/android/camera/common/data_series.h"

#include <algorithm>
#include <string>
#include <type_traits>
#include <typeinfo>
#include <vector>

namespace wireless_android_camera {
namespace common {
namespace {

using FloatList = std::vector<float>;

template <typename T>
constexpr bool kIsList = std::is_same_v<T, FloatList>;
// Values that point at memory the series does not own. PrepareElement resets them, so that no
// stale address is left.
template <typename T>
constexpr bool kRefersToCallersMemory =
    std::is_same_v<T, StringView> || std::is_pointer_v<T>;

// What a list can hold on a 32-bit machine.
constexpr uint32_t kMaxListLength = (1u << 30) - 1;

template <typename T>
auto* ScalarsOf(T* element) {
  if constexpr (kIsList<std::remove_const_t<T>>) {
    return element->data();
  } else {
    return element;
  }
}

// Limits a run of scalars to an element of `size` scalars.
void ClipRun(uint32_t size, uint32_t* offset, uint32_t* count) {
  *offset = std::min(*offset, size);
  *count = std::min(*count, size - *offset);
}

// How log lines name the operations. "canonicalize" calls itself a bind.
constexpr char kRead[] = "read";
// The names are arrays with static storage because they serve as template arguments, which string
// literals cannot be.
constexpr char kWrite[] = "write";
constexpr char kBind[] = "bind";
constexpr char kAddConnectedDecendent[] = "add_connected_decendent";
constexpr char kRemoveConnectedDecendent[] = "remove_connected_decendent";
constexpr char kConnect[] = "connect";
constexpr char kReleaseBefore[] = "release_before";
constexpr char kGetStreamId[] = "get_stream_id";
constexpr char kSetStreamId[] = "set_stream_id";
constexpr char kGetReadyId[] = "get_ready_id";
constexpr char kSetReadyId[] = "set_ready_id";
constexpr char kGetSideInfo[] = "get_side_info";
constexpr char kSetSideInfo[] = "set_side_info";
constexpr char kGetSize[] = "get_size";
constexpr char kGetBaseId[] = "get_base_id";
constexpr char kGetCapacity[] = "get_capacity";
constexpr char kSetCapacity[] = "set_capacity";

void LogWrongCall(const char* name) {
  LOG(ERROR) << "Wrong call to " << name << ". Expected to call the " << name
             << " in the DataInterface.";
}

// The function for one entry of the DataInterface of a series of T: it lets the
// storage do the work. When it is called with an interface that has another
// function there, such as that of another type, it says so and passes the call
// on.
template <typename T, const char* name, auto entry, auto work>
struct Operation;

// Takes the two signatures apart: besides the leading interface pointer, entry and work must agree
// in result and arguments, or no definition matches and the build fails. The body does not use T,
// but T gives series of different types different functions, which the comparison in Call relies
// on.
template <typename T, const char* name, typename Result, typename... Arguments,
          Result (*DataInterface::*entry)(DataInterface*, Arguments...),
          Result (DataSeriesBase::*work)(Arguments...)>
struct Operation<T, name, entry, work> {
  static Result Call(DataInterface* self, Arguments... arguments) {
    if (self->*entry != &Call) {
      LogWrongCall(name);
      return (self->*entry)(self, arguments...);
    }
    return (self->storage->*work)(arguments...);
  }
};

}  // namespace

// The functions go into the DataInterface by position, while Call looks itself up through the
// entry in its template arguments. Both must mean the same entry, or a proper call would be logged
// as wrong.
template <typename T>
DataSeries<T>::DataSeries()
    : DataSeriesBase(
          {&Operation<T, kRead, &DataInterface::read,
                      &DataSeries::ReadElement>::Call,
           &Operation<T, kWrite, &DataInterface::write,
                      &DataSeries::WriteElement>::Call,
           &Operation<T, kBind, &DataInterface::bind,
                      &DataSeries::BindElement>::Call,
           &Operation<T, kBind, &DataInterface::canonicalize,
                      &DataSeries::Canonicalize>::Call,
           &Operation<T, kAddConnectedDecendent,
                      &DataInterface::add_connected_decendent,
                      &DataSeries::AddConnectedDecendent>::Call,
           &Operation<T, kRemoveConnectedDecendent,
                      &DataInterface::remove_connected_decendent,
                      &DataSeries::RemoveConnectedDecendent>::Call,
           &Operation<T, kConnect, &DataInterface::connect,
                      &DataSeries::Connect>::Call,
           &Operation<T, kReleaseBefore, &DataInterface::release_before,
                      &DataSeries::ReleaseBefore>::Call,
           &Operation<T, kGetStreamId, &DataInterface::get_stream_id,
                      &DataSeries::StreamId>::Call,
           &Operation<T, kSetStreamId, &DataInterface::set_stream_id,
                      &DataSeries::SetStreamId>::Call,
           &Operation<T, kGetReadyId, &DataInterface::get_ready_id,
                      &DataSeries::ReadyId>::Call,
           &Operation<T, kSetReadyId, &DataInterface::set_ready_id,
                      &DataSeries::SetReadyId>::Call,
           &Operation<T, kGetSideInfo, &DataInterface::get_side_info,
                      &DataSeries::ReadSideInfo>::Call,
           &Operation<T, kSetSideInfo, &DataInterface::set_side_info,
                      &DataSeries::WriteSideInfo>::Call,
           &Operation<T, kGetSize, &DataInterface::get_size,
                      &DataSeries::Size>::Call,
           &Operation<T, kGetBaseId, &DataInterface::get_base_id,
                      &DataSeries::BaseId>::Call,
           &Operation<T, kGetCapacity, &DataInterface::get_capacity,
                      &DataSeries::Capacity>::Call,
           &Operation<T, kSetCapacity, &DataInterface::set_capacity,
                      &DataSeries::SetCapacity>::Call,
           typeid(T).name(),
           nullptr}) {}

template <typename T>
DataSeries<T>::DataSeries(uint32_t size) : DataSeries() {
  FixSize(size);
}

template <typename T>
std::unique_ptr<DynamicMemoryWrapper> DataSeries<T>::MakeElements(
    uint32_t count, std::deque<void*>* pool) {
  auto elements = std::make_unique<ArrayMemoryWrapper<T>>(count);
  // The pool gets bare pointers into the wrapper, so the caller must keep the returned object for
  // as long as they are in use.
  for (uint32_t i = 0; i < count; ++i) pool->push_back(elements->element(i));
  return elements;
}

template <typename T>
std::unique_ptr<DynamicMemoryWrapper> DataSeries<T>::PrepareElement(
    void* element) {
  // Numbers, arrays of them and lists match neither branch and keep their old contents.
  if constexpr (kRefersToCallersMemory<T>) {
    *static_cast<T*>(element) = {};
  } else if constexpr (std::is_same_v<T, QuillFrame>) {
    auto* const frame = static_cast<QuillFrame*>(element);
    // One that got no pixels so far tries again.
    if (frame->buffer == nullptr) {
      // AllocateFrame reads the side info of this series through the lookup; what it returns is
      // passed on to the caller to own.
      return AllocateFrame(
          [this](const std::string& key) { return GetSideInfo(key); }, frame);
    }
  }
  return nullptr;
}

template <typename T>
int32_t DataSeries<T>::GetTypeCode() const {
  // An array has the code of its scalars, so float[9] gives kFloatCode. Frames and short* give
  // kReferenceCode, which ArrayStaticCastCopy refuses, so WriteData and ReadData fail for them.
  return kIsList<T> ? kFloatCode : TypeCodeOf<std::remove_extent_t<T>>();
}

template <typename T>
uint32_t DataSeries<T>::GetCount(int64_t id) const {
  if constexpr (kIsList<T>) {
    // A list has to be read to be counted; negative positions and missing elements count as empty.
    const T* const list = id < 0 ? nullptr : Read(id);
    return list == nullptr ? 0 : list->size();
  } else {
    return std::is_array_v<T> ? std::extent_v<T> : 1;
  }
}

template <typename T>
bool DataSeries<T>::HasVariableCount() const {
  return kIsList<T>;
}

template <typename T>
bool DataSeries<T>::WriteData(const void* source, int32_t source_type,
                              uint32_t count, uint32_t offset, int64_t id) {
  if (source == nullptr) {
    LOG(ERROR) << "DataSeries::WriteData from a nullptr!";
    return false;
  }
  // The sum needs 64 bits: in 32, an offset of 4294967295 and a count of 2 would wrap to 1 and
  // pass. The check precedes Write, so a refused call leaves the series alone.
  if (kIsList<T> && uint64_t{offset} + count > kMaxListLength) {
    LOG(ERROR) << "DataSeries::WriteData cannot hold " << count
               << " values from " << offset << " on.";
    return false;
  }
  T* const element = Write(id);
  if (element == nullptr) {
    LOG(ERROR) << "DataSeries::WriteData failed in DataSeries at pos " << id
               << ".";
    return false;
  }
  if constexpr (kIsList<T>) {
    // The list ends where the run ends: 2 values from 3 on make it 5 long, which cuts a longer
    // list and fills a gap in a shorter one with zeros.
    element->resize(offset + count);
  } else {
    // In a float[9], 5 values from 7 on become 2, and an offset of 12 becomes 9 with nothing to
    // copy. Values that do not fit are dropped without an error.
    ClipRun(GetCount(id), &offset, &count);
  }
  return ArrayStaticCastCopy(source, source_type, ScalarsOf(element),
                             GetTypeCode(), count, 0, offset);
}

template <typename T>
bool DataSeries<T>::ReadData(void* destination, int32_t destination_type,
                             uint32_t count, uint32_t offset,
                             int64_t id) const {
  // A list of 3 asked for 10 values from 1 on yields 2, and the rest of the destination stays as
  // it was. The result does not say how many were copied.
  ClipRun(GetCount(id), &offset, &count);
  const T* const element = Read(id);
  if (element == nullptr) {
    LOG(ERROR) << "DataSeries::ReadData failed at position " << id << ".";
    return false;
  }
  if (destination == nullptr) {
    LOG(ERROR) << "DataSeries::ReadData to a nullptr in DataSeries.";
    return false;
  }
  return ArrayStaticCastCopy(ScalarsOf(element), GetTypeCode(), destination,
                             destination_type, count, offset, 0);
}

// The member definitions above are visible only here, so a new element type needs a line in this
// list or its users will not link.
template class DataSeries<QuillFrame>;
template class DataSeries<StringView>;
template class DataSeries<short*>;
template class DataSeries<FloatList>;

template class DataSeries<bool>;
template class DataSeries<uint8_t>;
template class DataSeries<int32_t>;
template class DataSeries<uint32_t>;
// Where int64_t is long, it is another type than long long and not covered by this line.
template class DataSeries<long long>;
template class DataSeries<float>;

// The length is part of the type, so another length needs a line of its own.
template class DataSeries<int32_t[2]>;
template class DataSeries<int32_t[4]>;
template class DataSeries<int32_t[10]>;
template class DataSeries<int32_t[256]>;
template class DataSeries<uint32_t[2]>;
template class DataSeries<uint32_t[4]>;
template class DataSeries<uint32_t[64]>;
template class DataSeries<long long[20]>;
template class DataSeries<unsigned long long[64]>;
template class DataSeries<float[2]>;
template class DataSeries<float[3]>;
template class DataSeries<float[9]>;
template class DataSeries<float[10]>;
template class DataSeries<float[12]>;
template class DataSeries<float[20]>;
template class DataSeries<float[30]>;
template class DataSeries<float[40]>;
template class DataSeries<float[884]>;
template class DataSeries<double[4]>;

}  // namespace common
}  // namespace wireless_android_camera
