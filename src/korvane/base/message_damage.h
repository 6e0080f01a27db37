#ifndef KORVANE_BASE_MESSAGE_DAMAGE_H_
#define KORVANE_BASE_MESSAGE_DAMAGE_H_

#include <random>

#include "google/protobuf/message.h"

namespace base {

// Changes one value anywhere in a message, so that it is still valid in form,
// but no longer in content: a number becomes one at which things tend to break,
// a text, list or message gets lost or twice as long.
//
//   std::mt19937 random = DamageSeed();
//   for (int i = 0; i < 100; ++i) {
//     proto::Graph damaged = graph;
//     DamageMessage(&random, &damaged);
//     Load(damaged);
//   }
void DamageMessage(std::mt19937* random, google::protobuf::Message* message);

// The same damage in each test run, and always another one with
// --gtest_shuffle --gtest_repeat=1000.
std::mt19937 DamageSeed();

}  // namespace base

#endif  // KORVANE_BASE_MESSAGE_DAMAGE_H_
