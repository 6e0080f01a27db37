/*
 * Stands in for device drivers by overriding DeviceNodes. Opening a registered path calls its
 * function and ties the file it returns to a real descriptor of a file in memory; later calls look
 * the simulated file up by that descriptor's inode, and whatever is not found goes to the system.
 * One mutex guards the tables, but is released before a simulated file or a test's function is
 * called, so these may call back in.
 */
#include "platform/simulated_device_node.h"

#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <map>
#include <mutex>
#include <utility>

#include "absl/base/internal/raw_logging.h"
#include "platform/device_node.h"

namespace platform {
namespace {

// Files are found by their inode, which copies of a descriptor share.
using FileId = std::pair<dev_t, ino_t>;

FileId IdOf(int fd) {
  struct stat status;
  return fstat(fd, &status) == 0 ? FileId(status.st_dev, status.st_ino)
                                 : FileId();
}

class SimulatedDeviceNodes : public DeviceNodes {
 public:
  // Created and installed on first use, by whichever node or file comes first. Never destroyed,
  // since calls may arrive until the process ends.
  static SimulatedDeviceNodes& Instance() {
    static SimulatedDeviceNodes* const nodes = [] {
      auto* const result = new SimulatedDeviceNodes;
      SetDeviceNodes(result);
      return result;
    }();
    return *nodes;
  }

  void Add(const std::string& path, SimulatedDeviceNode::OpenFunction open) {
    std::lock_guard<std::mutex> lock(mutex_);
    // emplace() refuses a path that is taken; the check then aborts with that path.
    ABSL_RAW_CHECK(nodes_.emplace(path, std::move(open)).second, path.c_str());
  }

  void Remove(const std::string& path) {
    std::lock_guard<std::mutex> lock(mutex_);
    nodes_.erase(path);
  }

  int AddFile(std::shared_ptr<SimulatedFile> file, size_t size) {
    // A real descriptor has a number that no other open file uses, and lets dup() and mmap work
    // without any simulation.
    const int fd = memfd_create("simulated_device_node", MFD_CLOEXEC);
    if (fd < 0) return -1;
    if (ftruncate(fd, static_cast<off_t>(size)) != 0) {
      close(fd);
      return -1;
    }
    std::lock_guard<std::mutex> lock(mutex_);
    files_[IdOf(fd)] = std::move(file);
    return fd;
  }

  int CountFiles() {
    std::lock_guard<std::mutex> lock(mutex_);
    return static_cast<int>(files_.size());
  }

  bool Exists(const char* path) override {
    return FindNode(path) != nullptr || DeviceNodes::Exists(path);
  }

  int Open(const char* path, int flags) override {
    // A copy, so the function can run without the lock and even if the node is removed meanwhile.
    const SimulatedDeviceNode::OpenFunction open = FindNode(path);
    if (open == nullptr) return DeviceNodes::Open(path, flags);
    std::shared_ptr<SimulatedFile> file = open(flags);
    return file == nullptr ? -1 : AddFile(std::move(file), 0);
  }

  int Close(int fd) override {
    // Comes first, while fstat can still tell the inode of fd.
    CloseFile(fd);
    return DeviceNodes::Close(fd);
  }

  int Replace(int fd, int by_fd) override {
    // fd needs no new entry: after dup3 it shares the inode of by_fd, and so also the simulated
    // file if by_fd has one.
    CloseFile(fd);
    return DeviceNodes::Replace(fd, by_fd);
  }

  int Ioctl(int fd, uint32_t request, uintptr_t argument) override {
    // Holding a share keeps the file alive through the call, even if another thread closes the
    // descriptor meanwhile.
    const std::shared_ptr<SimulatedFile> file = FindFile(fd);
    if (file == nullptr) return DeviceNodes::Ioctl(fd, request, argument);
    const int answer = file->Ioctl(request, argument);
    // The spoiling function may make calls that change errno, so the driver's value is put back
    // afterwards.
    const int error = errno;
    if (const auto spoil = GetSpoil()) spoil(request, argument);
    errno = error;
    return answer;
  }

  void SetSpoil(SpoiledAnswers::SpoilFunction spoil) {
    std::lock_guard<std::mutex> lock(mutex_);
    spoil_ = std::move(spoil);
  }

  ssize_t Read(int fd, void* data, size_t size) override {
    const std::shared_ptr<SimulatedFile> file = FindFile(fd);
    return file != nullptr ? file->Read(data, size)
                           : DeviceNodes::Read(fd, data, size);
  }

  ssize_t Write(int fd, const void* data, size_t size) override {
    const std::shared_ptr<SimulatedFile> file = FindFile(fd);
    return file != nullptr ? file->Write(data, size)
                           : DeviceNodes::Write(fd, data, size);
  }

 private:
  // Erases the entry under the lock but calls Close() outside it, so that Close() may wait for
  // threads whose calls need the lock. A copy closed later finds no entry, and only the system's
  // close remains.
  void CloseFile(int fd) {
    std::shared_ptr<SimulatedFile> file;
    {
      std::lock_guard<std::mutex> lock(mutex_);
      const auto found = files_.find(IdOf(fd));
      if (found == files_.end()) return;
      file = std::move(found->second);
      files_.erase(found);
    }
    file->Close();
  }

  SimulatedDeviceNode::OpenFunction FindNode(const char* path) {
    std::lock_guard<std::mutex> lock(mutex_);
    const auto found = nodes_.find(path);
    // nullptr becomes an empty function, which the callers compare with nullptr.
    return found != nodes_.end() ? found->second : nullptr;
  }

  SpoiledAnswers::SpoilFunction GetSpoil() {
    std::lock_guard<std::mutex> lock(mutex_);
    return spoil_;
  }

  std::shared_ptr<SimulatedFile> FindFile(int fd) {
    std::lock_guard<std::mutex> lock(mutex_);
    const auto found = files_.find(IdOf(fd));
    return found != files_.end() ? found->second : nullptr;
  }

  // Guards the three members below.
  std::mutex mutex_;
  std::map<std::string, SimulatedDeviceNode::OpenFunction> nodes_;
  // An entry goes with the first Close() or Replace() of any copy, not with the last.
  std::map<FileId, std::shared_ptr<SimulatedFile>> files_;
  SpoiledAnswers::SpoilFunction spoil_;
};

}  // namespace

SimulatedDeviceNode::SimulatedDeviceNode(std::string path, OpenFunction open)
    : path_(std::move(path)) {
  SimulatedDeviceNodes::Instance().Add(path_, std::move(open));
}

SimulatedDeviceNode::~SimulatedDeviceNode() {
  SimulatedDeviceNodes::Instance().Remove(path_);
}

SpoiledAnswers::SpoiledAnswers(SpoilFunction spoil) {
  SimulatedDeviceNodes::Instance().SetSpoil(std::move(spoil));
}

SpoiledAnswers::~SpoiledAnswers() {
  SimulatedDeviceNodes::Instance().SetSpoil(nullptr);
}

int OpenSimulatedFile(std::shared_ptr<SimulatedFile> file, size_t size) {
  return SimulatedDeviceNodes::Instance().AddFile(std::move(file), size);
}

int CountOpenSimulatedFiles() {
  return SimulatedDeviceNodes::Instance().CountFiles();
}

}  // namespace platform
