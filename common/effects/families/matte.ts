import { slider } from '../parameters'
import { thumbnailGradient } from '../swatches'
import type { EffectDefinition } from '../types'

export const matteEffects: EffectDefinition[] = [
  {
    id: 'simpleChoker',
    displayName: 'Einfacher Choker',
    category: 'matte',
    description: 'Erweitert oder schrumpft den Alpha-Kanal (Matte)',
    thumbnail: thumbnailGradient('#1e293b', '#64748b'),
    tags: ['choker', 'matte', 'alpha', 'edge', 'shrink', 'expand'],
    renderFn: 'applySimpleChoker',
    gpuAccelerated: false,
    parameters: [
      slider('chokeAmount', 'Stärke', 0, [-10, 10, 0.5], 'Positive shrinks, negative expands', {
        unit: 'px',
      }),
    ],
  },
  {
    id: 'matteChoker',
    displayName: 'Matte-Choker',
    category: 'matte',
    description: 'Erweiterte Matte-Verfeinerung mit Weichheit und Schwellwert',
    thumbnail: thumbnailGradient('#334155', '#94a3b8'),
    tags: ['matte', 'choker', 'refine', 'alpha', 'composite'],
    renderFn: 'applyMatteChoker',
    gpuAccelerated: false,
    parameters: [
      slider('geometricSoftness', 'Geometrische Weichheit', 1, [0, 10, 0.5], 'Alpha blur amount', {
        unit: 'px',
      }),
      slider('choke', 'Choke', 0, [-100, 100, 1], 'Threshold shift', { unit: '%' }),
      slider('grayLevelSoftness', 'Graustufen-Weichheit', 50, [1, 100, 1], 'Alpha contrast', { unit: '%' }),
    ],
  },
  {
    id: 'refineEdge',
    displayName: 'Kante verfeinern',
    category: 'matte',
    description: 'Kantenbewusste Alpha-Bereinigung',
    thumbnail: thumbnailGradient('#475569', '#cbd5e1'),
    tags: ['refine', 'edge', 'kante', 'matte', 'alpha', 'cleanup'],
    renderFn: 'applyRefineEdge',
    gpuAccelerated: false,
    parameters: [
      slider('smooth', 'Glätten', 2, [0, 20, 0.5], 'Edge smoothing', { unit: 'px' }),
      slider('feather', 'Weichzeichnen', 1, [0, 20, 0.5], 'Edge feather', { unit: 'px' }),
      slider('contrast', 'Kontrast', 0, [-100, 100, 1], 'Edge contrast', { unit: '%' }),
      slider('shiftEdge', 'Kante verschieben', 0, [-100, 100, 1], 'Shift edge in/out', { unit: '%' }),
    ],
  },
]
