#version 310 es
// A texel for each word of a tensor, with the same bytes.

layout(std430, binding = 0) readonly buffer Tensor { highp uint words[]; };

layout(location = 0) out highp vec4 texel;

void main() { texel = unpackUnorm4x8(words[uint(gl_FragCoord.x)]); }
