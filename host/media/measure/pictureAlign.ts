import { upperMedian } from '@/common/basics'

/** Grey levels that a picture must change by to start a new shot … */
const CHANGE_LEVEL = 18
/** … and how many times the usual change that must be. */
const CHANGE_TIMES = 4

/** How much each grey frame differs from the one before, on average over its pixels. */
export function diffCurve(frames: Uint8Array, frameBytes: number): Float32Array {
  const curve = new Float32Array(Math.floor(frames.length / frameBytes))
  for (let frame = 1; frame < curve.length; frame++) {
    let sum = 0
    for (let i = frame * frameBytes; i < (frame + 1) * frameBytes; i++)
      sum += Math.abs(frames[i]! - frames[i - frameBytes]!)
    curve[frame] = sum / frameBytes
  }
  return curve
}

/** The frames that begin a new shot. */
export function shotStarts(curve: ArrayLike<number>): number[] {
  const changes = Array.from(curve).slice(1)
  const least = Math.max(CHANGE_LEVEL, CHANGE_TIMES * Math.max(1, upperMedian(changes)))
  const starts: number[] = []
  for (let k = 1; k < curve.length; k++)
    if (curve[k]! >= least && curve[k]! >= curve[k - 1]! && curve[k]! >= (curve[k + 1] ?? 0)) starts.push(k)
  return starts
}

/**
 * How much later the piece's picture changes than its sound says. `expect` gives the piece time where the sound
 * puts a time of the reference; changes more than `nearS` from there are others.
 */
export function pictureLag(
  refChanges: readonly number[],
  pieceChanges: readonly number[],
  expect: (time: number) => number,
  nearS = 0.25,
) {
  const lags: number[] = []
  for (const change of refChanges) {
    const wanted = expect(change)
    let nearest: number | null = null
    for (const found of pieceChanges) {
      const lag = found - wanted
      if (Math.abs(lag) <= nearS && (nearest === null || Math.abs(lag) < Math.abs(nearest))) nearest = lag
    }
    if (nearest !== null) lags.push(nearest)
  }
  return { offsetS: Math.round(upperMedian(lags) * 10_000) / 10_000, pairs: lags.length }
}
