/*
 * Looks of film and lens: dark corners, grain, and several kinds of light laid over the picture.
 * Rays and glow first pick out the bright places with the shared LIGHT functions, spread them over
 * several passes and add them to the picture kept in u_before. Between passes light is stored as
 * its square root, so each later pass has to square what it reads. The other effects need one pass
 * and take their patterns from the place, the time or the number of a disc.
 */
import { pixelEffect, TWO_PASSES } from './glsl'

/**
 * Distances are measured in heights of the frame, and a roundness of 50 gives a true circle. With
 * midpoint and feather at 50, the shade starts halfway to the corner and is complete after another
 * quarter of that way. The least width keeps the two edges of smoothstep apart, as it is undefined
 * where they are equal.
 */
const vignette = pixelEffect('vignette', { amount: 50, midpoint: 50, roundness: 50, feather: 50 })`
  vec2 size = u_resolution * u_inFrame.zw;
  float aspect = size.x / size.y;
  vec2 at = (placeInFrame() - 0.5) * vec2(aspect, 0.5 + u_roundness / 100.0);
  float corner = length(vec2(aspect, 1.0)) / 2.0;
  float start = u_midpoint / 100.0 * corner;
  float width = max(u_feather / 100.0 * corner * 0.5, 0.001);
  float shade = smoothstep(start, start + width, length(at)) * u_amount / 100.0;
  fragColor = vec4(c.rgb * (1.0 - shade), c.a);`

/**
 * Grains are counted in rows per picture, not in pixels: a size of 50 gives 400 rows at any
 * resolution. Below 800 pixels of height these switch to one random number per pixel, and at 200
 * pixels their strength is halved. Taking 1 from the sum of both layers centres it on zero, so the
 * picture gets neither brighter nor darker on the whole.
 */
const grain = pixelEffect('grain', { amount: 30, size: 50 })`
  vec2 round = vec2(u_resolution.x / u_resolution.y, 1.0);
  float rows = max(u_size / 25.0, 1.0) * 200.0;
  vec2 at = v_texCoord * round * rows;
  // Two layers that cross, or the eye finds the rows and columns of one.
  vec2 across = mat2(0.8, 0.6, -0.6, 0.8) * at * 1.37;
  float grain = fineNoise(at, u_time * 57.3) + fineNoise(across, u_time * 57.3 + 0.5) - 1.0;
  // Where a grain is smaller than two pixels, the rows of both would weave a cloth.
  if (rows * 2.0 > u_resolution.y) grain = 0.8 * fineRandom(floor(v_texCoord * u_resolution) + u_time * 57.3) - 0.4;
  // Several grains in one pixel even out.
  grain *= min(1.0, u_resolution.y / rows);
  fragColor = vec4(clamp(c.rgb + grain * u_amount / 200.0, 0.0, 1.0), c.a);`

/** Bright places shine: most those that are as good as white, or a colour as strong as a lamp's. */
const LIGHT = `
vec3 lightOf(vec4 c, float threshold) {
  float level = min(threshold, 0.99);
  float top = max(c.r, max(c.g, c.b));
  float colourful = 1.0 - min(c.r, min(c.g, c.b)) / max(top, 0.00001);
  float bright = mix(luma(c.rgb), top, colourful);
  return c.rgb * c.a * pow(max(bright - level, 0.0) / (1.0 - level), 3.0);
}
/** Lamps are far brighter than the white that stands for them. */
vec3 shining(vec3 light) { return light * 8.0 / (1.0 + light * 7.0); }
// What is left of a lamp further off is fainter than a step of 8 bits: it is kept as its root.
`

/**
 * With a radius of 50, end is 0.55, so the first pass takes 24 samples over not quite half of the
 * way to the centre. The second divides one such step into 24 smaller ones, which smooths out the
 * gaps for 48 reads instead of 576. The 0.001 in the weight matters at radius 0: there left equals
 * end, and the weights would add up to zero.
 */
const lightRays = pixelEffect(
  'cc-light-rays',
  { intensity: 100, centerX: 50, centerY: 50, radius: 50 },
  LIGHT,
  TWO_PASSES,
)`
  vec2 centre = vec2(u_centerX, u_centerY) / 100.0;
  // Each step is the same share of what is left to the centre: once along all of the way, once between two steps of it.
  float end = 1.0 - 0.9 * u_radius / 100.0;
  vec3 light = vec3(0.0);
  float weights = 0.0;
  for (int i = 0; i < 24; i++) {
    float t = float(i) / 24.0;
    float left = pow(end, u_direction == 0 ? t : t / 24.0);
    float weight = u_direction == 0 ? left * (left - end + 0.001) : 1.0;
    vec4 c = texture(u_texture, mix(centre, v_texCoord, left));
    light += (u_direction == 0 ? lightOf(c, 0.7) : c.rgb * c.rgb) * weight;
    weights += weight;
  }
  light /= weights;
  if (u_direction == 0) {
    fragColor = vec4(sqrt(light), 1.0);
    return;
  }
  c = texture(u_before, v_texCoord);
  fragColor = vec4(1.0 - (1.0 - c.rgb) * (1.0 - shining(light) * u_intensity / 100.0), c.a);`

/**
 * Even passes go across, odd ones down, and only pass 0 picks out the light. A radius of 40 makes
 * near 10: the first two passes reach 10 pixels one by one, the last two reach 30 more in three
 * steps of 10. Limiting the radius also limits the number of reads. The last pass raises alpha as
 * well, so that the glow shows where the picture is clear, and divides the colour by it again.
 */
const glow = pixelEffect('glow', { intensity: 60, radius: 40, threshold: 60 }, LIGHT, {
  multiPass: true,
  passCount: 4,
})`
  float radius = clamp(u_radius, 0.0, 100.0 * STRIDE);
  vec2 texel = (u_direction % 2 == 0 ? vec2(1.0, 0.0) : vec2(0.0, 1.0)) / u_resolution;
  // First a quarter of the way pixel by pixel, then the rest in steps as long as that.
  float near = radius / 4.0;
  float stride = u_direction < 2 ? 1.0 : max(near, 1.0);
  float reach = (u_direction < 2 ? near : min(radius, 3.0)) + 1.0;
  int taps = int(ceil(reach)) - 1;
  vec3 light = vec3(0.0);
  float weights = 0.0;
  for (int i = -taps; i <= taps; i++) {
    float weight = 1.0 - abs(float(i)) / reach;
    vec4 c = texture(u_texture, v_texCoord + float(i) * stride * texel);
    light += (u_direction == 0 ? lightOf(c, u_threshold / 100.0) : c.rgb * c.rgb) * weight;
    weights += weight;
  }
  light /= weights;
  if (u_direction < 3) {
    fragColor = vec4(sqrt(light), 1.0);
    return;
  }
  light = shining(light) * u_intensity / 100.0;
  c = texture(u_before, v_texCoord);
  vec3 lit = 1.0 - (1.0 - c.rgb * c.a) * (1.0 - light);
  float alpha = 1.0 - (1.0 - c.a) * (1.0 - max(light.r, max(light.g, light.b)));
  fragColor = vec4(clamp(lit / max(alpha, 0.00001), 0.0, 1.0), alpha);`

/**
 * Place, size and colour depend only on the number of the disc, so discs stand still over time.
 * The first check skips distant discs before their radius is worked out, and uses the larger of
 * both sizes in case they are swapped. A disc has its full light up to 0.3 of its radius and fades
 * from there.
 */
const bokeh = pixelEffect('bokeh', { intensity: 50, count: 20, minSize: 10, maxSize: 40 })`
  vec3 light = vec3(0.0);
  for (int i = 0; i < min(int(u_count), 50); i++) {
    float disc = float(i);
    vec2 middle = vec2(random(vec2(disc, 0.0)), random(vec2(disc, 1.0)));
    float away = distance(v_texCoord * u_resolution, middle * u_resolution);
    if (away >= max(u_minSize, u_maxSize)) continue;
    float radius = mix(u_minSize, u_maxSize, random(vec2(disc, 2.0)));
    if (away >= radius) continue;
    vec3 colour = vec3(random(vec2(disc, 3.0)), random(vec2(disc, 4.0)), random(vec2(disc, 5.0)));
    light += (0.5 + 0.5 * colour) * 0.3 * smoothstep(0.0, 1.0, (radius - away) / (0.7 * radius));
  }
  fragColor = vec4(min(c.rgb + light * u_intensity / 100.0, 1.0), c.a);`

/**
 * The position is rounded to a corner from 0 to 3: odd ones lie right, 2 and 3 at the bottom. The
 * light sways between 0.6 and 1 of its strength.
 */
const lightLeak = pixelEffect('lightLeak', { intensity: 50, color: [1, 0.667, 0], position: 1 })`
  int corner = int(clamp(u_position + 0.5, 0.0, 3.0));
  vec2 away = placeInFrame() - vec2(corner % 2 == 0 ? 0.1 : 0.9, corner < 2 ? 0.1 : 0.9);
  float glow = exp(-3.0 * dot(away, away)) * u_intensity / 100.0 * (0.8 + 0.2 * sin(u_time * 1.5));
  fragColor = vec4(1.0 - (1.0 - c.rgb) * (1.0 - u_color * glow), c.a);`

/**
 * Intensity acts twice: it scales the light and lowers the exponent. At 40 the exponent is 2.2,
 * which leaves mainly the peaks of the noise; at 100 it is 1 and the fire spreads.
 */
const filmBurn = pixelEffect('filmBurn', { intensity: 40, spread: 50 })`
  float intensity = u_intensity / 100.0;
  float fire = noise(v_texCoord * (u_spread / 100.0 * 3.0 + 1.0) + u_time * 0.5, 0.0);
  vec3 burn = vec3(1.0, 0.9, 0.7) * pow(fire, 3.0 - 2.0 * intensity) * intensity;
  fragColor = vec4(1.0 - (1.0 - c.rgb) * (1.0 - burn), c.a);`

export const filmLookShaders = [vignette, grain, lightRays, glow, bokeh, lightLeak, filmBurn]
