#include "albari/vision/halvek_legacy/VisualSensing/Networks/ImageSize.h"
