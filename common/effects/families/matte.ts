/*
 * Describes tools that shrink, grow, soften or sharpen the edge of a clip's transparency. They
 * range from a single control to several combined ones, and go through one builder into the
 * exported list.
 */
import { effectsOf, percent, pixels, signed } from '../shaded'

/**
 * All three entries belong to the group 'matte' and leave renderFn out.
 */
const { painted } = effectsOf('matte')

/**
 * Both chokers share a sign rule: positive shrinks the matte and negative expands it. simpleChoker
 * starts at 0, the middle of -10 to 10, so it moves the edge neither way until changed. Steps of
 * 0.5 allow shifts finer than a pixel.
 */
export const matteEffects = [
  painted('simpleChoker', 'Einfacher Choker', ['#1e293b', '#64748b'], {
    description: 'Erweitert oder schrumpft den Alpha-Kanal (Matte)',
    tags: ['choker', 'matte', 'alpha', 'edge', 'shrink', 'expand'],
    parameters: [pixels('chokeAmount', 'Stärke', 0, [-10, 10, 0.5], 'Positive shrinks, negative expands')],
  }),
  painted('matteChoker', 'Matte-Choker', ['#334155', '#94a3b8'], {
    description: 'Erweiterte Matte-Verfeinerung mit Weichheit und Schwellwert',
    tags: ['matte', 'choker', 'refine', 'alpha', 'composite'],
    parameters: [
      pixels('geometricSoftness', 'Geometrische Weichheit', 1, [0, 10, 0.5], 'Alpha blur amount'),
      signed('choke', 'Choke', 'Positive shrinks, negative expands'),
      percent('grayLevelSoftness', 'Graustufen-Weichheit', 50, 'Alpha contrast', 1),
    ],
  }),
  painted('refineEdge', 'Kante verfeinern', ['#475569', '#cbd5e1'], {
    description: 'Kantenbewusste Alpha-Bereinigung',
    tags: ['refine', 'edge', 'kante', 'matte', 'alpha', 'cleanup'],
    parameters: [
      pixels('smooth', 'Glätten', 2, [0, 20, 0.5], 'Edge smoothing'),
      pixels('feather', 'Weichzeichnen', 1, [0, 20, 0.5], 'Edge feather'),
      signed('contrast', 'Kontrast', 'Edge contrast'),
      signed('shiftEdge', 'Kante verschieben', 'Shift edge in/out'),
    ],
  }),
]
