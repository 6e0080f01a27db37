#include "albari/vision/halvek_legacy/VisualSensing/Landmarks/AngleMap.h"
