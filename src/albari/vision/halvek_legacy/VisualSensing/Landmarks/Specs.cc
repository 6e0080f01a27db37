#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/Specs.h"
