/*
 * These effects redraw the picture as dots of ink, as outlines or in a few tones, or lay a shadow
 * below it. The first three need one pass and look only at the current picture. The shadow needs
 * two: the first moves and blurs the matte across, the second blurs it down and puts the untouched
 * picture from u_before on top.
 */
import { glEffect, pixelEffect, TWO_PASSES } from './glsl'

/**
 * The grid is turned, and the transposed matrix turns a dot's middle back to find its tone. With a
 * size of 4, black gives a radius of 2 and white gives 0. The upper limit of 2 * radius keeps
 * white free of specks, which the added 0.5 would otherwise leave.
 */
const halftone = pixelEffect('halftone', { dotSize: 4, angle: 45 })`
  float size = max(u_dotSize, 2.0);
  float angle = radians(u_angle);
  mat2 turn = mat2(cos(angle), -sin(angle), sin(angle), cos(angle));
  vec2 at = turn * (v_texCoord * u_resolution);
  vec2 middle = (floor(at / size) + 0.5) * size;
  vec4 tone = texture(u_texture, clamp(transpose(turn) * middle / u_resolution, 0.0, 1.0));
  float radius = size / 2.0 * (1.0 - luma(tone.rgb));
  float ink = clamp(radius - distance(at, middle) + 0.5, 0.0, min(1.0, 2.0 * radius));
  fragColor = vec4(vec3(1.0 - ink), c.a);`

/**
 * Brightness is multiplied by alpha, so the rim of a matte is an edge too. Neighbours lie u_scale
 * pixels away, which is one pixel of the full picture.
 */
const edgeDetect = glEffect('edgeDetect', { threshold: 50, invert: 0 })`
float at(float x, float y) {
  vec4 c = texture(u_texture, v_texCoord + vec2(x, y) * u_scale / u_resolution);
  return luma(c.rgb) * c.a;
}
void main() {
  float x = at(1.0, -1.0) + 2.0 * at(1.0, 0.0) + at(1.0, 1.0) - at(-1.0, -1.0) - 2.0 * at(-1.0, 0.0) - at(-1.0, 1.0);
  float y = at(-1.0, -1.0) + 2.0 * at(0.0, -1.0) + at(1.0, -1.0) - at(-1.0, 1.0) - 2.0 * at(0.0, 1.0) - at(1.0, 1.0);
  float edge = length(vec2(x, y)) > u_threshold / 100.0 ? 1.0 : 0.0;
  fragColor = vec4(vec3(u_invert > 0.5 ? 1.0 - edge : edge), texture(u_texture, v_texCoord).a);
}`

/**
 * With 6 levels, 0.45 becomes floor(3.2) / 6 = 0.5.
 */
const posterize = pixelEffect('posterize', { levels: 6 })`
  float steps = max(2.0, u_levels);
  fragColor = vec4(clamp(floor(c.rgb * steps + 0.5) / steps, 0.0, 1.0), c.a);`

/**
 * Only the first pass applies the offset, or the shadow would move twice. It fills just what the
 * picture leaves clear: an alpha of 0.5 over a full shade at 50 percent adds 0.25, which makes
 * 0.75.
 */
const dropShadow = pixelEffect(
  'dropShadow',
  { offsetX: 5, offsetY: 5, blur: 10, color: [0, 0, 0], opacity: 50 },
  '',
  TWO_PASSES,
)`
  vec2 offset = u_direction == 0 ? vec2(u_offsetX, u_offsetY) : vec2(0.0);
  float shade = blurred(v_texCoord - offset / u_resolution, u_direction, u_blur).a;
  if (u_direction == 0) {
    fragColor = vec4(0.0, 0.0, 0.0, shade);
    return;
  }
  c = texture(u_before, v_texCoord);
  float behind = shade * u_opacity / 100.0 * (1.0 - c.a);
  float alpha = c.a + behind;
  fragColor = vec4((c.rgb * c.a + u_color * behind) / max(alpha, 0.00001), alpha);`

export const drawnLookShaders = [halftone, edgeDetect, posterize, dropShadow]
