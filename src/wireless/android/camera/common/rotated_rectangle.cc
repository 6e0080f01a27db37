#include "wireless/android/camera/common/rotated_rectangle.h"
