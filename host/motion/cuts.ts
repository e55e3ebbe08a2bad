import type { FocusPlace } from '@/common/motion'

/** A filter that says on FFmpeg's error output where the film cuts. */
export const MARK_CUTS = 'scdet=t=8,metadata=print:key=lavfi.scd.time:file=pipe\\\\:2'

export const cutsIn = (said: string): number[] =>
  [...said.matchAll(/^lavfi\.scd\.time=([\d.]+)/gm)].map(([, time]) => Number(time))

/** What was seen in each shot, in order; a shot may have been too short to be looked at. */
export const inShots = <Seen extends { time: number }>(
  seen: readonly Seen[],
  cuts: readonly number[],
): Seen[][] =>
  [...cuts, Number.POSITIVE_INFINITY].map((end, i) =>
    seen.filter(({ time }) => time < end && (i === 0 || time >= cuts[i - 1]!)),
  )

const MIDDLE = { x: 50, y: 50 }

/** One way through all shots: it jumps from the last picture before a cut to the first one behind it. */
export function acrossCuts(
  shots: readonly (readonly FocusPlace[])[],
  cuts: readonly number[],
  fps: number,
): FocusPlace[] {
  // Between two pictures, so that rounding moves none to the wrong side.
  const jumps = cuts.map((cut) => cut - 0.5 / fps)
  return shots.flatMap((places, i) => {
    const [first = MIDDLE, last = first] = [places[0], places.at(-1)]
    const start = i ? [{ ...first, time: jumps[i - 1]! }] : []
    const end = i < jumps.length ? [{ ...last, time: jumps[i]! }] : []
    return [...start, ...places, ...end]
  })
}
