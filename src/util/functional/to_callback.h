#ifndef UTIL_FUNCTIONAL_TO_CALLBACK_H_
#define UTIL_FUNCTIONAL_TO_CALLBACK_H_

#include <functional>

#include "base/callback.h"

namespace util::functional {

// Turns a function into a one-shot closure that runs in the context of the
// thread that called ToCallback:
//
//   Closure* closure = ToCallback([=] { Track(frame); });
//
// An empty function gives null. Converting one ToCallback twice ends the
// process.
class ToCallback {
 public:
  explicit ToCallback(std::function<void()> function);
  operator Closure*();

 private:
  const ThreadContext context_ = ThreadContext::Current();
  std::function<void()> function_;
  bool bound_ = false;
};

}  // namespace util::functional

#endif  // UTIL_FUNCTIONAL_TO_CALLBACK_H_
