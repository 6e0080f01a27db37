#include "wireless/android/camera/orthane/modules/segmenter.h"
