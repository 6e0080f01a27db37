#ifndef BASE_ZENVOINIT_H_
#define BASE_ZENVOINIT_H_

#include <string>
#include <vector>

#include "absl/base/call_once.h"

// Set-up that a unit declares at load and leaves to the process to run:
//
//   void ApplyLogLevels() { ... }
//   REGISTER_MODULE_INITIALIZER(logging, &ApplyLogLevels);
//
// A start routine, or another initialiser that builds on this one, then says
//
//   REQUIRE_MODULE_INITIALIZED(logging);
//
// This library itself runs none.

#define REGISTER_MODULE_INITIALIZER(name, function)                        \
  static ZenvoInitializer zenvo_initializer_module_##name("module", #name, \
                                                          function)

#define REQUIRE_MODULE_INITIALIZED(name) \
  ZenvoInitializer::Require("module", #name)

// One initialiser of a type. A static object: its registration has no end.
// Two of one type and name end the process.
class ZenvoInitializer {
 public:
  ZenvoInitializer(const std::string& type, const std::string& name,
                   void (*function)());
  ZenvoInitializer(const ZenvoInitializer&) = delete;
  ZenvoInitializer& operator=(const ZenvoInitializer&) = delete;

  // Runs an initialiser unless that has been done. Returns when it has run.
  static void Require(const std::string& type, const std::string& name);

  static std::vector<std::string> Names(const std::string& type);
  static bool HasAnyRun(const std::string& type);

 private:
  void Register();

  const std::string type_;
  const std::string name_;
  void (*const function_)();
  absl::once_flag run_;
};

#endif  // BASE_ZENVOINIT_H_
