/**
 * Turns the intensity of a look into a list of CSS filter functions, and keeps fixed filter
 * strings for effects that take no intensity. The two helpers write a number with at most four
 * decimals; Number drops trailing zeros, so 1 does not become 1.0000. CSS applies filters from
 * left to right, so changing their order can change the picture.
 */
const f = (name: string, value: number) => `${name}(${Number(value.toFixed(4))})`
/**
 * Apart from `f` because an angle needs its unit.
 */
const turn = (degrees: number) => `hue-rotate(${Number(degrees.toFixed(4))}deg)`

/** Looks by the name that clips keep; `n` is their intensity, 1 is the whole look. */
export const LOOK_PRESET_FILTERS: Readonly<Record<string, (n: number) => string[]>> = {
  cinematic: (n) => [
    f('saturate', 0.85 + 0.15 * n),
    f('contrast', 1 + 0.15 * n),
    f('brightness', 0.95 + 0.05 * n),
  ],
  vintage: (n) => [
    f('sepia', 0.3 * n),
    f('contrast', 1.1 * n),
    f('brightness', 0.9 + 0.1 * (1 - n)),
    f('saturate', 0.8 + 0.2 * (1 - n)),
  ],
  'teal-orange': (n) => [f('saturate', 1.2 * n), turn(-5 * n), f('contrast', 1.05 + 0.1 * n)],
  noir: (n) => [f('grayscale', 0.8 * n), f('contrast', 1.2 + 0.2 * n), f('brightness', 0.9 + 0.1 * (1 - n))],
  warm: (n) => [f('sepia', 0.15 * n), f('saturate', 1.1 + 0.1 * n), f('brightness', 1 + 0.05 * n)],
  // Terms with (1 - n) sink as the look grows: n = 0 gives 0deg, 1 and 1, which change nothing,
  // and n = 1 gives 10deg, 0.9 and 1.02.
  cool: (n) => [turn(10 * n), f('saturate', 0.9 + 0.1 * (1 - n)), f('brightness', 1 + 0.02 * n)],
  film: (n) => [
    f('sepia', 0.1 * n),
    f('contrast', 1.15 * n),
    f('saturate', 0.9 + 0.1 * (1 - n)),
    f('brightness', 0.95 + 0.05 * (1 - n)),
  ],
  matte: (n) => [
    f('contrast', 0.9 + 0.1 * (1 - n)),
    f('saturate', 0.85 + 0.15 * (1 - n)),
    f('brightness', 1.05 + 0.05 * n),
  ],
}

/** Effects of older projects, which have no settings. */
export const LEGACY_EFFECT_FILTERS: Readonly<Record<string, string>> = {
  blur: 'blur(4px)',
  sharpen: 'contrast(1.2)',
  glitch: 'hue-rotate(90deg) saturate(1.5)',
  vhs: 'sepia(0.3) contrast(1.1) brightness(0.9)',
  'film-grain': 'contrast(1.1) brightness(0.95)',
  vintage: 'sepia(0.4) contrast(1.1) brightness(0.9)',
  glow: 'brightness(1.2) contrast(1.1)',
  neon: 'saturate(2) brightness(1.3) contrast(1.2)',
  duotone: 'grayscale(1) sepia(1) hue-rotate(180deg)',
  chromatic: 'saturate(1.8) hue-rotate(10deg)',
}
