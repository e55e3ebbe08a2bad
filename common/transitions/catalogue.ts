import type { Transition, TransitionSfx } from '@/common/project'
import type { TransitionParams } from './params'

interface TransitionRow {
  nameDe: string
  defaultDurationMs: number
  tag?: string
  /**
   * Both clips are one picture while it runs, unless each is changed for itself on its own side of the cut, or light
   * lies over each.
   */
  sides?: 'apart' | 'lit'
  /** What people can set of it, and how that begins. */
  params?: Partial<TransitionParams>
  /** What only new ones begin with. */
  first?: Partial<TransitionParams>
  sfx?: TransitionSfx
}

const flicker = { color: '#E0162B', count: 2 }
const directed = { direction: 'left', intensity: 1 } as const

/** The transitions that can be put on a cut. Whoever draws them lacks an entry for a new one and doesn't compile. */
const TRANSITIONS = {
  fade: { nameDe: 'Überblendung', defaultDurationMs: 500, tag: 'Beliebt' },
  crossfade: { nameDe: 'Kreuzblende', defaultDurationMs: 600, tag: 'Beliebt' },
  'dip-black': { nameDe: 'Schwarzblende', defaultDurationMs: 700 },
  'dip-white': { nameDe: 'Weißblende', defaultDurationMs: 700 },
  'slide-left': { nameDe: 'Nach links', defaultDurationMs: 500 },
  'slide-right': { nameDe: 'Nach rechts', defaultDurationMs: 500 },
  'slide-up': { nameDe: 'Nach oben', defaultDurationMs: 500 },
  'slide-down': { nameDe: 'Nach unten', defaultDurationMs: 500 },
  'push-left': { nameDe: 'Schieben links', defaultDurationMs: 500 },
  'push-right': { nameDe: 'Schieben rechts', defaultDurationMs: 500 },
  'wipe-left': { nameDe: 'Wischen links', defaultDurationMs: 500 },
  'wipe-right': { nameDe: 'Wischen rechts', defaultDurationMs: 500 },
  iris: { nameDe: 'Iris', defaultDurationMs: 700 },
  clock: { nameDe: 'Uhr', defaultDurationMs: 700 },
  'zoom-in': { nameDe: 'Reinzoomen', defaultDurationMs: 600 },
  'zoom-out': { nameDe: 'Rauszoomen', defaultDurationMs: 600 },
  'zoom-blur': { nameDe: 'Zoom Blur', defaultDurationMs: 600 },
  'blur-in': { nameDe: 'Blur rein', defaultDurationMs: 600 },
  'motion-blur': { nameDe: 'Bewegungsunschärfe', defaultDurationMs: 500, params: { direction: 'left' } },
  'glitch-1': { nameDe: 'Glitch', defaultDurationMs: 400, tag: 'Effekt' },
  'rgb-split': { nameDe: 'RGB Split', defaultDurationMs: 400, tag: 'Effekt', params: directed },
  flash: { nameDe: 'Blitz', defaultDurationMs: 300, tag: 'Effekt' },
  'light-leak': {
    nameDe: 'Lichtleck',
    defaultDurationMs: 300,
    tag: 'Licht',
    sides: 'lit',
    params: { colors: ['#FF7A00', '#FFD200', '#FFFFFF'], ...directed },
    first: { flicker },
    sfx: { id: 'light-leak-shimmer', gainDb: -8 },
  },
  'film-burn': {
    nameDe: 'Filmbrand',
    defaultDurationMs: 350,
    tag: 'Licht',
    sides: 'lit',
    params: { colors: ['#FF3D00', '#FF9100', '#FFE082'], ...directed },
  },
  'color-flash': {
    nameDe: 'Farbblitz',
    defaultDurationMs: 200,
    tag: 'Licht',
    sides: 'lit',
    params: { colors: ['#FFFFFF'], intensity: 1 },
  },
  'flash-flicker': {
    nameDe: 'Blitz mit Flackern',
    defaultDurationMs: 300,
    tag: 'Licht',
    sides: 'lit',
    params: { colors: ['#FFFFFF'], intensity: 1, flicker },
  },
  'whip-pan': {
    nameDe: 'Reißschwenk',
    defaultDurationMs: 250,
    tag: 'Bewegung',
    params: directed,
    sfx: { id: 'whoosh', gainDb: -6 },
  },
  'zoom-punch': {
    nameDe: 'Zoom-Punch',
    defaultDurationMs: 250,
    tag: 'Bewegung',
    sides: 'apart',
    params: { intensity: 1 },
    sfx: { id: 'impact', gainDb: -8 },
  },
  shake: {
    nameDe: 'Wackeln',
    defaultDurationMs: 300,
    tag: 'Bewegung',
    sides: 'apart',
    params: { intensity: 1 },
  },
} as const satisfies Record<string, TransitionRow>

type Rows = typeof TRANSITIONS
export type TransitionType = keyof Rows
/** Those that make one picture of both clips. */
export type MixingTransition = {
  [Type in TransitionType]: Rows[Type] extends { sides: string } ? never : Type
}[TransitionType]

export interface TransitionEntry extends TransitionRow {
  id: TransitionType
  type: TransitionType
}

export const TRANSITION_CATALOGUE: readonly TransitionEntry[] = (
  Object.entries(TRANSITIONS) as [TransitionType, TransitionRow][]
).map(([id, row]) => ({ id, type: id, ...row }))

/** How a kind of transition stands in the catalogue; kinds of older projects may not. */
export const transitionRow = (kind: string): Partial<TransitionRow> =>
  Object.hasOwn(TRANSITIONS, kind) ? TRANSITIONS[kind as TransitionType] : {}

export const newTransition = ({
  type,
  nameDe,
  defaultDurationMs,
  params,
  first,
  sfx,
}: TransitionEntry): Transition => ({
  type,
  name: nameDe,
  duration: defaultDurationMs / 1000,
  ...(params && { params: structuredClone({ ...params, ...first }) as Record<string, unknown> }),
  ...(sfx && { sfx: { ...sfx } }),
})
