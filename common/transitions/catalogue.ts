import type { Transition, TransitionSfx } from '@/common/project'
import type { TransitionParams } from './params'

/** A transition that can be put on a cut. */
export interface TransitionEntry {
  id: string
  type: string
  nameDe: string
  tag?: string
  defaultDurationMs: number
  params?: Partial<TransitionParams>
  sfx?: TransitionSfx
}

type Row = [
  id: string,
  nameDe: string,
  defaultDurationMs: number,
  tag?: string,
  params?: Partial<TransitionParams>,
]

const flicker = { color: '#E0162B', count: 2 }

const ROWS: readonly Row[] = [
  ['fade', 'Überblendung', 500, 'Beliebt'],
  ['crossfade', 'Kreuzblende', 600, 'Beliebt'],
  ['dip-black', 'Schwarzblende', 700],
  ['dip-white', 'Weißblende', 700],
  ['slide-left', 'Nach links', 500],
  ['slide-right', 'Nach rechts', 500],
  ['slide-up', 'Nach oben', 500],
  ['slide-down', 'Nach unten', 500],
  ['push-left', 'Schieben links', 500],
  ['push-right', 'Schieben rechts', 500],
  ['wipe-left', 'Wischen links', 500],
  ['wipe-right', 'Wischen rechts', 500],
  ['iris', 'Iris', 700],
  ['clock', 'Uhr', 700],
  ['zoom-in', 'Reinzoomen', 600],
  ['zoom-out', 'Rauszoomen', 600],
  ['zoom-blur', 'Zoom Blur', 600],
  ['blur-in', 'Blur rein', 600],
  ['motion-blur', 'Bewegungsunschärfe', 500],
  ['glitch-1', 'Glitch', 400, 'Effekt'],
  ['rgb-split', 'RGB Split', 400, 'Effekt'],
  ['flash', 'Blitz', 300, 'Effekt'],
  [
    'light-leak',
    'Lichtleck',
    300,
    'Licht',
    { colors: ['#FF7A00', '#FFD200', '#FFFFFF'], direction: 'left', intensity: 1, flicker },
  ],
  [
    'film-burn',
    'Filmbrand',
    350,
    'Licht',
    { colors: ['#FF3D00', '#FF9100', '#FFE082'], direction: 'left', intensity: 1 },
  ],
  ['color-flash', 'Farbblitz', 200, 'Licht', { colors: ['#FFFFFF'], intensity: 1 }],
  ['flash-flicker', 'Blitz mit Flackern', 300, 'Licht', { colors: ['#FFFFFF'], intensity: 1, flicker }],
  ['whip-pan', 'Reißschwenk', 250, 'Bewegung', { direction: 'left', intensity: 1 }],
  ['zoom-punch', 'Zoom-Punch', 250, 'Bewegung', { intensity: 1 }],
  ['shake', 'Wackeln', 300, 'Bewegung', { intensity: 1 }],
]

const SOUNDS: Readonly<Record<string, TransitionSfx | undefined>> = {
  'light-leak': { id: 'light-leak-shimmer', gainDb: -8 },
  'whip-pan': { id: 'whoosh', gainDb: -6 },
  'zoom-punch': { id: 'impact', gainDb: -8 },
}

export const TRANSITION_CATALOGUE: readonly TransitionEntry[] = ROWS.map(
  ([id, nameDe, defaultDurationMs, tag, params]) => ({
    id,
    type: id,
    nameDe,
    defaultDurationMs,
    ...(tag && { tag }),
    ...(params && { params }),
    ...(SOUNDS[id] && { sfx: SOUNDS[id] }),
  }),
)

export const newTransition = ({
  type,
  nameDe,
  defaultDurationMs,
  params,
  sfx,
}: TransitionEntry): Transition => ({
  type,
  name: nameDe,
  duration: defaultDurationMs / 1000,
  ...(params && { params: structuredClone(params) as Record<string, unknown> }),
  ...(sfx && { sfx: { ...sfx } }),
})
