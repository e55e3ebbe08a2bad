import { bandLevels } from './noiseIn'

/** Samples from one look at a sound to the next, at 48 kHz, and the looks before and behind a place that tell of its noise. */
const STEP = 12_000
const AROUND = 32
/** What lies under a sound is heard in so many of its moments alone. */
const PAUSES = 0.1
/** Decibels by which noise has to change to be another one. */
const OTHER = 3
/** Quieter noise isn't taken away. */
const LEAST = -80

/** How far values lie from the one that a tenth of them don't reach. One below it counts nine times as much as one above. */
function spread(values: readonly number[]): number {
  const floor = values.toSorted((a, b) => a - b)[Math.floor((values.length - 1) * PAUSES)]!
  return values.reduce((sum, value) => sum + Math.max(value - floor, (floor - value) * (1 / PAUSES - 1)), 0)
}

/** Seconds of a sound at which another noise begins. */
export function noiseChanges(samples: Float32Array): number[] {
  const bands: number[][] = []
  for (let from = 0; from + STEP <= samples.length; from += STEP)
    for (const [band, level] of bandLevels(samples, from).entries())
      (bands[band] ??= []).push(Math.max(LEAST, level))
  const looks = bands[0]?.length ?? 0
  const changes = Array.from({ length: looks }, (_, at) => {
    const [from, to] = [Math.max(0, at - AROUND), Math.min(looks, at + AROUND)]
    if (Math.min(at - from, to - at) < AROUND / 2) return 0
    const apart = bands.map(
      (levels) =>
        spread(levels.slice(from, to)) - spread(levels.slice(from, at)) - spread(levels.slice(at, to)),
    )
    return apart.reduce((sum, one) => sum + one, 0) / bands.length / (to - from)
  })
  return changes.flatMap((change, at) => {
    const near = changes.slice(Math.max(0, at - AROUND), at + AROUND + 1)
    const isStrongest = change > OTHER && change === Math.max(...near)
    return isStrongest ? [(at * STEP) / 48_000] : []
  })
}
