#ifndef BASE_CALLBACK_H_
#define BASE_CALLBACK_H_

#include <functional>
#include <tuple>
#include <type_traits>
#include <utility>

#include "base/thread_context.h"

// Work as an object, to be run later or elsewhere:
//
//   pool.Add(NewCallback(&tracker, &Tracker::Follow, frame_id));
//
// A one-shot closure is run once and then deletes itself; whoever does not run
// it deletes it. A repeatable one stays with its holder. Bound arguments are
// copied.
class Closure {
 public:
  virtual ~Closure() = default;
  virtual bool IsRepeatable() const = 0;
  // Ends the process for a one-shot closure.
  virtual void CheckIsRepeatable() const = 0;
  virtual void Run() = 0;
};

template <typename Argument>
class Callback1 {
 public:
  virtual ~Callback1() = default;
  virtual bool IsRepeatable() const = 0;
  virtual void CheckIsRepeatable() const = 0;
  virtual void Run(Argument argument) = 0;
};

// Reports a one-shot callback, named by its type, that was asked to be
// repeatable.
[[noreturn]] void FailIsRepeatable(const char* type_name);

namespace callback_internal {

// Runs in the context of the thread that made it.
template <typename Function>
class OneShotClosure final : public Closure {
 public:
  explicit OneShotClosure(Function function) : function_(std::move(function)) {}

  bool IsRepeatable() const override { return false; }
  void CheckIsRepeatable() const override { FailIsRepeatable("Closure"); }
  void Run() override {
    {
      ScopedThreadContext scope(context_);
      function_();
    }
    delete this;
  }

 private:
  const ThreadContext context_ = ThreadContext::Current();
  Function function_;
};

class RepeatableClosure final : public Closure {
 public:
  explicit RepeatableClosure(std::function<void()> function)
      : function_(std::move(function)) {}

  bool IsRepeatable() const override { return true; }
  void CheckIsRepeatable() const override {}
  void Run() override { function_(); }

 private:
  const std::function<void()> function_;
};

template <typename Argument>
class RepeatableCallback1 final : public Callback1<Argument> {
 public:
  explicit RepeatableCallback1(std::function<void(Argument)> function)
      : function_(std::move(function)) {}

  bool IsRepeatable() const override { return true; }
  void CheckIsRepeatable() const override {}
  void Run(Argument argument) override {
    function_(std::forward<Argument>(argument));
  }

 private:
  const std::function<void(Argument)> function_;
};

}  // namespace callback_internal

// A one-shot closure that calls a function, NewCallback(&Save, path), or a
// member of an object, NewCallback(&tracker, &Tracker::Follow, frame_id).
template <typename Function, typename... Arguments,
          typename = std::enable_if_t<
              std::is_invocable_v<Function, std::decay_t<Arguments>...>>>
Closure* NewCallback(Function function, Arguments&&... arguments) {
  auto bound = [function = std::move(function),
                arguments = std::make_tuple(
                    std::forward<Arguments>(arguments)...)]() mutable {
    std::apply(std::move(function), std::move(arguments));
  };
  return new callback_internal::OneShotClosure<decltype(bound)>(
      std::move(bound));
}

template <
    typename Object, typename Method, typename... Arguments,
    typename = std::enable_if_t<std::is_member_function_pointer_v<Method>>>
Closure* NewCallback(Object* object, Method method, Arguments&&... arguments) {
  return NewCallback(std::mem_fn(method), object,
                     std::forward<Arguments>(arguments)...);
}

// Repeatable forms, owned by the caller.
inline Closure* NewPermanentCallback(std::function<void()> function) {
  return new callback_internal::RepeatableClosure(std::move(function));
}

template <typename Argument>
Callback1<Argument>* NewPermanentCallback1(
    std::function<void(Argument)> function) {
  return new callback_internal::RepeatableCallback1<Argument>(
      std::move(function));
}

#endif  // BASE_CALLBACK_H_
