import { clamp, extentOf, generateId, mean } from '@/common/basics'
import type { EditorAction } from '@/common/editing'
import { keyframeValueAt } from '@/common/keyframes'
import { storedNumber } from '@/common/layout'
import {
  clipPropertiesOf,
  clipProperty,
  type EditorState,
  type Keyframe,
  propertyOfClip,
  type TimelineClip,
} from '@/common/project'
import { chosenWith } from '@/ui/editor/commands'

/** What of a clip can wiggle: a title has no width of its own. */
export const wigglingPropertiesOf = (clip: TimelineClip) =>
  clipPropertiesOf('place', 'opacity', 'stretch').filter((name) => propertyOfClip(clip, name)?.moves)

export interface WiggleSettings {
  property: string
  start: number
  end: number
  /** Keyframes a second. */
  frequency: number
  strength: number
  noise: 'smooth' | 'jagged'
}

/** Random keyframes around a property's base value. */
export function wiggleKeyframes(
  { property, start, end, frequency, strength, noise }: WiggleSettings,
  random: () => number = Math.random,
): Keyframe<number>[] {
  const count = Math.max(2, Math.round((end - start) * frequency))
  const spacing = (end - start) / (count - 1)
  const base = clipProperty(property)?.initial ?? 0
  const offsets = Array.from({ length: count }, () => (random() * 2 - 1) * strength)
  const smoothed = (index: number) => mean(offsets.slice(Math.max(0, index - 1), index + 2))
  return offsets.map((offset, index) => ({
    id: generateId('wiggle'),
    time: start + index * spacing,
    value: base + (noise === 'smooth' ? smoothed(index) : offset),
    easing: noise === 'smooth' ? 'ease-in-out' : 'linear',
  }))
}

/** Puts the new keyframes in place of those that lay in their stretch; the clip stays where it was put, or on its way. */
export function wiggleAction(
  clip: TimelineClip,
  property: string,
  keyframes: readonly Keyframe<number>[],
): EditorAction {
  const [from, to] = extentOf(keyframes.map(({ time }) => time))
  const old = clip.keyframes?.[property] ?? []
  const kept = old.filter(({ time }) => time < from || time > to)
  // Those of older projects don't say how much of them is the wiggle.
  const known = old.filter(({ id, wiggle }) => wiggle !== undefined || !id?.startsWith('wiggle'))
  const way = known.map(({ wiggle = 0, ...one }) => ({ ...one, value: Number(one.value) - wiggle }))
  const { initial = 0, unit, range } = clipProperty(property) ?? {}
  const placeAt = (time: number) => keyframeValueAt({ way }, 'way', time, storedNumber(clip, property))
  // Nothing is less than unseen, or more than opaque; further turns are some.
  const within = (value: number) => (unit === '%' && range ? clamp(value, ...range) : value)
  const added = keyframes.map((one) => {
    const place = placeAt(one.time)
    const value = within(one.value + place - initial)
    return { ...one, value, wiggle: value - place }
  })
  const merged = [...kept, ...added].sort((a, b) => a.time - b.time)
  return { type: 'SET_KEYFRAMES', payload: { clipId: clip.id, property, keyframes: merged } }
}

/** All chosen clips that have the property wiggle, each in its own way. */
export const wiggleActions = (state: EditorState, clip: TimelineClip, settings: WiggleSettings) =>
  chosenWith(state, clip, (one) =>
    wigglingPropertiesOf(one).some((name) => name === settings.property),
  ).flatMap(({ clip: one }) => {
    // A clip that is over before would only stand somewhere else.
    if (one.duration <= settings.start) return []
    const end = settings.end < clip.duration ? Math.min(settings.end, one.duration) : one.duration
    return wiggleAction(one, settings.property, wiggleKeyframes({ ...settings, end }))
  })
