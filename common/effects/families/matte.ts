import { slider } from '../parameters'
import { effectsOf } from '../shaded'

const { painted } = effectsOf('matte')

export const matteEffects = [
  painted({
    id: 'simpleChoker',
    displayName: 'Einfacher Choker',
    description: 'Erweitert oder schrumpft den Alpha-Kanal (Matte)',
    swatch: ['#1e293b', '#64748b'],
    tags: ['choker', 'matte', 'alpha', 'edge', 'shrink', 'expand'],
    parameters: [
      slider('chokeAmount', 'Stärke', 0, [-10, 10, 0.5], 'Positive shrinks, negative expands', {
        unit: 'px',
      }),
    ],
  }),
  painted({
    id: 'matteChoker',
    displayName: 'Matte-Choker',
    description: 'Erweiterte Matte-Verfeinerung mit Weichheit und Schwellwert',
    swatch: ['#334155', '#94a3b8'],
    tags: ['matte', 'choker', 'refine', 'alpha', 'composite'],
    parameters: [
      slider('geometricSoftness', 'Geometrische Weichheit', 1, [0, 10, 0.5], 'Alpha blur amount', {
        unit: 'px',
      }),
      slider('choke', 'Choke', 0, [-100, 100, 1], 'Threshold shift', { unit: '%' }),
      slider('grayLevelSoftness', 'Graustufen-Weichheit', 50, [1, 100, 1], 'Alpha contrast', { unit: '%' }),
    ],
  }),
  painted({
    id: 'refineEdge',
    displayName: 'Kante verfeinern',
    description: 'Kantenbewusste Alpha-Bereinigung',
    swatch: ['#475569', '#cbd5e1'],
    tags: ['refine', 'edge', 'kante', 'matte', 'alpha', 'cleanup'],
    parameters: [
      slider('smooth', 'Glätten', 2, [0, 20, 0.5], 'Edge smoothing', { unit: 'px' }),
      slider('feather', 'Weichzeichnen', 1, [0, 20, 0.5], 'Edge feather', { unit: 'px' }),
      slider('contrast', 'Kontrast', 0, [-100, 100, 1], 'Edge contrast', { unit: '%' }),
      slider('shiftEdge', 'Kante verschieben', 0, [-100, 100, 1], 'Shift edge in/out', { unit: '%' }),
    ],
  }),
]
