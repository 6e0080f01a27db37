#ifndef BASE_BUILD_INFO_H_
#define BASE_BUILD_INFO_H_

// What the library knows about its own making. Settings of the build give the
// names in capitals; what nobody gave is null.
namespace build_info {

const char* Client();          // Who built it, where: QUILL_BUILD_CLIENT.
const char* BuildTool();       // Its name and release.
const char* OutputPath();      // Of the library, below the build folder.
const char* Label();           // Null.
const char* BuildTime();       // "Built on <date> (<seconds since 1970>)"
const char* SourceRevision();  // QUILL_SOURCE_REVISION.
const char* TargetLabel();
// Whether a sanitizer makes everything take longer, so that time limits must
// bear it.
bool IsSlow();
bool IsVerifiable();
const char* FdoType();
const char* LtoType();

}  // namespace build_info

#endif  // BASE_BUILD_INFO_H_
