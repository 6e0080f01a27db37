#version 310 es

layout(location = 0) in highp vec2 position;
layout(location = 1) in highp vec2 texture_position;

out highp vec2 place;

void main() {
  gl_Position = vec4(position, 0.0, 1.0);
  place = texture_position;
}
