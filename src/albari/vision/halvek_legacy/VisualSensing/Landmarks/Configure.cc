/*
 * Runs a text of short commands on a trained feature. vlf_configure strips the blanks, insists on
 * a final semicolon and cuts the text after each one; run then looks for the table entry whose
 * name begins the piece and hands it the rest as its argument. Commands take effect one by one, so
 * when a later one raises, the changes of the earlier ones stay.
 */
#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Configure.h"

#include <algorithm>
#include <cstdlib>

#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Sequence.h"
#include "base/classic_locale.h"

FACE_NAMESPACE_BEGIN

namespace {

template <float vbs_PoseRange::*kAngle>
void setAngle(vlf_Feature& featureA, const char* argumentA) {
  // Changes one angle in a copy of the specs, so that the other fields go back as they were. For
  // "-20;" atol stops at the semicolon and gives -20.
  vlf_Specs specs = featureA.specs();
  specs.*kAngle = static_cast<float>(std::atol(argumentA));
  featureA.specs(specs);
}

struct Command {
  const char* name;
  void (*run)(vlf_Feature& featureA, const char* argumentA);
};

// The first one counts with which the text begins.
constexpr Command kCommands[] = {
    {"mirrorhor;",
     [](vlf_Feature& featureA, const char*) { featureA.mirror(0); }},
    {"mirrorver;",
     [](vlf_Feature& featureA, const char*) { featureA.mirror(90); }},
    {"specsroll=", &setAngle<&vlf_Specs::roll>},
    {"specspan=", &setAngle<&vlf_Specs::pan>},
    {"specstilt=", &setAngle<&vlf_Specs::tilt>},
    {"roll",
     [](vlf_Feature& featureA, const char* argumentA) {
       // atof takes its decimal point from the current locale; "22.5;" has to read the same
       // everywhere.
       const base::ClassicLocale classic;
       featureA.roll(static_cast<float>(std::atof(argumentA)));
     }},
    {"activestages=all",
     [](vlf_Feature& featureA, const char*) { featureA.resetActiveStages(); }},
    {"activestages=",
     [](vlf_Feature& featureA, const char* argumentA) {
       featureA.activeStages(std::atoi(argumentA));
     }},
    {"clipstages=",
     [](vlf_Feature& featureA, const char* argumentA) {
       // Counts from all stages, not from the active ones, so clipping twice does not add up. Of 5
       // stages, clipping 2 leaves 3; clipping 9 gives -4, which the clamp raises to the least.
       const int64 left = int64{featureA.stages()} - std::atoi(argumentA);
       // A sequence raises rather than lose all stages. Others keep one.
       const int32 least = ebs_cast<vlf_Sequence>(featureA) != nullptr ? 0 : 1;
       // The upper bound is at least 1, since clamp needs bounds in order even when there are no
       // stages.
       featureA.activeStages(static_cast<int32>(
           std::clamp<int64>(left, least, std::max(featureA.stages(), 1))));
     }},
};

void run(vlf_Feature& featureA, const std::string& textA,
         const std::string& allA) {
  // The order of the table matters: "activestages=all;" has to meet its own entry first, as atoi
  // would read "all;" as 0.
  for (const Command& command : kCommands) {
    const std::string name = command.name;
    if (textA.compare(0, name.size(), name) != 0) continue;
    return command.run(featureA, textA.c_str() + name.size());
  }
  throw ert_Error(
      "void vlf_configure( vlf_Feature& featureA, const ebs_String& commandA "
      "):\nCould not parse \"%s\"\nValid commads are:\nmirror [hor|vert]\n"
      "roll <angle(deg)>\nactive stages = [all|<number>]\n"
      "clip stages = <number>\nspecs [pan|tilt|roll] = <angle(deg)>\n",
      allA.c_str());
}

}  // namespace

void vlf_configure(vlf_Feature& featureA, const ebs_String& commandA) {
  ebs_String stripped = commandA;
  const std::string commands = stripped.replace(" ", "").replace("\t", "");
  if (commands.empty()) return;
  if (commands.back() != ';') {
    throw ert_Error(
        "void vlf_configure( vlf_Feature& featureA, const ebs_String& commandA "
        "):\ncommand '%s' must terminate with ';'",
        commands.c_str());
  }
  for (size_t start = 0; start < commands.size();) {
    // The text ends with a semicolon, so find succeeds here. "roll90;mirrorhor;" gives "roll90;"
    // and goes on at 7.
    const size_t end = commands.find(';', start);
    run(featureA, commands.substr(start, end + 1 - start), commands);
    start = end + 1;
  }
}

FACE_NAMESPACE_END
