#ifndef WIRELESS_ANDROID_CAMERA_COMMON_DATA_SERIES_BASE_H_
#define WIRELESS_ANDROID_CAMERA_COMMON_DATA_SERIES_BASE_H_

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "absl/base/thread_annotations.h"
#include "absl/synchronization/mutex.h"
#include "wireless/android/camera/common/memory_wrapper.h"

namespace wireless_android_camera {
namespace common {

class DataSeriesBase;

// A number that describes the elements of a series, such as their "width".
struct alignas(8) SideValue {
  uint32_t value = 0;
  uint32_t unused = 0;
};

// The operations of a data series for callers that do not know its element
// type, and for series that share one storage. Each function takes the
// interface it is called through:
//
//   DataInterface* const frames = series->GetDataInterface();
//   frames->release_before(frames, frame_id);
struct DataInterface {
  // The element of an id, or null if it holds none.
  void* (*read)(DataInterface* self, int64_t id);
  // The same, but gives the id an element first. Null for ids that a fixed ring
  // has left behind.
  void* (*write)(DataInterface* self, int64_t id);
  // Makes the caller's element that of the id. Null takes the element away.
  void (*bind)(DataInterface* self, int64_t id, void* element);

  // Follows connections to the interface that holds the data, or takes at most
  // `max_steps` - 1 of them, if that is not 0.
  DataInterface* (*canonicalize)(DataInterface* self, uint32_t max_steps);
  // Remembers (forgets) that `field` leads here and gets `own` back in the end.
  void (*add_connected_decendent)(DataInterface* self, DataInterface** field,
                                  DataInterface* own);
  void (*remove_connected_decendent)(DataInterface* self,
                                     DataInterface** field);
  // Lets the series, and those connected to it, work on the storage of `other`,
  // which must have the same element type. What they held rests meanwhile.
  void (*connect)(DataInterface* self, DataInterface* other);

  // Gives up all ids up to and including this one.
  void (*release_before)(DataInterface* self, int64_t id);

  uint32_t (*get_stream_id)(DataInterface* self);
  void (*set_stream_id)(DataInterface* self, uint32_t stream_id);

  // The newest id that is complete, at first -1. It only goes down where the
  // series begins anew.
  int64_t (*get_ready_id)(DataInterface* self);
  void (*set_ready_id)(DataInterface* self, int64_t id);

  // A value that was never set is 0.
  SideValue (*get_side_info)(DataInterface* self, const std::string& key);
  void (*set_side_info)(DataInterface* self, const std::string& key,
                        const SideValue* value);

  // The ids in the ring run from the base id to base id + size - 1.
  uint32_t (*get_size)(DataInterface* self);
  int64_t (*get_base_id)(DataInterface* self);

  // The number of elements that the series owns. It only grows, and not at all
  // in a fixed series. 0 asks for one more unless one is free.
  uint32_t (*get_capacity)(DataInterface* self);
  void (*set_capacity)(DataInterface* self, uint32_t capacity);

  const char* type_name;  // Of the elements.
  DataSeriesBase* storage;
};

// A data series without its element type (see DataSeries). Nodes keep their
// ports and metadata under this type.
class DataSeriesBase {
 public:
  DataSeriesBase(const DataSeriesBase&) = delete;
  DataSeriesBase& operator=(const DataSeriesBase&) = delete;
  virtual ~DataSeriesBase();

  // The interface the series works through; another one's while connected.
  DataInterface* GetDataInterface() const { return data_interface_; }

  // The type of the scalars (see ElementTypeCode) and how many an element has.
  // Only lists of variable length need the id; 0 if it holds none.
  virtual int32_t GetTypeCode() const = 0;
  virtual uint32_t GetCount(int64_t id) const = 0;
  virtual bool HasVariableCount() const = 0;

  // Copies `count` values of the given type into the element of an id, from its
  // scalar `offset` on, and back. Values that do not fit are left out; a list
  // of variable length is cut or extended to offset + count instead. False,
  // with the reason in the log, if nothing could be copied.
  virtual bool WriteData(const void* source, int32_t source_type,
                         uint32_t count, uint32_t offset, int64_t id) = 0;
  virtual bool ReadData(void* destination, int32_t destination_type,
                        uint32_t count, uint32_t offset, int64_t id) const = 0;

  // Lets other ids follow: the element of `last_id` gets `new_last_id`, those
  // before it go along, and what came after it is given up. It is all complete.
  void Renumber(int64_t last_id, int64_t new_last_id);

  uint32_t GetSideInfo(const std::string& key) const;
  void SetSideInfo(const std::string& key, uint32_t value);

 protected:
  // A growing ring. `own_interface` needs no storage yet.
  explicit DataSeriesBase(const DataInterface& own_interface);

  // Ends the growth: from now on, the ring has `size` ids.
  void FixSize(uint32_t size);

  // The element of an id or, if it holds none, the last one before it. Null if
  // there is none.
  const void* FindLatestElement(int64_t id) const;

  // What the entries of a DataInterface do to the storage behind it.
  void* ReadElement(int64_t id);
  void* WriteElement(int64_t id);
  void BindElement(int64_t id, void* element);
  DataInterface* Canonicalize(uint32_t max_steps);
  void AddConnectedDecendent(DataInterface** field, DataInterface* own);
  void RemoveConnectedDecendent(DataInterface** field);
  void Connect(DataInterface* other);
  void ReleaseBefore(int64_t id);
  uint32_t StreamId();
  void SetStreamId(uint32_t stream_id);
  int64_t ReadyId();
  void SetReadyId(int64_t id);
  SideValue ReadSideInfo(const std::string& key);
  void WriteSideInfo(const std::string& key, const SideValue* value);
  uint32_t Size();
  int64_t BaseId();
  uint32_t Capacity();
  void SetCapacity(uint32_t capacity);

 private:
  enum SizePolicy : uint32_t {
    kDynamicSize = 0,  // The ring grows to reach any written id.
    kFixedSize = 1,    // The ring moves on and drops the oldest ids.
  };

  struct Slot {
    void* data = nullptr;
    bool owned = false;  // From free_data_pool_, not bound by a caller.
  };

  // Appends `count` new elements to `pool` and returns their memory.
  virtual std::unique_ptr<DynamicMemoryWrapper> MakeElements(
      uint32_t count, std::deque<void*>* pool) = 0;
  // Readies an element for its next id. Returns the memory that it got for
  // that, if any.
  virtual std::unique_ptr<DynamicMemoryWrapper> PrepareElement(
      void* element) = 0;

  Slot* Reach(int64_t id) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  bool MoveRing(int64_t id) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  bool GrowRing(int64_t id) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void GiveUpNewest() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void GiveUpOldest() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void* TakeElement() ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void GrowPool(uint32_t capacity) ABSL_EXCLUSIVE_LOCKS_REQUIRED(mutex_);
  void Disconnect();

  DataInterface own_interface_;
  DataInterface* data_interface_ = &own_interface_;

  absl::Mutex mutex_;  // Taken before side_info_mutex_.
  SizePolicy size_policy_ ABSL_GUARDED_BY(mutex_) = kDynamicSize;
  int64_t base_id_ ABSL_GUARDED_BY(mutex_) = 0;
  int64_t ready_id_ ABSL_GUARDED_BY(mutex_) = -1;
  uint32_t capacity_ ABSL_GUARDED_BY(mutex_) = 0;
  std::deque<Slot> slots_ ABSL_GUARDED_BY(mutex_);  // From base_id_ on.
  // Owned elements that no slot holds.
  std::deque<void*> free_data_pool_ ABSL_GUARDED_BY(mutex_);
  std::vector<std::unique_ptr<DynamicMemoryWrapper>> memory_
      ABSL_GUARDED_BY(mutex_);

  absl::Mutex side_info_mutex_;
  std::unordered_map<std::string, SideValue> side_info_
      ABSL_GUARDED_BY(side_info_mutex_);

  // Not guarded: set up before threads meet.
  uint32_t stream_id_ = 0;
  // The series that work on this storage: where each keeps its interface, and
  // its own one, which it gets back when this series ends.
  std::unordered_map<DataInterface**, DataInterface*> connected_decendents_;
};

}  // namespace common
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_COMMON_DATA_SERIES_BASE_H_
