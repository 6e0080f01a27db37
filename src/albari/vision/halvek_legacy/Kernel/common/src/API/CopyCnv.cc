#include "albari/vision/halvek_legacy/Kernel/common/src/API/CopyCnv.h"

#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/IntArr.h"
#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/Version.h"

FACE_NAMESPACE_BEGIN

namespace {

constexpr int32 kVersion = 200;

epi_CopyCnv::Action readAction(esm_InStream& inA) {
  ebs_String command;
  command.readToken(inA);
  epi_CopyCnv::Action action{epi_CopyCnv::Action::COPY, epi_UNUSED, epi_UNUSED};
  if (command == "reference") {
    action.kind = epi_CopyCnv::Action::REFERENCE;
  } else if (command != "copy" && command != "remove") {
    inA.raiseParseError("unhandled command '%s'", command.c_str());
  }
  inA >> action.from;
  if (command != "remove") {
    ebs_String word;
    word.readToken(inA);
    if (word == "to") word.readToken(inA);
    action.to = epi_dcrId(word);
  }
  return action;
}

void writeAction(esm_OutStream& outA, const epi_CopyCnv::Action& actionA) {
  if (actionA.to == epi_UNUSED) {
    outA << "remove    " << actionA.from << "\n";
    return;
  }
  const bool isCopy = actionA.kind == epi_CopyCnv::Action::COPY;
  outA << (isCopy ? "copy      " : "reference ") << actionA.from << "\tto "
       << actionA.to << "\n";
}

}  // namespace

ebs_Object& epi_CopyCnv::operator=(const ebs_Object& objectA) {
  return *this = ebs_convert<epi_CopyCnv>(objectA);
}

esm_OutStream& epi_CopyCnv::write(esm_OutStream& outA) const {
  epi_Module::write(outA);
  ebs_writeVersion(outA, staticClassId(), kVersion, false);
  if (outA.isText()) {
    for (const Action& action : actions) writeAction(outA, action);
    return outA << "end_of_list\n#### END OF epi_CopyCnv ####\n";
  }
  outA << static_cast<int32>(actions.size());
  for (const Action& action : actions) {
    ebs_IntArr arr;
    for (const int32 number :
         {int32{action.kind}, int32{action.from}, int32{action.to}}) {
      arr.append(number);
    }
    outA << arr;
  }
  return outA;
}

esm_InStream& epi_CopyCnv::read(esm_InStream& inA) {
  epi_Module::read(inA);
  ebs_version(inA, staticClassId(), kVersion, false);
  std::vector<Action> read;
  if (inA.isText()) {
    while (!inA.accept("end_of_list")) {
      inA.skipBlanksAndComments();
      read.push_back(readAction(inA));
    }
  } else {
    const int32 count = inA.readCount(ebs_minElementSize<ebs_IntArr>);
    for (int32 i = 0; i < count; ++i) {
      ebs_IntArr arr;
      inA >> arr;
      if (arr.size() < 3) {
        inA.raiseParseError("an action has %i numbers in place of 3",
                            arr.size());
      }
      read.push_back({arr[0] == Action::COPY ? Action::COPY : Action::REFERENCE,
                      static_cast<epi_DCRID>(arr[1]),
                      static_cast<epi_DCRID>(arr[2])});
    }
  }
  actions.swap(read);
  return inA;
}

void epi_CopyCnv::inProcess() {
  epi_CommonDCR& carrier = commonDCR();
  for (const Action& action : actions) {
    if (action.to == epi_UNUSED) {
      carrier.remove(action.from);
      continue;
    }
    // Held, because setting may replace it.
    const ebs_ObjectPtr source(&carrier.object(action.from));
    if (action.kind == Action::COPY) {
      // A new object, because others may share the old one.
      carrier.set(action.to).set(*source);
    } else {
      carrier.set(action.to).ptr = source;
    }
  }
}

FACE_NAMESPACE_END
