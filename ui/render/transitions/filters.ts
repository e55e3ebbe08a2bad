/*
 * Turns the running phases of a clip into one SVG filter, described as plain data, or null. The
 * first phase of a listed kind that is strong enough decides, and its direction lays a single
 * length along x or y. The filter id depends on the clip's keys and not on the moment, so it holds
 * while the numbers change.
 */
import { transitionKind } from '@/common/timeline'
import { normalizeTransitionParams } from './params'
import { beatAt, runningPhases, type TransitionClip, transitionPeak } from './phase'

const SVG_FILTER_TRANSITIONS: ReadonlySet<string> = new Set(['whip-pan', 'rgb-split', 'motion-blur'])

export type TransitionFilterSpec =
  | { id: string; kind: 'blur'; stdDeviation: [number, number] }
  | { id: string; kind: 'rgb'; dx: number; dy: number }
  /** Rows torn sideways by up to half of `reach`, other ones for each seed. */
  | { id: string; kind: 'bands'; reach: number; seed: number; pixel: number; width: number; height: number }
  | { id: string; kind: 'blocks'; size: number }

export const transitionFilterId = (clip: TransitionClip) =>
  `zq-tr-${(clip.layerKey || clip.id || 'clip').replace(/[^\w-]/g, '_')}`

/** The pixel filter of a motion transition, in canvas pixels. */
export function transitionFilterSpec(clip: TransitionClip): TransitionFilterSpec | null {
  for (const { transition, u } of runningPhases(clip)) {
    const kind = transitionKind(transition)
    if (!SVG_FILTER_TRANSITIONS.has(kind)) continue
    const { direction, intensity } = normalizeTransitionParams(transition)
    const strength = transitionPeak(u) * intensity
    // Too weak a phase does not end the search: a later one can still supply the filter.
    if (strength <= 0.001) continue
    const isVertical = direction === 'up' || direction === 'down'
    const along = (length: number): [number, number] => {
      const rounded = Number(length.toFixed(2))
      return isVertical ? [0, rounded] : [rounded, 0]
    }
    const id = transitionFilterId(clip)
    if (kind !== 'rgb-split') return { id, kind: 'blur', stdDeviation: along(60 * strength) }
    const beat = beatAt(u * 2 * (Number(transition?.duration) || 0.4))
    // The sine swings the factor between 0.5 and 1: at strength 1 the split is 14 to 28 pixels
    // long.
    const [dx, dy] = along(28 * strength * (0.75 + 0.25 * Math.sin(2.3 * beat)))
    return { id, kind: 'rgb', dx, dy }
  }
  return null
}
