#include "wireless/android/camera/quillrun/lib_quillnode/metadata_tags.h"
