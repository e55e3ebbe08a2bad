/*
 * Declares effects as pieces of GLSL, each with an id and defaults for its parameters; a parameter
 * `amount` is read in the shader as `u_amount`. Three helpers differ in what the piece has to do:
 * for `colourEffect` it changes the vec3 `c`, for `pixelEffect` it gets a vec4 `c` and must write
 * `fragColor`, and for `glEffect` it brings its own `main`. Only the list at the end is exported,
 * so an effect that is not in it can't be reached from elsewhere.
 */
import { colourEffect, glEffect, pixelEffect, TWO_PASSES } from './glsl'

/**
 * The squared dullness spares colours that are already strong. At amount 100, (0.6, 0.5, 0.4) has
 * a dullness of 0.8, so its distance from grey grows by 1.64 to (0.664, 0.5, 0.336), while a pure
 * red has a dullness of 0 and stays.
 */
const vibrance = colourEffect('vibrance', { amount: 0 })`
  float dullness = 1.0 - (max(c.r, max(c.g, c.b)) - min(c.r, min(c.g, c.b)));
  float grey = (c.r + c.g + c.b) / 3.0;
  c = grey + (c - grey) * (1.0 + u_amount / 100.0 * dullness * dullness);`

/**
 * Averages only neighbours whose colour is close to the pixel's own, so edges stay sharp. At most
 * 10 samples each way are taken, `STRIDE` pixels apart. With a threshold of 0 even the pixel
 * itself fails the test, the weights stay 0, and the last line falls back to its own colour.
 */
const smartBlur = pixelEffect('smart-blur', { radius: 3, threshold: 10 })`
  float reach = u_radius / STRIDE;
  int radius = int(min(ceil(reach), 10.0));
  vec3 sum = vec3(0.0);
  float weights = 0.0;
  for (int y = -radius; y <= radius; y++) {
    for (int x = -radius; x <= radius; x++) {
      int away = x * x + y * y;
      if (away > radius * radius) continue;
      vec4 near = texture(u_texture, v_texCoord + vec2(x, y) * STRIDE / u_resolution);
      if (length(near.rgb - c.rgb) >= u_threshold / 255.0) continue;
      float weight = exp(-float(away) / max(reach * reach * 0.5, 0.001)) * near.a;
      sum += near.rgb * weight;
      weights += weight;
    }
  }
  fragColor = vec4(weights > 0.0 ? sum / weights : c.rgb, c.a);`

/**
 * One pass blurs along x and the next along y, each channel with a Gaussian of its own radius,
 * capped at 25 samples. The loop runs as far as the widest channel needs, and `step` drops the
 * samples beyond a narrower one's reach. Colours are weighted by alpha, so clear pixels don't
 * bleed in. A radius under half a step leaves its channel as it was.
 */
const channelBlur = pixelEffect(
  'channel-blur',
  { redRadius: 0, greenRadius: 0, blueRadius: 0, alphaRadius: 0 },
  '',
  TWO_PASSES,
)`
  vec4 radii = vec4(u_redRadius, u_greenRadius, u_blueRadius, u_alphaRadius) / STRIDE;
  vec4 reach = min(ceil(radii), 25.0) * step(0.5, radii);
  int most = int(max(max(reach.r, reach.g), max(reach.b, reach.a)));
  vec2 texel = (u_direction == 0 ? vec2(STRIDE, 0.0) : vec2(0.0, STRIDE)) / u_resolution;
  vec4 sum = vec4(0.0);
  vec4 beside = vec4(0.0);
  vec4 weights = vec4(0.0);
  for (int i = -most; i <= most; i++) {
    float away = float(i * i);
    vec4 weight = exp(-away / max(radii * radii * 0.5, 0.001)) * step(vec4(away), reach * reach);
    vec4 near = texture(u_texture, v_texCoord + float(i) * texel);
    beside += weighed(near) * weight.a;
    weight.rgb *= near.a;
    sum += near * weight;
    weights += weight;
  }
  if (radii.a >= 0.5) c = softened(c, mean(beside, weights.a));
  vec3 isBlurred = step(0.5, radii.rgb) * step(0.00001, weights.rgb);
  fragColor = vec4(mix(c.rgb, sum.rgb / max(weights.rgb, 0.00001), isBlurred), c.a);`

/**
 * Subtracts two samples on opposite sides of the pixel. Even areas give 0 and so middle grey; a
 * difference of 0.2 at amount 100 gives 0.7.
 */
const emboss = pixelEffect('emboss', { angle: 135, height: 2, amount: 100 })`
  vec2 side = vec2(cos(radians(u_angle)), sin(radians(u_angle))) * u_height / u_resolution;
  vec3 slope = texture(u_texture, v_texCoord + side).rgb - texture(u_texture, v_texCoord - side).rgb;
  fragColor = vec4(clamp(slope * u_amount / 100.0 + 0.5, 0.0, 1.0), c.a);`

/**
 * With 10 columns a tile is 0.1 wide: x = 0.37 has its corner at 0.3 and, with sharp edges, takes
 * the one sample at 0.35. Otherwise the tile is averaged over a grid of about one sample per 4
 * pixels, from 1 to 8 each way.
 */
const mosaic = pixelEffect('mosaic', { columns: 10, rows: 10, sharpEdges: 1 })`
  vec2 size = 1.0 / max(vec2(u_columns, u_rows), 1.0);
  vec2 corner = floor(v_texCoord / size) * size;
  if (u_sharpEdges > 0.5) {
    fragColor = seen(corner + size / 2.0);
    return;
  }
  ivec2 steps = ivec2(clamp(floor(size * u_resolution / 4.0), 1.0, 8.0));
  vec4 sum = vec4(0.0);
  for (int y = 0; y < steps.y; y++)
    for (int x = 0; x < steps.x; x++)
      sum += weighed(seen(corner + (vec2(x, y) + 0.5) / vec2(steps) * size));
  fragColor = mean(sum, float(steps.x * steps.y));`

/**
 * With 6 levels a brightness of 0.4 goes to 2/6, so all three channels are multiplied by 0.833 and
 * the hue stays. The outline is a Sobel filter on brightness: at threshold 10, ink begins at a
 * slope of 0.05 and is full at 0.1.
 */
const cartoon = glEffect('cartoon', { edgeThreshold: 10, edgeWidth: 1, colorLevels: 6, edgeOpacity: 100 })`
float at(float x, float y) {
  return luma(texture(u_texture, v_texCoord + vec2(x, y) * u_edgeWidth / u_resolution).rgb);
}
void main() {
  vec4 c = texture(u_texture, v_texCoord);
  float levels = max(u_colorLevels, 2.0);
  // Steps of brightness: steps of each channel would put islands of other hues into skies and walls.
  float tone = max(luma(c.rgb), 0.001);
  vec3 flat_ = clamp(c.rgb * floor(tone * levels + 0.5) / levels / tone, 0.0, 1.0);
  float x = at(1.0, -1.0) + 2.0 * at(1.0, 0.0) + at(1.0, 1.0) - at(-1.0, -1.0) - 2.0 * at(-1.0, 0.0) - at(-1.0, 1.0);
  float y = at(-1.0, 1.0) + 2.0 * at(0.0, 1.0) + at(1.0, 1.0) - at(-1.0, -1.0) - 2.0 * at(0.0, -1.0) - at(1.0, -1.0);
  float threshold = max(u_edgeThreshold / 100.0, 0.001);
  float ink = smoothstep(threshold / 2.0, threshold, length(vec2(x, y))) * u_edgeOpacity / 100.0;
  fragColor = vec4(flat_ * (1.0 - ink), c.a);
}`

const invertChannels = pixelEffect('invert-channels', {
  invertRed: 1,
  invertGreen: 1,
  invertBlue: 1,
  invertAlpha: 0,
  blend: 100,
})`
  vec4 turned = step(0.5, vec4(u_invertRed, u_invertGreen, u_invertBlue, u_invertAlpha));
  fragColor = blended(c, mix(c, 1.0 - c, turned), u_blend / 100.0);`

/**
 * Becomes clear only where hue, saturation and lightness are all in range, because the largest of
 * the three decides. Hue is a circle, hence the second distance: 350 and 10 degrees are 20 apart,
 * not 340. With the defaults, a hue 35 degrees away keeps half of its alpha.
 */
const colorRangeKey = pixelEffect('color-range-key', {
  keyColor: [0, 1, 0],
  hueRange: 30,
  satRange: 50,
  lumRange: 50,
  softness: 10,
})`
  vec3 hsl = rgbToHsl(c.rgb);
  vec3 key = rgbToHsl(u_keyColor);
  vec3 away = abs(hsl - key);
  away.x = min(away.x, 1.0 - away.x);
  away.y = abs(seenSaturation(hsl) - seenSaturation(key));
  vec3 range = vec3(u_hueRange, u_satRange, u_lumRange);
  vec3 kept = smoothstep(range, range + max(u_softness, 0.1), away * vec3(360.0, 100.0, 100.0));
  fragColor = vec4(c.rgb, c.a * max(kept.x, max(kept.y, kept.z)));`

/**
 * With the defaults, alpha is 0 up to a distance of 0.2, half at 0.25 and whole from 0.3. The
 * lower limit of 0.001 keeps the two edges of `smoothstep` apart, as its result is undefined when
 * they are equal.
 */
const linearColorKey = pixelEffect('linear-color-key', { keyColor: [0, 1, 0], tolerance: 20, softness: 10 })`
  float edge = u_tolerance / 100.0;
  float kept = smoothstep(edge, edge + max(u_softness / 100.0, 0.001), distance(c.rgb, u_keyColor));
  fragColor = vec4(c.rgb, c.a * kept);`

/**
 * The key's largest channel is the screen; a tie for the largest counts as red. With a green key,
 * (0.2, 0.8, 0.4) at amount 100 has green cut to the mean of the others, 0.3. Balance moves the
 * limit towards one of the two, but only upwards: 100 gives 0.4 here, and -100 still 0.3.
 */
const advancedSpillSuppressor = colourEffect('advanced-spill-suppressor', {
  keyColor: [0, 1, 0],
  amount: 100,
  balance: 0,
})`
  vec3 key = u_keyColor;
  float share = u_balance / 200.0 + 0.5;
  int screen = key.g > key.r && key.g > key.b ? 1 : key.b > key.r && key.b > key.g ? 2 : 0;
  vec2 others = screen == 1 ? c.rb : screen == 2 ? c.rg : c.gb;
  // Below the mean of both, faces would turn red.
  float limit = max((others.x + others.y) / 2.0, mix(others.x, others.y, share));
  float spill = max(c[screen] - limit, 0.0) * u_amount / 100.0;
  if (screen == 0) c.r -= spill;
  else if (screen == 1) c.g -= spill;
  else c.b -= spill;`

/**
 * Compares alpha on both sides along the light's direction, near steps counting more. Steps are
 * `u_scale` pixels long and `depth` is divided by the same, so the reach is about `u_depth` pixels
 * at any scale, up to 10 steps. A depth of one step or less leaves no weight, and the picture
 * stays as it is.
 */
const bevelAlpha = pixelEffect('bevel-alpha', { angle: 135, depth: 5, lightIntensity: 50 })`
  vec2 side = vec2(cos(radians(u_angle)), sin(radians(u_angle))) * u_scale / u_resolution;
  float depth = u_depth / u_scale;
  float slope = 0.0;
  float weights = 0.0;
  for (int i = 1; i <= 10; i++) {
    if (float(i) > depth) break;
    float weight = 1.0 - float(i) / depth;
    // What lies beyond the picture is as clear as what lies beyond a shape in it.
    vec2 to = v_texCoord + side * float(i);
    vec2 back = v_texCoord - side * float(i);
    float there = to == clamp(to, 0.0, 1.0) ? texture(u_texture, to).a : 0.0;
    float behind = back == clamp(back, 0.0, 1.0) ? texture(u_texture, back).a : 0.0;
    slope += (there - behind) * weight;
    weights += weight;
  }
  if (weights > 0.0) slope /= weights;
  fragColor = vec4(clamp(c.rgb + slope * u_lightIntensity / 100.0, 0.0, 1.0), c.a);`

export const adjustmentShaders = [
  vibrance,
  smartBlur,
  channelBlur,
  emboss,
  mosaic,
  cartoon,
  invertChannels,
  colorRangeKey,
  linearColorKey,
  advancedSpillSuppressor,
  bevelAlpha,
]
