import { filterValues } from '@/common/basics'
import { sourceWaysOf } from '@/common/editing'
import { evaluateTimeRemap, keyframeValueAt, soundKeyframesAt } from '@/common/keyframes'
import { clipPropertiesOf, clipPropertyLabel, type Keyframe, type TimelineClip } from '@/common/project'

export const TIME_REMAP = 'timeRemap'

export type KeyframeLists = Readonly<Record<string, readonly Keyframe[]>>

/** Curves over a clip without a length need one. */
const NO_DURATION = 5
export const durationOf = (clip: TimelineClip) => clip.duration || NO_DURATION

export function curvesOf(clip: TimelineClip): KeyframeLists {
  const remap = clip.timeRemap?.enabled ? clip.timeRemap.keyframes : []
  const lists: KeyframeLists = { ...clip.keyframes, [TIME_REMAP]: remap }
  return filterValues(lists, (list) => Array.isArray(list) && list.length > 0)
}

export const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

const SOUND = new Set<string>(clipPropertiesOf('sound'))

/** What the film shows at that time, so that the drawn curve never tells another story. */
export function valueAt(curves: KeyframeLists, property: string, time: number): number {
  const list = curves[property] as Keyframe<number>[]
  if (property === TIME_REMAP) return evaluateTimeRemap(time, list)
  return SOUND.has(property)
    ? soundKeyframesAt(list, time)
    : numberOf(keyframeValueAt({ list }, 'list', time))
}

const SPEED_SPAN = 0.01

/** Change of the value per second. */
export function speedAt(curves: KeyframeLists, property: string, time: number, duration: number): number {
  const from = Math.max(0, time - SPEED_SPAN)
  const to = Math.min(duration, time + SPEED_SPAN)
  return to <= from
    ? 0
    : Math.abs(valueAt(curves, property, to) - valueAt(curves, property, from)) / (to - from)
}

export const nameOf = (property: string) =>
  property === TIME_REMAP ? 'Zeitverlauf' : clipPropertyLabel(property)

const GRAPH_PROPERTY_COLORS: Readonly<Record<string, string>> = {
  posX: '#ef4444',
  posY: '#22c55e',
  scale: '#3b82f6',
  scaleX: '#3b82f6',
  scaleY: '#8b5cf6',
  rotation: '#f59e0b',
  opacity: '#ec4899',
  anchorX: '#06b6d4',
  anchorY: '#14b8a6',
  skew: '#f97316',
  'trimPaths.start': '#10b981',
  'trimPaths.end': '#34d399',
  'shape.width': '#a855f7',
  'shape.height': '#d946ef',
  'stroke.width': '#6366f1',
  'fill.opacity': '#fb923c',
  [TIME_REMAP]: '#fbbf24',
}

export const colourOf = (property: string) => GRAPH_PROPERTY_COLORS[property] ?? 'var(--color-muted)'

/** A keyframe of a clip by its property and its place in the list. */
export interface KeyframeRef {
  property: string
  index: number
}

export const keyOf = ({ property, index }: KeyframeRef) => `${property}:${index}`
export function refOf(key: string): KeyframeRef {
  const at = key.lastIndexOf(':')
  return { property: key.slice(0, at), index: Number(key.slice(at + 1)) }
}

export const momentOf = (clip: TimelineClip, property: string, one: Keyframe, ways = sourceWaysOf(clip)) =>
  `${clip.id} ${property} ${Math.round(ways.toSource(one.time) * 1e5)}`

const momentsOf = (clip: TimelineClip, ways = sourceWaysOf(clip)) =>
  Object.entries(curvesOf(clip)).flatMap(([property, list]) =>
    list.map((one, index) => [keyOf({ property, index }), momentOf(clip, property, one, ways)] as const),
  )

/** Chosen keyframes by their pictures: others come and go, and a trim or another speed moves them all. */
export const chosenMoments = (clip: TimelineClip, keys: ReadonlySet<string>) =>
  new Set(momentsOf(clip).flatMap(([key, moment]) => (keys.has(key) ? [moment] : [])))

export const keysAt = (clip: TimelineClip, moments: ReadonlySet<string>) =>
  new Set(momentsOf(clip).flatMap(([key, moment]) => (moments.has(moment) ? [key] : [])))

/** What a menu on one of them means: all that are chosen with it, or that one alone. */
export const keyframesWith = (one: KeyframeRef, chosen: readonly KeyframeRef[]) =>
  chosen.some((other) => keyOf(other) === keyOf(one)) ? chosen : [one]
