import type { Keyframe, TimelineClip } from '@/common/project'

interface Place {
  /** Seconds. */
  time: number
  value: number
}

/** Canvas pixels that a followed place may be missed by for the sake of fewer keyframes. */
const TOLERANCE = 0.3

/** Leaves out what a straight line between its neighbours shows as well. */
export function withoutStraights(places: readonly Place[], tolerance = TOLERANCE): Place[] {
  const kept = new Set([0, places.length - 1])
  const stretches: [from: number, to: number][] = [[0, places.length - 1]]
  while (stretches.length) {
    const [from, to] = stretches.pop()!
    const [a, b] = [places[from]!, places[to]!]
    let worst = { at: -1, miss: tolerance }
    for (let i = from + 1; i < to; i++) {
      const { time, value } = places[i]!
      const line = a.value + ((b.value - a.value) * (time - a.time)) / (b.time - a.time || 1)
      const miss = Math.abs(value - line)
      if (miss > worst.miss) worst = { at: i, miss }
    }
    if (worst.at < 0) continue
    kept.add(worst.at)
    stretches.push([from, worst.at], [worst.at, to])
  }
  return places.filter((_, i) => kept.has(i))
}

const MARK = 'tk-'

/** Whether a clip's position follows a place that was found in a film. */
export const isLed = ({ keyframes }: Pick<TimelineClip, 'keyframes'>): boolean =>
  keyframes?.posX?.some(({ id }) => id?.startsWith(MARK)) ?? false

/** Keyframes that lead a clip along a way; `name` makes their ids. */
export const followingKeyframes = (places: readonly Place[], name: string): Keyframe[] =>
  places.length
    ? withoutStraights(places).map(({ time, value }, i) => ({
        id: `${MARK}${i}-${name}`,
        time,
        value: Math.round(value * 100) / 100,
        easing: 'linear',
      }))
    : []
