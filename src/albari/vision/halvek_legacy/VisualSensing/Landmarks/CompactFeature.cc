#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/CompactFeature.h"
