/*
 * Describes the radio waves effect, which `drawn` marks as GPU-accelerated and also gives a
 * processor routine, `applyRadioWaves`.
 */
import { color, slider, still, withPast } from '../parameters'
import { effectsOf, pixels } from '../shaded'

const { drawn } = effectsOf('stylize')

/**
 * `frequency` and `expansion` can be animated and carry `hasPast`, since rings already under way
 * depend on earlier values; `lifespan` is one value per clip.
 */
export const waveEffects = [
  drawn('radioWaves', 'Radiowellen', ['#6366f1', '#a855f7'], {
    description: 'Expandierende konzentrische Ringe vom Mittelpunkt',
    tags: ['radio', 'waves', 'wellen', 'concentric', 'rings', 'audio'],
    parameters: [
      withPast(slider('frequency', 'Frequenz', 2, [0.1, 10, 0.1], 'Waves per second')),
      withPast(slider('expansion', 'Expansion', 200, [10, 1000, 10], 'Expansion speed', 'px/s')),
      still(slider('lifespan', 'Lebensdauer', 3, [0.5, 10, 0.1], 'Wave lifespan', 's')),
      color('color', 'Farbe', '#ffffff', 'Wave color'),
      pixels('strokeWidth', 'Strichbreite', 8, [1, 20, 0.5], 'Wave stroke width'),
    ],
  }),
]
