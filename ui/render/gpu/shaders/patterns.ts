/*
 * Draws generated pictures: a ramp between two colours, a checkerboard, grid lines and cells
 * around scattered points. Shaders here read each parameter under its key with `u_` before it, so
 * both change together. The ramp and the checkerboard replace the picture opaquely; the grid and
 * the cells blend over it, premultiplied until the last division by alpha.
 */
import { glEffect, pixelEffect } from './glsl'
import { fractalNoise } from './noise'

/**
 * The points are shares of the frame, turned into pixels so that distances stay true in a frame
 * that isn't square. With the default points in a frame 200 wide, 50 pixels in gives 10000 / 40000
 * = 0.25. A linear ramp without length shows the start colour alone.
 */
const gradientRamp = pixelEffect('gradientRamp', {
  startPoint: [0, 0.5],
  endPoint: [1, 0.5],
  startColor: [0, 0, 0],
  endColor: [1, 1, 1],
  rampShape: 0,
})`
  vec2 frame = u_resolution * u_inFrame.zw;
  vec2 way = (u_endPoint - u_startPoint) * frame;
  vec2 at = (placeInFrame() - u_startPoint) * frame;
  float square = dot(way, way);
  float t = 0.0;
  if (u_rampShape > 0.5) t = length(at) / (square < 0.000001 ? 1.0 : sqrt(square));
  else if (square >= 0.001) t = dot(at, way) / square;
  fragColor = vec4(mix(u_startColor, u_endColor, clamp(t, 0.0, 1.0)), 1.0);`

/**
 * Sides of equal sign give `color1`: at size 40, (10, 10) has 1 * 1, while (10, 50) has 1 * -1 and
 * gets `color2`. Limiting the feather to half a square lets its middle still reach the full
 * colour.
 */
const checkerboard = glEffect('checkerboard', {
  size: 40,
  color1: [1, 1, 1],
  color2: [0, 0, 0],
  feather: 0,
  offset: [0, 0],
})`
// 1 in the middle of a row or column, -1 in the middle of the next.
float side(float at) {
  float size = max(u_size, 1.0);
  float inside = mod(at, size);
  float soft = clamp(min(inside, size - inside) / clamp(u_feather, 0.5, size / 2.0), 0.0, 1.0);
  return mod(at, 2.0 * size) < size ? soft : -soft;
}
void main() {
  vec2 at = v_texCoord * u_resolution - u_offset;
  fragColor = vec4(mix(u_color2, u_color1, 0.5 + 0.5 * side(at.x) * side(at.y)), 1.0);
}`

/**
 * Lines lie centred on multiples of `size`. With width 2 and no feather, a line covers fully up to
 * 0.5 pixels away, half at 1 and nothing from 1.5.
 */
const gridPattern = pixelEffect('gridPattern', {
  size: 50,
  lineWidth: 2,
  color: [1, 1, 1],
  feather: 0,
  offset: [0, 0],
})`
  float size = max(u_size, 1.0);
  vec2 at = mod(v_texCoord * u_resolution - u_offset, size);
  at = min(at, size - at);
  float away = min(at.x, at.y);
  float reach = u_lineWidth / 2.0;
  float soft = u_feather / 2.0;
  // A line that is thinner than its soft edges grows instead of fading away.
  float line = u_feather > 0.01
    ? 1.0 - smoothstep(max(reach - soft, 0.0), reach + soft, away)
    : clamp(reach - away + 0.5, 0.0, 1.0);
  float alpha = mix(c.a, 1.0, line);
  fragColor = vec4(mix(c.rgb * c.a, u_color, line) / max(alpha, 0.00001), alpha);`

/**
 * Looks through the cell of a pixel and its eight neighbours for the nearest and second nearest
 * point; their difference is 0 on a border between cells. The numbers of `type` must follow the
 * order of the `type` choices in `uniformValues`. An `edgeStrength` of 100 halves `border`, which
 * widens the edges.
 */
const cellPattern = glEffect('cellPattern', {
  type: 0,
  size: 40,
  scatter: 0.8,
  randomSeed: 42,
  edgeStrength: 50,
  speed: 0,
  opacity: 100,
})`
vec2 random2(vec2 at) {
  at += u_randomSeed;
  return fract(43758.5453 * sin(vec2(dot(at, vec2(127.1, 311.7)), dot(at, vec2(269.5, 183.3)))));
}
void main() {
  vec4 c = texture(u_texture, v_texCoord);
  vec2 at = v_texCoord * u_resolution / max(u_size, 1.0);
  vec2 owner = vec2(0.0);
  float first = 8.0;
  float second = 8.0;
  for (int y = -1; y <= 1; y++) {
    for (int x = -1; x <= 1; x++) {
      vec2 cell = floor(at) + vec2(x, y);
      vec2 chance = random2(cell);
      vec2 middle = cell + u_scatter * chance;
      // Points swing around their places, from where they stand without speed.
      vec2 phase = 6.28318 * chance;
      if (u_speed > 0.0) middle += 0.2 * (sin(u_time * u_speed + phase) - sin(phase));
      float away = distance(at, middle);
      if (away < first) {
        second = first;
        first = away;
        owner = cell;
      } else second = min(second, away);
    }
  }
  float edge = max(u_edgeStrength, 1.0) / 50.0;
  float border = (second - first) / edge;
  float shade = random2(owner).x;
  int type = int(u_type + 0.5);
  float light = type == 0 ? first
    : type == 1 ? border
    : type == 2 ? second
    : type == 3 ? sqrt(max(0.0, 1.0 - first * first * 2.0))
    : type == 4 ? smoothstep(0.0, 0.5, border)
    : type == 5 ? mix(0.3, 1.0, shade) * smoothstep(0.0, 0.15, border)
    : type == 6 ? shade
    : sqrt(max(0.0, 1.0 - border * border * 9.0));
  float cover = clamp(u_opacity / 100.0, 0.0, 1.0);
  float alpha = mix(c.a, 1.0, cover);
  vec3 mixed = mix(c.rgb * c.a, vec3(clamp(light, 0.0, 1.0)), cover);
  fragColor = vec4(mixed / max(alpha, 0.00001), alpha);
}`

export const patternShaders = [fractalNoise, gradientRamp, checkerboard, gridPattern, cellPattern]
