// Lets careless hosts loose on the finished library, four at a time.
//
//   careless_host_test path/to/libzenv_quillrun.so [first_seed [num_hosts]]
//
// Fails, and prints the last calls, if they end the process, if one does not
// return, or if the library takes memory without end. A host behaves the same
// whenever it has the same seed.

#include "wireless/android/camera/quillrun/careless_host/careless_host.h"

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <atomic>
#include <chrono>
#include <csignal>
#include <cstdint>
#include <cstdio>
#include <fstream>
#include <new>
#include <string>
#include <thread>

#include "wireless/android/camera/quillrun/careless_host/call_diary.h"

// Stands in for the phone's log.
extern "C" int __android_log_write(int /*priority*/, const char* /*tag*/,
                                   const char* text) {
  using wireless_android_camera::quillrun::CallDiary;
  // Threads of the library have none.
  if (CallDiary::Current() != nullptr) CallDiary::Current()->WriteLog(text);
  return 1;
}

namespace wireless_android_camera {
namespace quillrun {
namespace {

constexpr uint32_t kNumHosts = 400;
constexpr double kMaxSecondsPerCall = 30;
constexpr uint64_t kMaxMemory = uint64_t{3} << 30;

// All film at once.
constexpr uint32_t kNumCameras = 4;
struct Camera {
  std::atomic<uint32_t> seed;
  CarelessHost::Diaries diaries;
};
using Cameras = std::array<Camera, kNumCameras>;

void LetHostsFilm(const char* library, uint32_t first_seed, uint32_t num_hosts,
                  Cameras* cameras) {
  OpenLibrary(library);
  // Hides the library's log, but not what sanitizers write past the stream.
  stderr = freopen("/dev/null", "w", stdout);
  std::atomic<uint32_t> next_host{0};
  std::array<std::thread, kNumCameras> threads;
  for (uint32_t i = 0; i < kNumCameras; ++i) {
    threads[i] = std::thread([&, i] {
      Camera& camera = (*cameras)[i];
      for (uint32_t host = next_host++; host < num_hosts; host = next_host++) {
        camera.seed = first_seed + host;
        CarelessHost(camera.seed, &camera.diaries).Film();
      }
      camera.seed = 0;
    });
  }
  for (std::thread& thread : threads) thread.join();
}

uint64_t MemoryOf(pid_t process) {
  std::ifstream statm("/proc/" + std::to_string(process) + "/statm");
  uint64_t size = 0, resident = 0;
  statm >> size >> resident;
  return resident * sysconf(_SC_PAGESIZE);
}

// Whether the hosts' process does all its work and ends.
bool EndsWell(pid_t process, const Cameras& cameras) {
  int status = 0;
  while (waitpid(process, &status, WNOHANG) == 0) {
    bool is_stuck = false;
    for (const Camera& camera : cameras) {
      for (const CallDiary& diary : camera.diaries) {
        is_stuck |= diary.SecondsInCall() > kMaxSecondsPerCall;
      }
    }
    const uint64_t memory = MemoryOf(process);
    if (is_stuck || memory > kMaxMemory) {
      printf("FAILED: %s\n", is_stuck ? "a call does not return"
                                      : "the library takes too much memory");
      kill(process, SIGABRT);
      waitpid(process, &status, 0);
      return false;
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  }
  if (status == 0) return true;
  printf("FAILED: the hosts' process ended with %s %d\n",
         WIFSIGNALED(status) ? "signal" : "status",
         WIFSIGNALED(status) ? WTERMSIG(status) : WEXITSTATUS(status));
  return false;
}

int Main(int argc, char** argv) {
  if (argc < 2) {
    fprintf(stderr, "usage: %s library [first_seed [num_hosts]]\n", argv[0]);
    return 2;
  }
  const uint32_t first_seed = argc > 2 ? std::stoul(argv[2]) : 1;
  const uint32_t num_hosts =
      argc > 3 ? std::stoul(argv[3]) : (argc > 2 ? 1 : kNumHosts);

  void* const shared = mmap(nullptr, sizeof(Cameras), PROT_READ | PROT_WRITE,
                            MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) return 2;
  auto* const cameras = new (shared) Cameras();
  const pid_t process = fork();
  if (process == 0) {
    LetHostsFilm(argv[1], first_seed, num_hosts, cameras);
    return 0;
  }

  const bool success = EndsWell(process, *cameras);
  uint32_t num_calls = 0;
  for (const Camera& camera : *cameras) {
    for (const CallDiary& diary : camera.diaries) {
      num_calls += diary.num_calls();
      if (success || camera.seed == 0 || diary.num_calls() == 0) continue;
      printf("\nThe last calls of %s, seed %u:\n",
             &diary == &camera.diaries[0] ? "a host" : "its second thread",
             camera.seed.load());
      diary.Print(stdout);
    }
  }
  printf("%u calls\n", num_calls);
  return success ? 0 : 1;
}

}  // namespace
}  // namespace quillrun
}  // namespace wireless_android_camera

int main(int argc, char** argv) {
  return wireless_android_camera::quillrun::Main(argc, argv);
}
