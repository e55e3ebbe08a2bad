/*
 * Shader sources for the three steps on the card: placing a picture by its matrix, blending it
 * with the frame, and copying the frame onto its background. The corners in `aPos` run from 0 to
 * 1, and colours are multiplied by alpha on the way in and out.
 */
import type { BlendMode } from '@/common/graphics'
import { blendFunction } from './blendModes'

/**
 * The version must be the very first thing in a shader, so nothing may stand before this.
 */
const HEAD = '#version 300 es\nprecision highp float;\nprecision highp int;\n'

/** Puts a drawn layer where its matrix says; the first row of a picture is its top. */
export const PLACE_VERTEX = `${HEAD}
layout(location = 0) in vec2 aPos;
uniform vec4 uBounds;
uniform mat3 uWorld;
uniform vec2 uSize;
out vec2 vPos;
void main() {
  vec3 p = uWorld * vec3(uBounds.xy + aPos * uBounds.zw, 1.0);
  gl_Position = vec4(p.x / uSize.x * 2.0 - 1.0, 1.0 - p.y / uSize.y * 2.0, 0.0, 1.0);
  vPos = aPos;
}`

/**
 * One factor for all four channels keeps the colour multiplied by its alpha.
 */
export const PLACE_FRAGMENT = `${HEAD}
in vec2 vPos;
uniform sampler2D uPicture;
uniform float uAlpha;
out vec4 color;
void main() { color = texture(uPicture, vPos) * uAlpha; }`

export const FULL_VERTEX = `${HEAD}
layout(location = 0) in vec2 aPos;
void main() { gl_Position = vec4(aPos * 2.0 - 1.0, 0.0, 1.0); }`

/**
 * `texelFetch` reads the exact pixel without filtering. At alpha 0.25, three quarters of the
 * background show.
 */
export const COPY_FRAGMENT = `${HEAD}
uniform sampler2D uPicture;
uniform vec4 uBackground;
out vec4 color;
void main() {
  vec4 c = texelFetch(uPicture, ivec2(gl_FragCoord.xy), 0);
  color = c + uBackground * (1.0 - c.a);
}`

/**
 * The order counts: matte, then rounding, then opacity. Rows are counted from the bottom on the
 * card but from the top in `index`: in a frame of 4 by 3, the pixel at 0, 0 gets (3 - 1 - 0) * 4 =
 * 8, the start of the last row.
 */
export const blendFragment = (mode: BlendMode): string => `${HEAD}
uniform sampler2D uBelow;
uniform sampler2D uLayer;
uniform sampler2D uMatte;
uniform int uMatteMode;
uniform float uOpacity;
uniform bool uRounds;
uniform ivec2 uFrame;
out vec4 color;
${blendFunction(mode)}

// What a canvas keeps of a pixel: eight bits of a colour that is not multiplied by alpha.
vec4 rounded(vec4 p) {
  vec4 q = floor(clamp(p, 0.0, 1.0) * 255.0 + 0.5);
  if (q.a <= 0.0) return vec4(0.0);
  vec3 c = min(floor(q.rgb * 255.0 / q.a + 0.5), 255.0) / 255.0;
  return vec4(c * q.a, q.a) / vec4(255.0);
}

void main() {
  ivec2 at = ivec2(gl_FragCoord.xy);
  vec4 dst = texelFetch(uBelow, at, 0);
  vec4 src = texelFetch(uLayer, at, 0);
  if (uMatteMode > 0) {
    vec4 m = texelFetch(uMatte, at, 0);
    float k = uMatteMode < 3 ? m.a : dot(m.rgb, vec3(0.2126, 0.7152, 0.0722));
    src *= uMatteMode == 2 || uMatteMode == 4 ? 1.0 - k : k;
  }
  if (uRounds) {
    src = rounded(src);
    dst = rounded(dst);
  }
  uint index = uint(at.x + (uFrame.y - 1 - at.y) * uFrame.x);
  color = blend(src * uOpacity, dst, index);
}`
