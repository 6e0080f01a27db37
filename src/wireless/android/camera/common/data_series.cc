#include "wireless/android/camera/common/data_series.h"

#include <algorithm>
#include <cstring>
#include <type_traits>
#include <typeinfo>
#include <unordered_set>
#include <utility>

#include "base/check.h"

namespace wireless_android_camera {
namespace common {
namespace {

using FloatList = std::vector<float>;

template <typename Scalar>
constexpr int32_t kTypeCode = kReferenceCode;
template <>
constexpr int32_t kTypeCode<uint8_t> = kUint8Code;
template <>
constexpr int32_t kTypeCode<int32_t> = kInt32Code;
template <>
constexpr int32_t kTypeCode<float> = kFloatCode;
template <>
constexpr int32_t kTypeCode<FloatList> = kFloatCode;
template <>
constexpr int32_t kTypeCode<long long> = kInt64Code;
template <>
constexpr int32_t kTypeCode<double> = kDoubleCode;
template <>
constexpr int32_t kTypeCode<StringView> = kStringViewCode;
template <>
constexpr int32_t kTypeCode<uint32_t> = kUint32Code;
template <>
constexpr int32_t kTypeCode<unsigned long long> = kUint64Code;
template <>
constexpr int32_t kTypeCode<bool> = kBoolCode;

template <typename T>
constexpr bool kIsList = std::is_same_v<T, FloatList>;
template <typename T>
constexpr bool kRefersToCallersMemory =
    std::is_same_v<T, StringView> || std::is_pointer_v<T>;

// What a list can hold on a 32-bit machine.
constexpr uint32_t kMaxListLength = (1u << 30) - 1;

// A growing ring has a slot for every id between its ends. The host chooses the
// ids, and a stray one must not claim all memory.
constexpr uint64_t kMaxGrowingRingSize = 1 << 22;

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

// An operation knows the storage of its own element type only. When it is
// called with another one's interface, it says so and passes the call on.
template <typename Operation>
bool IsWrongCall(Operation called, Operation expected, const char* name) {
  if (called == expected) return false;
  LOG(ERROR) << "Wrong call to " << name << ". Expected to call the " << name
             << " in the DataInterface.";
  return true;
}

}  // namespace

uint32_t DataSeriesBase::GetSideInfo(const std::string& key) const {
  DataInterface* const interface = GetDataInterface();
  return interface->get_side_info(interface, key).value;
}

void DataSeriesBase::SetSideInfo(const std::string& key, uint32_t value) {
  DataInterface* const interface = GetDataInterface();
  const SideValue side_value = {value};
  interface->set_side_info(interface, key, &side_value);
}

template <typename T>
struct DataSeries<T>::Operations {
  static void* Read(DataInterface* self, int64_t id) {
    if (IsWrongCall(&Read, self->read, "read")) return self->read(self, id);
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    if (id < data_series.base_id_) return nullptr;
    const uint64_t position = Distance(data_series.base_id_, id);
    if (position >= data_series.slots_.size()) return nullptr;
    return data_series.slots_[position].data;
  }

  static void* Write(DataInterface* self, int64_t id) {
    if (IsWrongCall(&Write, self->write, "write")) return self->write(self, id);
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    if (id < data_series.base_id_) {
      LOG(ERROR) << "Write to DataSeries with out of bound pos: " << id;
      if (data_series.size_policy_ == kFixedSize) return nullptr;
    }
    Slot* const slot = Reach(data_series, id);
    if (slot == nullptr) return nullptr;
    if (slot->data == nullptr) *slot = {TakeElement(data_series), true};
    return slot->data;
  }

  static void Bind(DataInterface* self, int64_t id, void* element) {
    if (IsWrongCall(&Bind, self->bind, "bind")) {
      return self->bind(self, id, element);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    if (id < data_series.base_id_) {
      LOG(ERROR) << "Bind to DataSeries with out of bound pos: " << id;
      return;
    }
    Slot* const slot = Reach(data_series, id);
    if (slot == nullptr) return;
    if (slot->owned) data_series.free_data_pool_.push_back(slot->data);
    *slot = {static_cast<T*>(element), false};
  }

  static DataInterface* Canonicalize(DataInterface* self, uint32_t max_steps) {
    if (IsWrongCall(&Canonicalize, self->canonicalize, "bind")) {
      return self->canonicalize(self, max_steps);
    }
    std::unordered_set<DataInterface*> visited;
    DataInterface* current = self;
    for (uint32_t step = 1; max_steps == 0 || step < max_steps; ++step) {
      if (!visited.insert(current).second) {
        if (max_steps == 0) {
          LOG(ERROR) << "DataSeries<" << current->type_name
                     << ">::Canonicalize Failed. Cycle detected.";
        }
        break;
      }
      DataInterface* const next = current->canonicalize == &Canonicalize
                                      ? StorageOf(current).data_interface_
                                      : current->canonicalize(current, 2);
      if (next == current) break;
      current = next;
    }
    return current;
  }

  static void AddConnectedDecendent(DataInterface* self, DataInterface** field,
                                    DataInterface* own) {
    if (IsWrongCall(&AddConnectedDecendent, self->add_connected_decendent,
                    "add_connected_decendent")) {
      return self->add_connected_decendent(self, field, own);
    }
    StorageOf(self).connected_decendents_[field] = own;
  }

  static void RemoveConnectedDecendent(DataInterface* self,
                                       DataInterface** field) {
    if (IsWrongCall(&RemoveConnectedDecendent, self->remove_connected_decendent,
                    "remove_connected_decendent")) {
      return self->remove_connected_decendent(self, field);
    }
    StorageOf(self).connected_decendents_.erase(field);
  }

  static void Connect(DataInterface* self, DataInterface* other) {
    if (IsWrongCall(&Connect, self->connect, "connect")) {
      return self->connect(self, other);
    }
    if (self == other) return;
    if (std::strcmp(self->type_name, other->type_name) != 0) {
      LOG(ERROR) << "DataSeries<" << self->type_name
                 << "> cannot connect to DataSeries<" << other->type_name
                 << ">";
      return;
    }
    DataSeries& data_series = StorageOf(self);
    data_series.Disconnect();
    auto decendents = std::exchange(data_series.connected_decendents_, {});
    decendents[&data_series.data_interface_] = &data_series.own_interface_;
    for (const auto& [field, own] : decendents) {
      *field = other;
      other->add_connected_decendent(other, field, own);
    }
  }

  static void ReleaseBefore(DataInterface* self, int64_t id) {
    if (IsWrongCall(&ReleaseBefore, self->release_before, "release_before")) {
      return self->release_before(self, id);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    while (!data_series.slots_.empty() && data_series.base_id_ <= id) {
      GiveUpOldest(data_series);
    }
  }

  static uint32_t GetStreamId(DataInterface* self) {
    if (IsWrongCall(&GetStreamId, self->get_stream_id, "get_stream_id")) {
      return self->get_stream_id(self);
    }
    return StorageOf(self).stream_id_;
  }

  static void SetStreamId(DataInterface* self, uint32_t stream_id) {
    if (IsWrongCall(&SetStreamId, self->set_stream_id, "set_stream_id")) {
      return self->set_stream_id(self, stream_id);
    }
    StorageOf(self).stream_id_ = stream_id;
  }

  static int64_t GetReadyId(DataInterface* self) {
    if (IsWrongCall(&GetReadyId, self->get_ready_id, "get_ready_id")) {
      return self->get_ready_id(self);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    return data_series.ready_id_;
  }

  static void SetReadyId(DataInterface* self, int64_t id) {
    if (IsWrongCall(&SetReadyId, self->set_ready_id, "set_ready_id")) {
      return self->set_ready_id(self, id);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    data_series.ready_id_ = std::max(data_series.ready_id_, id);
  }

  static SideValue GetSideInfo(DataInterface* self, const std::string& key) {
    if (IsWrongCall(&GetSideInfo, self->get_side_info, "get_side_info")) {
      return self->get_side_info(self, key);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.side_info_mutex_);
    return data_series.side_info_[key];
  }

  static void SetSideInfo(DataInterface* self, const std::string& key,
                          const SideValue* value) {
    if (IsWrongCall(&SetSideInfo, self->set_side_info, "set_side_info")) {
      return self->set_side_info(self, key, value);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.side_info_mutex_);
    data_series.side_info_[key] = *value;
  }

  static uint32_t GetSize(DataInterface* self) {
    if (IsWrongCall(&GetSize, self->get_size, "get_size")) {
      return self->get_size(self);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    return data_series.slots_.size();
  }

  static int64_t GetBaseId(DataInterface* self) {
    if (IsWrongCall(&GetBaseId, self->get_base_id, "get_base_id")) {
      return self->get_base_id(self);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    return data_series.base_id_;
  }

  static uint32_t GetCapacity(DataInterface* self) {
    if (IsWrongCall(&GetCapacity, self->get_capacity, "get_capacity")) {
      return self->get_capacity(self);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    return data_series.capacity_;
  }

  static void SetCapacity(DataInterface* self, uint32_t capacity) {
    if (IsWrongCall(&SetCapacity, self->set_capacity, "set_capacity")) {
      return self->set_capacity(self, capacity);
    }
    DataSeries& data_series = StorageOf(self);
    absl::MutexLock lock(&data_series.mutex_);
    GrowPool(data_series, capacity);
  }

 private:
  static DataSeries& StorageOf(DataInterface* self) {
    return *static_cast<DataSeries*>(self->storage);
  }

  // Of two ids in order. It may exceed the range of an int64_t.
  static uint64_t Distance(int64_t from, int64_t to) {
    return static_cast<uint64_t>(to) - static_cast<uint64_t>(from);
  }

  // Makes the ring cover the id and returns its slot.
  static Slot* Reach(DataSeries& data_series, int64_t id) {
    if (data_series.size_policy_ == kFixedSize) {
      MoveRing(data_series, id);
    } else if (!GrowRing(data_series, id)) {
      LOG(ERROR) << "DataSeries cannot grow to pos: " << id;
      return nullptr;
    }
    return &data_series.slots_[Distance(data_series.base_id_, id)];
  }

  static void MoveRing(DataSeries& data_series, int64_t id) {
    int64_t& base_id = data_series.base_id_;
    std::deque<Slot>& slots = data_series.slots_;
    const int64_t capacity = data_series.capacity_;
    if (Distance(base_id, id) < slots.size()) return;
    while (!slots.empty() && id - base_id >= capacity) {
      GiveUpOldest(data_series);
    }
    base_id = std::max(base_id, id - capacity + 1);
    slots.resize(capacity);
  }

  static bool GrowRing(DataSeries& data_series, int64_t id) {
    int64_t& base_id = data_series.base_id_;
    std::deque<Slot>& slots = data_series.slots_;
    if (id < base_id) {
      const uint64_t missing = Distance(id, base_id);
      if (missing > kMaxGrowingRingSize - slots.size()) return false;
      slots.insert(slots.begin(), missing, Slot());
      base_id = id;
    } else {
      const uint64_t position = Distance(base_id, id);
      if (position >= kMaxGrowingRingSize) return false;
      if (position >= slots.size()) slots.resize(position + 1);
    }
    return true;
  }

  static void GiveUpOldest(DataSeries& data_series) {
    const Slot& oldest = data_series.slots_.front();
    if (oldest.owned) data_series.free_data_pool_.push_back(oldest.data);
    data_series.slots_.pop_front();
    ++data_series.base_id_;
  }

  static T* TakeElement(DataSeries& data_series) {
    if (data_series.size_policy_ == kDynamicSize) GrowPool(data_series, 0);
    CHECK(data_series.free_data_pool_.empty() == false)
        << "DataSeries internal error: free_data_pool_ becomes empty.";
    T* const element = data_series.free_data_pool_.front();
    data_series.free_data_pool_.pop_front();
    if constexpr (kRefersToCallersMemory<T>) *element = {};
    if constexpr (std::is_same_v<T, QuillFrame>) {
      if (element->buffer == nullptr) AddPixels(data_series, element);
    }
    return element;
  }

  static void AddPixels(DataSeries& data_series, QuillFrame* frame) {
    std::unique_ptr<DynamicMemoryWrapper> pixels = AllocateFrame(
        [&](const std::string& key) {
          return static_cast<DataSeriesBase&>(data_series).GetSideInfo(key);
        },
        frame);
    if (pixels != nullptr) data_series.memory_.push_back(std::move(pixels));
  }

  static void GrowPool(DataSeries& data_series, uint32_t capacity) {
    if (data_series.size_policy_ == kFixedSize) {
      LOG(ERROR) << "Call SetCapacity for DataSeries with fixed size policy.";
      return;
    }
    if (capacity == 0 && data_series.free_data_pool_.empty()) {
      capacity = data_series.capacity_ + 1;
    }
    if (capacity <= data_series.capacity_) return;
    const uint32_t missing = capacity - data_series.capacity_;
    auto elements = std::make_unique<ArrayMemoryWrapper<T>>(missing);
    for (uint32_t i = 0; i < missing; ++i) {
      data_series.free_data_pool_.push_back(elements->element(i));
    }
    data_series.memory_.push_back(std::move(elements));
    data_series.capacity_ = capacity;
  }
};

template <typename T>
DataSeries<T>::DataSeries()
    : own_interface_{&Operations::Read,
                     &Operations::Write,
                     &Operations::Bind,
                     &Operations::Canonicalize,
                     &Operations::AddConnectedDecendent,
                     &Operations::RemoveConnectedDecendent,
                     &Operations::Connect,
                     &Operations::ReleaseBefore,
                     &Operations::GetStreamId,
                     &Operations::SetStreamId,
                     &Operations::GetReadyId,
                     &Operations::SetReadyId,
                     &Operations::GetSideInfo,
                     &Operations::SetSideInfo,
                     &Operations::GetSize,
                     &Operations::GetBaseId,
                     &Operations::GetCapacity,
                     &Operations::SetCapacity,
                     typeid(T).name(),
                     this} {}

template <typename T>
DataSeries<T>::DataSeries(uint32_t capacity) : DataSeries() {
  CHECK_GT(capacity, 0u);
  own_interface_.set_capacity(&own_interface_, capacity);
  absl::MutexLock lock(&mutex_);
  size_policy_ = kFixedSize;
  slots_.resize(capacity);
}

template <typename T>
DataSeries<T>::~DataSeries() {
  Disconnect();
  for (const auto& [field, own] : connected_decendents_) *field = own;
  while (!memory_.empty()) memory_.pop_back();
}

template <typename T>
void DataSeries<T>::Disconnect() {
  if (data_interface_ == &own_interface_) return;
  data_interface_->remove_connected_decendent(data_interface_,
                                              &data_interface_);
  data_interface_ = &own_interface_;
}

template <typename T>
int32_t DataSeries<T>::GetTypeCode() const {
  return kTypeCode<std::remove_extent_t<T>>;
}

template <typename T>
uint32_t DataSeries<T>::GetCount(int64_t id) const {
  if constexpr (kIsList<T>) {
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
    element->resize(offset + count);
  } else {
    ClipRun(GetCount(id), &offset, &count);
  }
  return ArrayStaticCastCopy(source, source_type, ScalarsOf(element),
                             GetTypeCode(), count, 0, offset);
}

template <typename T>
bool DataSeries<T>::ReadData(void* destination, int32_t destination_type,
                             uint32_t count, uint32_t offset,
                             int64_t id) const {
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

template class DataSeries<QuillFrame>;
template class DataSeries<StringView>;
template class DataSeries<short*>;
template class DataSeries<FloatList>;

template class DataSeries<bool>;
template class DataSeries<uint8_t>;
template class DataSeries<int32_t>;
template class DataSeries<uint32_t>;
template class DataSeries<long long>;
template class DataSeries<float>;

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
