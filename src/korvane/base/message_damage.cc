/*
 * Damages one randomly chosen value of a protobuf message through reflection, without knowing the
 * message's type. DamageMessage first lists the places of all set values, nested ones included,
 * then picks a field and one of its places. Depending on the kind of value and on chance, it
 * changes the list around the value, clears the field or replaces the value. All these choices
 * draw from the caller's generator.
 */
#include "korvane/base/message_damage.h"

#include <cstdint>
#include <iterator>
#include <limits>
#include <map>
#include <string>
#include <vector>

#include "google/protobuf/descriptor.h"
#include "gtest/gtest.h"

namespace base {
namespace {

using google::protobuf::FieldDescriptor;
using google::protobuf::Message;
using google::protobuf::Reflection;

// A value in a message: one of a list, or a single one, whose index is -1.
struct Place {
  Message* message;
  const FieldDescriptor* field;
  int index;
};

// ListFields reports only what is set, so unset fields are never damaged. A nested message is a
// place itself, besides the values inside it. The pointers lead into the message and may dangle
// once it changes, so a list of places serves for one change only.
void CollectPlaces(Message* message, std::vector<Place>* places) {
  const Reflection& reflection = *message->GetReflection();
  std::vector<const FieldDescriptor*> fields;
  reflection.ListFields(*message, &fields);
  for (const FieldDescriptor* field : fields) {
    const bool is_message =
        field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE;
    if (!field->is_repeated()) {
      places->push_back({message, field, -1});
      if (is_message) {
        CollectPlaces(reflection.MutableMessage(message, field), places);
      }
      continue;
    }
    for (int i = 0; i < reflection.FieldSize(*message, field); ++i) {
      places->push_back({message, field, i});
      if (is_message) {
        CollectPlaces(reflection.MutableRepeatedMessage(message, field, i),
                      places);
      }
    }
  }
}

// For 5 the choices include 6, 4, -5 and 5120. The setter narrows the result to the field's type,
// so -1 in a uint32 field becomes 4294967295.
int64_t DamageNumber(std::mt19937* random, int64_t number) {
  constexpr int64_t kMax = std::numeric_limits<int32_t>::max();
  const int64_t choices[] = {
      0,       1,    -1,        number + 1,    number - 1,
      -number, kMax, -kMax - 1, number * 1024, 7};
  return choices[(*random)() % std::size(choices)];
}

void DamageList(std::mt19937* random, const Place& place) {
  const Reflection& reflection = *place.message->GetReflection();
  const int last = reflection.FieldSize(*place.message, place.field) - 1;
  if ((*random)() % 2 == 0) {
    // Reflection removes only the last element, so the chosen one trades places with it first:
    // removing the first of {a, b, c} leaves {c, b}.
    reflection.SwapElements(place.message, place.field, place.index, last);
    reflection.RemoveLast(place.message, place.field);
  } else if (place.field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE) {
    Message* const twin = reflection.AddMessage(place.message, place.field);
    twin->CopyFrom(reflection.GetRepeatedMessage(*place.message, place.field,
                                                 place.index));
  } else {
    // Reorders instead: {1, 2, 3} becomes {3, 2, 1}, and a list of one stays as it is.
    reflection.SwapElements(place.message, place.field, 0, last);
  }
}

// Sets a value, in a list or alone.
#define SET_VALUE(Type, value)                                                \
  (place.index < 0 ? reflection.Set##Type(place.message, place.field, value)  \
                   : reflection.SetRepeated##Type(place.message, place.field, \
                                                  place.index, value))
#define GET_VALUE(Type)                                                        \
  (place.index < 0 ? reflection.Get##Type(*place.message, place.field)         \
                   : reflection.GetRepeated##Type(*place.message, place.field, \
                                                  place.index))
// The detour through int64_t drops the fraction of a float or double: 2.75 counts as 2.
#define DAMAGE_NUMBER(Type) \
  SET_VALUE(Type, DamageNumber(random, static_cast<int64_t>(GET_VALUE(Type))))

void DamageValue(std::mt19937* random, const Place& place) {
  const Reflection& reflection = *place.message->GetReflection();
  switch (place.field->cpp_type()) {
    case FieldDescriptor::CPPTYPE_INT32:
      DAMAGE_NUMBER(Int32);
      break;
    case FieldDescriptor::CPPTYPE_INT64:
      DAMAGE_NUMBER(Int64);
      break;
    case FieldDescriptor::CPPTYPE_UINT32:
      DAMAGE_NUMBER(UInt32);
      break;
    case FieldDescriptor::CPPTYPE_UINT64:
      DAMAGE_NUMBER(UInt64);
      break;
    case FieldDescriptor::CPPTYPE_DOUBLE:
      DAMAGE_NUMBER(Double);
      break;
    case FieldDescriptor::CPPTYPE_FLOAT:
      DAMAGE_NUMBER(Float);
      break;
    case FieldDescriptor::CPPTYPE_BOOL:
      SET_VALUE(Bool, !GET_VALUE(Bool));
      break;
    case FieldDescriptor::CPPTYPE_ENUM: {
      const auto& type = *place.field->enum_type();
      // Picks by position, not by number, so gaps between the enum's numbers do not matter.
      SET_VALUE(Enum, type.value((*random)() % type.value_count()));
      break;
    }
    case FieldDescriptor::CPPTYPE_STRING: {
      const std::string text = GET_VALUE(String);
      const size_t half = text.size() / 2;
      const std::string choices[] = {"", text + text, text.substr(0, half),
                                     text + "1"};
      SET_VALUE(String, choices[(*random)() % std::size(choices)]);
      break;
    }
    // DamageMessage clears messages or sends them to DamageList, so none comes here.
    case FieldDescriptor::CPPTYPE_MESSAGE:
      break;
  }
}

#undef DAMAGE_NUMBER
#undef GET_VALUE
#undef SET_VALUE

}  // namespace

void DamageMessage(std::mt19937* random, Message* message) {
  std::vector<Place> places;
  CollectPlaces(message, &places);
  if (places.empty()) return;
  // Each field has the same chance, however often the message has it.
  std::map<std::string, std::vector<Place>> fields;
  for (const Place& place : places) {
    // The full name includes the message type, so a field is one group across all nested messages
    // of that type. With 1000 places of one field and one of another, either is picked about half
    // the time. Sorting by name keeps the pick independent of addresses.
    fields[place.field->full_name()].push_back(place);
  }
  const auto field =
      std::next(fields.begin(), static_cast<int>((*random)() % fields.size()));
  const Place& place = field->second[(*random)() % field->second.size()];
  const bool is_message =
      place.field->cpp_type() == FieldDescriptor::CPPTYPE_MESSAGE;
  // Messages are doubled, removed or cleared. Of the picks of other list elements, about 1/4
  // change the list, 3/32 clear it whole and 21/32 go to DamageValue.
  if (place.index >= 0 && (is_message || (*random)() % 4 == 0)) {
    DamageList(random, place);
  } else if (is_message || (*random)() % 8 == 0) {
    place.message->GetReflection()->ClearField(place.message, place.field);
  } else {
    DamageValue(random, place);
  }
}

std::mt19937 DamageSeed() {
  return std::mt19937(
      static_cast<uint32_t>(testing::UnitTest::GetInstance()->random_seed()));
}

}  // namespace base
