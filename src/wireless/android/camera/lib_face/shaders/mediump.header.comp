#version 310 es

layout(std430) buffer;

precision mediump float;
precision mediump int;
