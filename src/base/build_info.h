#ifndef BASE_BUILD_INFO_H_
#define BASE_BUILD_INFO_H_

// What the library knows about its own making. Texts are null when nobody said.
namespace build_info {

const char* Client();          // "<user>@<host>:<source folder>"
const char* BuildTool();       // Its name and release.
const char* OutputPath();      // Of the library, below the build folder.
const char* Label();           // Null.
const char* BuildTime();       // "Built on <date> (<seconds since 1970>)"
const char* SourceRevision();  // The setting QUILL_SOURCE_REVISION.
const char* TargetLabel();
bool IsSlow();  // Everything takes longer: time limits must bear it.
bool IsVerifiable();
const char* FdoType();
const char* LtoType();

}  // namespace build_info

#endif  // BASE_BUILD_INFO_H_
