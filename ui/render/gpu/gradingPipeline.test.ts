/*
 * Checks which steps gradingSteps picks for a grade and the exact parameters they carry.
 */
import { expect, it } from 'vitest'
import { gradingSteps } from './gradingPipeline'

// Exposure 50 becomes 50 / 100 * 3 = 1.5. Opposite saturations add up to 0 but still need their
// step, because either value alone asks for it.
it.each([
  ['nothing', { adjust: { contrast: 0 }, wheels: { gammaR: 0, gainB: 1 } }, []],
  ['exposure alone', { adjust: { exposure: 50 } }, [['exposure', { exposure: 1.5, gamma: 1 }]]],
  [
    'opposite saturations',
    { adjust: { vibrance: 20, saturation: -20 } },
    [['hue-saturation', { masterHue: 0, masterSaturation: 0, masterLightness: 0 }]],
  ],
  [
    'a negative vignette',
    { adjust: { effects: { vignette: -30, vignetteFeather: 10 } } },
    [['vignette', { amount: 30, midpoint: 50, roundness: 50, feather: 10 }]],
  ],
  [
    'one wheel',
    { wheels: { liftR: 0.1, gammaR: 0 } },
    [
      [
        'liftGammaGain',
        { lift: [0.1, 0, 0], gamma: [1, 1, 1], gain: [1, 1, 1], shadowWidth: 0.33, highlightStart: 0.67 },
      ],
    ],
  ],
])('runs only what a grade of %s needs', (_, record, steps) => {
  // The comparison is deep and ordered, so a surplus step fails too.
  expect(gradingSteps(record)).toEqual(steps)
})
