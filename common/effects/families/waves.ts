import { color, slider, withPast } from '../parameters'
import { thumbnailGradient } from '../swatches'
import type { EffectDefinition } from '../types'

export const waveEffects: EffectDefinition[] = [
  {
    id: 'radioWaves',
    displayName: 'Radiowellen',
    category: 'stylize',
    description: 'Expandierende konzentrische Ringe vom Mittelpunkt',
    thumbnail: thumbnailGradient('#6366f1', '#a855f7'),
    tags: ['radio', 'waves', 'wellen', 'concentric', 'rings', 'audio'],
    renderFn: 'applyRadioWaves',
    gpuAccelerated: true,
    parameters: [
      withPast(slider('frequency', 'Frequenz', 2, [0.1, 10, 0.1], 'Waves per second')),
      withPast(slider('expansion', 'Expansion', 200, [10, 1000, 10], 'Expansion speed', { unit: 'px/s' })),
      slider('lifespan', 'Lebensdauer', 3, [0.5, 10, 0.1], 'Wave lifespan', {
        unit: 's',
        keyframeable: false,
      }),
      color('color', 'Farbe', '#ffffff', 'Wave color'),
      slider('strokeWidth', 'Strichbreite', 8, [1, 20, 0.5], 'Wave stroke width', { unit: 'px' }),
    ],
  },
]
