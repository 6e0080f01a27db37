#version 310 es
// Samples a region of a grey image into a texture of three channels.

layout(local_size_x = 16, local_size_y = 4, local_size_z = 1) in;

uniform highp sampler2D input_image;
uniform highp ivec4 dst_size;  // Width and height.
// From places in the region, 0 to 1, to places in the image.
uniform highp mat4 transform_matrix;

layout(rgba8, binding = 0) writeonly uniform highp image2D output_image;

void main() {
  highp ivec2 pixel = ivec2(gl_GlobalInvocationID.xy);
  if (pixel.x >= dst_size.x || pixel.y >= dst_size.y) return;
  // The outermost pixels lie on the region's border.
  highp vec2 place = vec2(pixel) / vec2(max(dst_size.xy - 1, 1));
  highp vec4 image_place = transform_matrix * vec4(place, 0.0, 1.0);
  highp float gray = textureLod(input_image, image_place.xy, 0.0).r;
  imageStore(output_image, pixel, vec4(gray, gray, gray, 0.0));
}
