#ifndef BASE_DATA_TYPE_SIZE_H_
#define BASE_DATA_TYPE_SIZE_H_

#include <cstdint>

// Bytes that one value takes in the buffers and textures of the GL-compute
// engine, by the engine's code of its type. 0 for the type without size and for
// unknown codes, so look before you divide.
int32_t DataTypeSize(uint32_t data_type);

#endif  // BASE_DATA_TYPE_SIZE_H_
