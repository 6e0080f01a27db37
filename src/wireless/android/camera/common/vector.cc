#include "wireless/android/camera/common/vector.h"
