/*
 * Bends pictures by working backwards: for each pixel drawn, a shader computes the place in the
 * picture to read, so a shortened spoke enlarges what is seen. The first group moves places in
 * pixels, which keeps circles round, and reads through `mirrored`. Polar coordinates, sphere and
 * cylinder work in the frame instead, from 0 to 1, convert back with `fromFrame`, and leave clear
 * what they don't cover. `mirrored` folds a place once at each edge, -0.1 to 0.1 and 1.2 to 0.8,
 * which holds up to one picture's size beyond them.
 */
import { glEffect, pixelEffect } from './glsl'

/** The picture at another place; beyond its edges it is mirrored. `cut` goes by the frame, and leaves nothing there. */
const PLACES = `
vec4 mirrored(vec2 pixel) { return seen(1.0 - abs(1.0 - abs(pixel / u_resolution))); }
vec4 cut(vec2 place) {
  vec2 inside = clamp(min(place, 1.0 - place) * u_resolution * u_inFrame.zw + 0.5, 0.0, 1.0);
  vec4 c = seen(fromFrame(place));
  return inside.x * inside.y > 0.0 ? vec4(c.rgb, c.a * inside.x * inside.y) : vec4(0.0);
}
`

/**
 * Adds up noise of doubling fineness and halving strength; a complexity of 2.5 takes three
 * octaves, and 8 is the most. The second reading starts 100 further on, so x and y are pushed
 * independently. `reach` levels off: at scale 1 and frequency 3, an amount of 20 gives 12.5
 * pixels, and no amount gets past 33.3.
 */
const turbulentDisplace = glEffect('turbulentDisplace', {
  amount: 20,
  frequency: 3,
  complexity: 3,
  evolution: 0,
})`${PLACES}
float turbulence(vec2 at) {
  float sum = 0.0;
  float amplitude = 0.5;
  for (int octave = 0; octave < 8; octave++) {
    if (float(octave) >= u_complexity) break;
    sum += amplitude * fineNoise(at, 0.0);
    at *= 2.0;
    amplitude *= 0.5;
  }
  return sum;
}
void main() {
  vec2 at = v_texCoord * u_resolution / u_scale * u_frequency * 0.01;
  // Its whole range leads past so many eddies: more in a clip's few seconds would flicker.
  float drift = u_evolution * 20.0;
  vec2 push = vec2(turbulence(at + vec2(drift, 0.0)), turbulence(at + vec2(100.0, 100.0 + drift))) - 0.5;
  // Further than a part of an eddy, and the picture would fall to pieces.
  float amount = max(u_amount, 0.0);
  float reach = amount / (1.0 + amount / u_scale * u_frequency * 0.01);
  fragColor = mirrored(v_texCoord * u_resolution + push * reach * 2.0);
}`

/** Moves what lies within a radius around a point. */
const inCircle = (id: string, defaults: Record<string, number | number[]>, rule: string) =>
  pixelEffect(id, { ...defaults, center: [0.5, 0.5] }, PLACES)`
  vec2 middle = u_center * u_resolution;
  vec2 spoke = v_texCoord * u_resolution - middle;
  float t = u_radius > 0.0 ? length(spoke) / u_radius : 1.0;
  if (t < 1.0) {
    ${rule}
  }
  fragColor = mirrored(middle + spoke);`

/**
 * The rule is GLSL that `inCircle` puts where `t`, the distance as a share of the radius, is below
 * 1. It should leave `spoke` alone as `t` nears 1, or a seam shows at the circle. Here the
 * defaults halve the spoke at the centre, which doubles the size, and take a quarter off halfway
 * out.
 */
const bulge = inCircle(
  'bulge',
  { radius: 200, height: 50, taper: 1 },
  'spoke *= 1.0 - pow(1.0 - t, u_taper) * u_height * 0.01;',
)

/**
 * Turns the spoke without changing its length. The square lets the turn fade out gently: 90
 * degrees at the centre are 22.5 halfway out.
 */
const twist = inCircle(
  'twist',
  { angle: 90, radius: 300 },
  `
    float turn = radians(u_angle) * (1.0 - t) * (1.0 - t);
    spoke = mat2(cos(turn), sin(turn), -sin(turn), cos(turn)) * spoke;`,
)

/**
 * Halves the spoke at the centre and divides it by 1 at the rim. The root can't become negative,
 * since the rule runs only for `t` below 1.
 */
const spherize = inCircle('spherize', { radius: 250 }, 'spoke /= sqrt(1.0 - t * t) + 1.0;')

/**
 * A sine starts to fold where its height passes the wavelength divided by 2π, about 6.28; dividing
 * by 7 stays just under that. So the default amplitude of 10 is held to 7.14 at a wavelength of
 * 50.
 */
const ripple = pixelEffect('ripple', { wavelength: 50, amplitude: 10, phase: 0, center: [0.5, 0.5] }, PLACES)`
  vec2 at = v_texCoord * u_resolution;
  vec2 spoke = at - u_center * u_resolution;
  float away = length(spoke);
  // Steeper, the picture would fold over itself.
  float height = min(u_amplitude, u_wavelength / 7.0);
  float wave = sin(away * 6.28318 / max(u_wavelength, 0.001) + radians(u_phase)) * height;
  bool isStill = away == 0.0 || u_wavelength <= 0.0;
  fragColor = mirrored(isStill ? at : at + spoke / away * wave);`

/**
 * The swapped `.yx` pushes x by a wave that runs along y, and the other way round. Frequency
 * counts whole waves across the picture.
 */
const wave = pixelEffect('wave', { amplitudeX: 10, amplitudeY: 10, frequency: 5, phase: 0 }, PLACES)`
  vec2 push = sin(v_texCoord.yx * u_frequency * 6.28318 + radians(u_phase));
  fragColor = mirrored(v_texCoord * u_resolution + push * vec2(u_amplitudeX, u_amplitudeY));`

/**
 * `bent` is the factor for a spoke of a given share of the longest one; dividing by `fit` makes it
 * 1 at the chosen edge. At amount 50 the centre is read at 0.855 of its distance and so looks
 * larger. The 1.3 keeps the angle below a quarter turn, where the tangent has no limit. Amount 0
 * leaves the picture practically unchanged.
 */
const fisheye = glEffect('fisheye', { amount: 50, centerX: 50, centerY: 50 })`${PLACES}
float bent(float share) {
  float power = max(0.001, abs(u_amount) / 100.0 * 1.3);
  return (u_amount > 0.0 ? tan(share * power) : atan(share * tan(power))) / share;
}
void main() {
  vec2 round = vec2(u_resolution.x / u_resolution.y, 1.0);
  vec2 middle = vec2(u_centerX, u_centerY) / 100.0;
  vec2 spoke = (v_texCoord - middle) * round;
  vec2 edge = min(middle, 1.0 - middle) * round;
  float reach = length(max(middle, 1.0 - middle) * round);
  // Always up to the frame's edge: to its farthest corner, or to the nearest point of it.
  float fit = bent(u_amount > 0.0 ? 1.0 : max(0.05, min(edge.x, edge.y) / reach));
  spoke *= bent(max(length(spoke) / reach, 0.001)) / fit;
  fragColor = mirrored((middle + spoke / round) * u_resolution);
}`

/**
 * Type 0 wraps the picture into a disc, x becoming the angle and y the distance from the middle;
 * the other unrolls a disc. `square` keeps it round in a wide frame: at 1600 by 900 it is (0.5625,
 * 1).
 */
const polarCoordinates = pixelEffect('polarCoordinates', { type: 0 }, PLACES)`
  vec2 size = u_resolution * u_inFrame.zw;
  vec2 square = min(size.x, size.y) / size;
  vec2 place = placeInFrame();
  vec2 spoke = (place - 0.5) / square;
  float angle = place.x * 6.28318;
  fragColor = cut(u_type < 0.5
    ? vec2(atan(spoke.y, spoke.x) / 6.28318 + 0.5, 2.0 * length(spoke))
    : vec2(cos(angle), sin(angle)) * square * place.y * 0.5 + 0.5);`

/** How far a point on a turning body is to the left and right of what faces the viewer, from 0 to 1. */
const AROUND = `
const float PI = 3.14159;
float around(float x, float z) {
  float turn = radians(u_rotation);
  return (atan(x * cos(turn) - z * sin(turn), x * sin(turn) + z * cos(turn)) / PI + 1.0) * 0.5;
}
`

/**
 * Radius 200 is 0.4 of the frame's shorter side. The height of the surface follows from x and y on
 * a unit sphere, and `around` turns it into a column: without rotation the visible half shows
 * columns 0.25 to 0.75. The rim fades over one pixel, and 0.3 of the colour remains without light.
 */
const sphere = pixelEffect(
  'ccSphere',
  { rotation: 0, radius: 200, lightAngle: 45, lightIntensity: 70 },
  AROUND,
)`
  vec2 frame = u_resolution * u_inFrame.zw;
  float size = u_radius / 500.0 * min(frame.x, frame.y);
  vec2 at = (placeInFrame() - 0.5) * frame / max(size, 0.001);
  float away = length(at);
  vec3 normal = vec3(at, sqrt(max(0.0, 1.0 - away * away)));
  c = seen(fromFrame(vec2(around(normal.x, normal.z), asin(clamp(normal.y, -1.0, 1.0)) / PI + 0.5)));
  float angle = radians(u_lightAngle);
  float light = max(0.0, dot(normal, normalize(vec3(cos(angle), -sin(angle), 0.5))));
  float inside = clamp((1.0 - away) * size + 0.5, 0.0, 1.0);
  fragColor = inside > 0.0
    ? vec4(c.rgb * (0.3 + light * u_lightIntensity / 100.0 * 0.7), c.a * inside)
    : vec4(0.0);`

/**
 * Stands upright, so rows stay as they are and only x is curved. `x` runs from -1 to 1 across the
 * body; position 100 moves it by a tenth of the frame's width.
 */
const cylinder = pixelEffect('ccCylinder', { rotation: 0, radius: 200, lightAngle: 45, position: 0 }, AROUND)`
  vec2 place = placeInFrame();
  float x = (place.x - 0.5 - u_position / 1000.0) / max(u_radius / 500.0, 0.001);
  float z = sqrt(max(0.0, 1.0 - x * x));
  c = seen(fromFrame(vec2(around(x, z), place.y)));
  float angle = radians(u_lightAngle);
  float light = max(0.0, x * cos(angle) + z * sin(angle));
  fragColor = abs(x) > 1.0 ? vec4(0.0) : vec4(c.rgb * (0.3 + 0.7 * light), c.a);`

export const bendShaders = [
  turbulentDisplace,
  bulge,
  twist,
  spherize,
  ripple,
  wave,
  fisheye,
  polarCoordinates,
  sphere,
  cylinder,
]
