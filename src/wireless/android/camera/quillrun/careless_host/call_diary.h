#ifndef WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_CALL_DIARY_H_
#define WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_CALL_DIARY_H_

#include <atomic>
#include <cstdint>
#include <cstdio>
#include <sstream>
#include <string>
#include <type_traits>

// Calls a function of the finished library and notes that in the thread's
// diary:
//
//   Node* const node = NOTED_CALL(QuillNodeCreate, 1);
#define NOTED_CALL(function, ...)                                            \
  NotedCall(                                                                 \
      #function,                                                             \
      [] {                                                                   \
        static const auto found =                                            \
            reinterpret_cast<decltype(&function)>(FindInLibrary(#function)); \
        return found;                                                        \
      }(),                                                                   \
      __VA_ARGS__)

namespace wireless_android_camera {
namespace quillrun {

// The last calls of one thread, with what the library logged meanwhile. Lies in
// memory that another process shares, which can read it when a call has ended
// this one, or never returns.
class CallDiary {
 public:
  // Of this thread, which must have one when it calls the library.
  static CallDiary* Current();
  static void SetCurrent(CallDiary* diary);

  void Write(const std::string& line);
  void WriteLog(const char* text);
  void BeginCall(const std::string& call);
  void EndCall();

  void Print(FILE* file) const;

  // Whether the last call logged anything.
  bool has_logged() const { return has_logged_; }
  uint32_t num_calls() const { return num_calls_; }
  // 0 between calls.
  double SecondsInCall() const;

 private:
  static constexpr uint32_t kNumLines = 60;
  static constexpr uint32_t kLineSize = 400;

  std::atomic<uint32_t> num_calls_{0};
  std::atomic<int64_t> call_start_ns_{0};
  bool has_logged_ = false;
  std::atomic<uint32_t> num_lines_{0};  // Of which the last are kept.
  char lines_[kNumLines][kLineSize] = {};
};

// Both end the process if there is no such thing.
void OpenLibrary(const char* path);
void* FindInLibrary(const char* function);

template <typename Result, typename... Parameters, typename... Arguments>
Result NotedCall(const char* name, Result (*function)(Parameters...),
                 const Arguments&... arguments) {
  std::ostringstream call;
  const char* separator = "(";
  const auto print = [&](const auto& argument) {
    call << separator;
    separator = ", ";
    if constexpr (std::is_convertible_v<decltype(argument), const char*>) {
      const char* const text = argument;
      call << (text == nullptr ? "null" : text);
    } else {
      call << argument;
    }
  };
  call << name;
  (print(arguments), ...);
  CallDiary* const diary = CallDiary::Current();
  diary->BeginCall(call.str() + ")");
  // Also when the function returns nothing.
  struct End {
    ~End() { diary->EndCall(); }
    CallDiary* diary;
  } end{diary};
  return function(arguments...);
}

}  // namespace quillrun
}  // namespace wireless_android_camera

#endif  // WIRELESS_ANDROID_CAMERA_QUILLRUN_CARELESS_HOST_CALL_DIARY_H_
