import type { GlEffectUniform } from '../types'

/** What every effect shader begins with: the picture, its size in pixels and the place in it. */
export const HEAD = `#version 300 es
precision highp float;
in vec2 v_texCoord;
out vec4 fragColor;
uniform sampler2D u_texture;
uniform vec2 u_resolution;
`

export const LUMA = `
float luma(vec3 c) { return dot(c, vec3(0.299, 0.587, 0.114)); }
`

/** Hue in turns, saturation and lightness in 0..1. */
export const HSL = `
vec3 rgbToHsl(vec3 c) {
  float top = max(c.r, max(c.g, c.b));
  float low = min(c.r, min(c.g, c.b));
  float l = (top + low) / 2.0;
  float d = top - low;
  if (d == 0.0) return vec3(0.0, 0.0, l);
  float s = l > 0.5 ? d / (2.0 - top - low) : d / (top + low);
  float h = top == c.r ? (c.g - c.b) / d + (c.g < c.b ? 6.0 : 0.0)
    : top == c.g ? (c.b - c.r) / d + 2.0
    : (c.r - c.g) / d + 4.0;
  return vec3(h / 6.0, s, l);
}

float hueChannel(float p, float q, float t) {
  t = t < 0.0 ? t + 1.0 : t > 1.0 ? t - 1.0 : t;
  if (t < 1.0 / 6.0) return p + 6.0 * (q - p) * t;
  if (t < 0.5) return q;
  if (t < 2.0 / 3.0) return p + 6.0 * (q - p) * (2.0 / 3.0 - t);
  return p;
}

vec3 hslToRgb(vec3 hsl) {
  float s = hsl.y;
  float l = hsl.z;
  if (s == 0.0) return vec3(l);
  float q = l < 0.5 ? l * (1.0 + s) : l + s - l * s;
  float p = 2.0 * l - q;
  return vec3(
    hueChannel(p, q, hsl.x + 1.0 / 3.0),
    hueChannel(p, q, hsl.x),
    hueChannel(p, q, hsl.x - 1.0 / 3.0)
  );
}
`

/** The uniform `u_name` for each parameter of the same name; a list makes a vector. */
export function uniformsOf(defaults: Record<string, number | readonly number[]>): GlEffectUniform[] {
  return Object.entries(defaults).map(([paramName, value]) => ({
    name: `u_${paramName}`,
    paramName,
    type:
      typeof value === 'number'
        ? 'float'
        : value.length === 2
          ? 'vec2'
          : value.length === 3
            ? 'vec3'
            : 'float[]',
    default: value,
  }))
}

const GLSL_TYPES = { float: 'float', int: 'int', vec2: 'vec2', vec3: 'vec3' }

/** The declarations of a list of uniforms; float arrays are declared by their shader. */
export const declare = (uniforms: readonly GlEffectUniform[]) =>
  uniforms
    .flatMap(({ name, type }) => (type === 'float[]' ? [] : `uniform ${GLSL_TYPES[type]} ${name};\n`))
    .join('')
