/*
 * Keeps the elements of a moving window of ids in a deque of slots, where slot 0 belongs to
 * base_id_, and recycles them through a pool. A write reaches its slot by moving a fixed ring or
 * extending a growing one, then takes an element from the front of the pool; ids that are given up
 * return theirs to the back. A connected series leaves its own storage alone and points
 * data_interface_ at another's, whose list of descendants lets it hand those pointers back. The
 * ring is guarded by mutex_, side values by a second lock, connections by none.
 */
#include "wireless/android/camera/common/data_series_base.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <unordered_set>
#include <utility>

#include "base/check.h"
#include "base/log.h"

namespace wireless_android_camera {
namespace common {
namespace {

// A growing ring has a slot for every id between its ends. The host chooses the
// ids, and a stray one must not claim all memory.
constexpr uint64_t kMaxGrowingRingSize = 1 << 20;

// Of two ids in order. It may exceed the range of an int64_t.
uint64_t Distance(int64_t from, int64_t to) {
  // Unsigned subtraction wraps instead of overflowing, so even the lowest and the highest id give
  // the right result, 2^64 - 1. With `from` above `to`, the result would be a huge number, so
  // callers compare the ids first.
  return static_cast<uint64_t>(to) - static_cast<uint64_t>(from);
}

}  // namespace

DataSeriesBase::DataSeriesBase(const DataInterface& own_interface)
    : own_interface_(own_interface) {
  own_interface_.storage = this;
}

DataSeriesBase::~DataSeriesBase() {
  // Leaves the other storage first, so that it keeps no pointer to the data_interface_ that is
  // about to end.
  Disconnect();
  for (const auto& [field, own] : connected_decendents_) *field = own;
}

void DataSeriesBase::Renumber(int64_t last_id, int64_t new_last_id) {
  DataSeriesBase* const storage = data_interface_->storage;
  absl::MutexLock lock(&storage->mutex_);
  // For ids 6 to 8 and a last_id of 7, two slots stay. With a new_last_id of -1, the base then
  // moves from 6 to -2.
  const int64_t num_left =
      std::max<int64_t>(last_id + 1 - storage->base_id_, 0);
  while (storage->slots_.size() > static_cast<uint64_t>(num_left)) {
    storage->GiveUpNewest();
  }
  storage->base_id_ += new_last_id - last_id;
  // Set directly, since SetReadyId could not lower it.
  storage->ready_id_ = new_last_id;
}

uint32_t DataSeriesBase::GetSideInfo(const std::string& key) const {
  return data_interface_->get_side_info(data_interface_, key).value;
}

void DataSeriesBase::SetSideInfo(const std::string& key, uint32_t value) {
  const SideValue side_value = {value};
  data_interface_->set_side_info(data_interface_, key, &side_value);
}

void DataSeriesBase::FixSize(uint32_t size) {
  CHECK_GT(size, 0u);
  absl::MutexLock lock(&mutex_);
  // A fixed ring takes no further elements later, so the pool is filled here. MakeElements is pure
  // virtual in this class, so only a derived constructor or later code can call this.
  GrowPool(size);
  size_policy_ = kFixedSize;
  slots_.resize(size);
}

const void* DataSeriesBase::FindLatestElement(int64_t id) const {
  DataSeriesBase* const storage = data_interface_->storage;
  absl::MutexLock lock(&storage->mutex_);
  if (id < storage->base_id_) return nullptr;
  const uint64_t position = Distance(storage->base_id_, id);
  const size_t size = storage->slots_.size();
  // An id past the end starts the search at the last slot. In an empty ring nothing is left to
  // search.
  size_t num_left = position < size ? position + 1 : size;
  while (num_left > 0) {
    const void* const element = storage->slots_[--num_left].data;
    if (element != nullptr) return element;
  }
  return nullptr;
}

void* DataSeriesBase::ReadElement(int64_t id) {
  absl::MutexLock lock(&mutex_);
  if (id < base_id_) return nullptr;
  const uint64_t position = Distance(base_id_, id);
  return position < slots_.size() ? slots_[position].data : nullptr;
}

void* DataSeriesBase::WriteElement(int64_t id) {
  absl::MutexLock lock(&mutex_);
  if (id < base_id_) {
    LOG(ERROR) << "Write to DataSeries with out of bound pos: " << id;
    // A growing ring goes on after the complaint and extends downwards.
    if (size_policy_ == kFixedSize) return nullptr;
  }
  Slot* const slot = Reach(id);
  if (slot == nullptr) return nullptr;
  // Holds for a slot that was never written and for one whose element was taken away by binding
  // null. A bound element is returned as it is.
  if (slot->data == nullptr) *slot = {TakeElement(), true};
  return slot->data;
}

void DataSeriesBase::BindElement(int64_t id, void* element) {
  absl::MutexLock lock(&mutex_);
  if (id < base_id_) {
    LOG(ERROR) << "Bind to DataSeries with out of bound pos: " << id;
    return;
  }
  Slot* const slot = Reach(id);
  if (slot == nullptr) return;
  // The series' own element goes back to the pool; a caller's element that was bound before is
  // merely forgotten.
  if (slot->owned) free_data_pool_.push_back(slot->data);
  *slot = {element, false};
}

DataInterface* DataSeriesBase::Canonicalize(uint32_t max_steps) {
  std::unordered_set<DataInterface*> visited;
  DataInterface* current = &own_interface_;
  // Counting from 1 makes a limit of 2 follow one connection and a limit of 1 none.
  for (uint32_t step = 1; max_steps == 0 || step < max_steps; ++step) {
    if (!visited.insert(current).second) {
      if (max_steps == 0) {
        LOG(ERROR) << "DataSeries<" << current->type_name
                   << ">::Canonicalize Failed. Cycle detected.";
      }
      break;
    }
    // An equal function means an equal element type, so the connection can be read directly.
    // Otherwise the interface's own function takes the single step.
    DataInterface* const next =
        current->canonicalize == own_interface_.canonicalize
            ? current->storage->data_interface_
            : current->canonicalize(current, 2);
    if (next == current) break;
    current = next;
  }
  return current;
}

void DataSeriesBase::AddConnectedDecendent(DataInterface** field,
                                           DataInterface* own) {
  connected_decendents_[field] = own;
}

void DataSeriesBase::RemoveConnectedDecendent(DataInterface** field) {
  connected_decendents_.erase(field);
}

void DataSeriesBase::Connect(DataInterface* other) {
  if (other == &own_interface_) return;
  if (std::strcmp(own_interface_.type_name, other->type_name) != 0) {
    LOG(ERROR) << "DataSeries<" << own_interface_.type_name
               << "> cannot connect to DataSeries<" << other->type_name << ">";
    return;
  }
  Disconnect();
  // Emptying the list matters: this series must not reset those fields when it ends, because the
  // new storage is now in charge of them.
  auto decendents = std::exchange(connected_decendents_, {});
  decendents[&data_interface_] = &own_interface_;
  for (const auto& [field, own] : decendents) {
    *field = other;
    other->add_connected_decendent(other, field, own);
  }
}

void DataSeriesBase::Disconnect() {
  if (data_interface_ == &own_interface_) return;
  data_interface_->remove_connected_decendent(data_interface_,
                                              &data_interface_);
  data_interface_ = &own_interface_;
}

void DataSeriesBase::ReleaseBefore(int64_t id) {
  absl::MutexLock lock(&mutex_);
  while (!slots_.empty() && base_id_ <= id) GiveUpOldest();
}

uint32_t DataSeriesBase::StreamId() { return stream_id_; }

void DataSeriesBase::SetStreamId(uint32_t stream_id) { stream_id_ = stream_id; }

int64_t DataSeriesBase::ReadyId() {
  absl::MutexLock lock(&mutex_);
  return ready_id_;
}

void DataSeriesBase::SetReadyId(int64_t id) {
  absl::MutexLock lock(&mutex_);
  ready_id_ = std::max(ready_id_, id);
}

SideValue DataSeriesBase::ReadSideInfo(const std::string& key) {
  absl::MutexLock lock(&side_info_mutex_);
  // A key that was never set is inserted here with 0, so even reading changes the map.
  return side_info_[key];
}

void DataSeriesBase::WriteSideInfo(const std::string& key,
                                   const SideValue* value) {
  absl::MutexLock lock(&side_info_mutex_);
  side_info_[key] = *value;
}

uint32_t DataSeriesBase::Size() {
  absl::MutexLock lock(&mutex_);
  return slots_.size();
}

int64_t DataSeriesBase::BaseId() {
  absl::MutexLock lock(&mutex_);
  return base_id_;
}

uint32_t DataSeriesBase::Capacity() {
  absl::MutexLock lock(&mutex_);
  return capacity_;
}

void DataSeriesBase::SetCapacity(uint32_t capacity) {
  absl::MutexLock lock(&mutex_);
  if (size_policy_ == kFixedSize) {
    LOG(ERROR) << "Call SetCapacity for DataSeries with fixed size policy.";
    return;
  }
  GrowPool(capacity);
}

// Makes the ring cover the id and returns its slot; null if it cannot.
DataSeriesBase::Slot* DataSeriesBase::Reach(int64_t id) {
  const bool reached = size_policy_ == kFixedSize ? MoveRing(id) : GrowRing(id);
  if (!reached) {
    LOG(ERROR) << "DataSeries cannot reach pos: " << id;
    return nullptr;
  }
  // Reaching the id has put its distance within slots_. The pointer holds only until the ring
  // changes, so callers keep the lock while they use it.
  return &slots_[Distance(base_id_, id)];
}

bool DataSeriesBase::MoveRing(int64_t id) {
  // No id follows the last one, so the ring could never leave it.
  if (id == std::numeric_limits<int64_t>::max()) return false;
  if (Distance(base_id_, id) < slots_.size()) return true;
  // The full size, since releases may have left fewer slots. With only id 7 left of three,
  // reaching 8 keeps 7 and gives the ring 7 to 9; reaching 12 gives up all of these and leaves 10
  // to 12.
  const int64_t size = capacity_;
  while (!slots_.empty() && id - base_id_ >= size) GiveUpOldest();
  // After a long jump the loop ends with an empty ring, and the base skips the rest of the way at
  // once.
  base_id_ = std::max(base_id_, id - size + 1);
  slots_.resize(size);
  return true;
}

bool DataSeriesBase::GrowRing(int64_t id) {
  if (id < base_id_) {
    const uint64_t missing = Distance(id, base_id_);
    // The ring never exceeds the limit, so the subtraction cannot wrap. A refusal leaves the ring
    // as it was.
    if (missing > kMaxGrowingRingSize - slots_.size()) return false;
    slots_.insert(slots_.begin(), missing, Slot());
    base_id_ = id;
    return true;
  }
  const uint64_t position = Distance(base_id_, id);
  if (position >= kMaxGrowingRingSize) return false;
  if (position >= slots_.size()) slots_.resize(position + 1);
  return true;
}

void DataSeriesBase::GiveUpNewest() {
  const Slot& newest = slots_.back();
  if (newest.owned) free_data_pool_.push_back(newest.data);
  slots_.pop_back();
}

void DataSeriesBase::GiveUpOldest() {
  const Slot& oldest = slots_.front();
  if (oldest.owned) free_data_pool_.push_back(oldest.data);
  slots_.pop_front();
  ++base_id_;
}

void* DataSeriesBase::TakeElement() {
  // Makes one more element if none is free. In a fixed ring the slot being filled owns none, so at
  // least one of the capacity_ elements must be in the pool.
  if (size_policy_ == kDynamicSize) GrowPool(0);
  CHECK(!free_data_pool_.empty())
      << "DataSeries internal error: free_data_pool_ becomes empty.";
  void* const element = free_data_pool_.front();
  free_data_pool_.pop_front();
  std::unique_ptr<DynamicMemoryWrapper> memory = PrepareElement(element);
  // Memory that an element gets on its way to an id is kept as long as the series, like the
  // element itself.
  if (memory != nullptr) memory_.push_back(std::move(memory));
  return element;
}

void DataSeriesBase::GrowPool(uint32_t capacity) {
  // With a free element, a request for 0 stays 0 and ends at the next line.
  if (capacity == 0 && free_data_pool_.empty()) capacity = capacity_ + 1;
  if (capacity <= capacity_) return;
  memory_.push_back(MakeElements(capacity - capacity_, &free_data_pool_));
  capacity_ = capacity;
}

}  // namespace common
}  // namespace wireless_android_camera
