import { point, select, slider } from '../parameters'
import { thumbnailGradient } from '../swatches'
import type { EffectDefinition } from '../types'

export const wipeEffects: EffectDefinition[] = [
  {
    id: 'linearWipe',
    displayName: 'Linearer Wischer',
    category: 'transition',
    description: 'Richtungsabhängiges Alpha-Wischen',
    thumbnail: thumbnailGradient('#1e293b', '#f8fafc'),
    tags: ['linear', 'wipe', 'wischer', 'transition', 'reveal'],
    renderFn: 'applyLinearWipe',
    gpuAccelerated: true,
    parameters: [
      slider('angle', 'Winkel', 0, [0, 360, 1], 'Wipe angle', { unit: '°' }),
      slider('transition', 'Übergang', 50, [0, 100, 0.5], 'Wipe completion', { unit: '%' }),
      slider('feather', 'Weichheit', 10, [0, 200, 1], 'Edge feather', { unit: 'px' }),
    ],
  },
  {
    id: 'radialWipe',
    displayName: 'Radialer Wischer',
    category: 'transition',
    description: 'Uhrzeiger-Wischen um einen Mittelpunkt',
    thumbnail: thumbnailGradient('#334155', '#94a3b8'),
    tags: ['radial', 'wipe', 'clock', 'uhrzeiger', 'transition', 'reveal'],
    renderFn: 'applyRadialWipe',
    gpuAccelerated: true,
    parameters: [
      slider('startAngle', 'Startwinkel', 0, [0, 360, 1], 'Start angle', { unit: '°' }),
      slider('transition', 'Übergang', 50, [0, 100, 0.5], 'Wipe completion', { unit: '%' }),
      slider('feather', 'Weichheit', 5, [0, 45, 0.5], 'Edge feather', { unit: '°' }),
      point('center', 'Zentrum', { x: 0.5, y: 0.5 }, 'Wipe center'),
    ],
  },
  {
    id: 'blockDissolve',
    displayName: 'Blockauflösung',
    category: 'transition',
    description: 'Pixelierte Auflösung mit zufälligen Blöcken',
    thumbnail: thumbnailGradient('#4b5563', '#d1d5db'),
    tags: ['block', 'dissolve', 'auflösung', 'pixel', 'transition'],
    renderFn: 'applyBlockDissolve',
    gpuAccelerated: false,
    parameters: [
      slider('blockWidth', 'Blockbreite', 20, [2, 200, 1], 'Block width', { unit: 'px' }),
      slider('blockHeight', 'Blockhöhe', 20, [2, 200, 1], 'Block height', { unit: 'px' }),
      slider('transition', 'Übergang', 50, [0, 100, 0.5], 'Dissolve completion', { unit: '%' }),
      slider('feather', 'Weichheit', 0, [0, 20, 0.5], 'Edge feather', { unit: 'px' }),
    ],
  },
  {
    id: 'venetianBlinds',
    displayName: 'Jalousie',
    category: 'transition',
    description: 'Streifenförmige Einblendung (horizontal oder vertikal)',
    thumbnail: thumbnailGradient('#0f172a', '#e2e8f0'),
    tags: ['venetian', 'blinds', 'jalousie', 'strips', 'transition'],
    renderFn: 'applyVenetianBlinds',
    gpuAccelerated: false,
    parameters: [
      select(
        'direction',
        'Richtung',
        'horizontal',
        [
          ['horizontal', 'Horizontal'],
          ['vertical', 'Vertikal'],
        ],
        'Blind direction',
      ),
      slider('width', 'Breite', 40, [5, 200, 1], 'Blind width', { unit: 'px' }),
      slider('transition', 'Übergang', 50, [0, 100, 0.5], 'Reveal completion', { unit: '%' }),
      slider('feather', 'Weichheit', 2, [0, 20, 0.5], 'Edge feather', { unit: 'px' }),
    ],
  },
]
