#include "albari/vision/halvek_legacy/Kernel/common/src/Basic/CodeVersion.h"
