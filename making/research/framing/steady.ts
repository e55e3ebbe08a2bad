import { median, rounded } from '@/common/basics'
import { unlessStopped } from '@/making/model'

/** The brightness of a frame on a small grid. */
export type Signature = ArrayLike<number>

export interface SteadyDeps {
  frameAt?: (file: string, seconds: number) => Promise<string | { url: string } | null>
  signatureOf?: (address: string) => Promise<Signature>
  /** All of a stretch at once, which is many times faster than one by one. */
  signatures?: (
    file: string,
    stretch: { fromS: number; toS: number; everyS: number },
  ) => Promise<{ atS: number; signature: Signature }[]>
}

const STEP_S = 0.25
const MOST_STEPS = 40
/** A cut changes the picture this much, and much more than what moves in it. */
const CUT_CHANGE = 0.09
const CUT_FACTOR = 3

function changeBetween(a: Signature, b: Signature): number {
  let sum = 0
  for (let at = 0; at < a.length; at++) sum += Math.abs(a[at]! - (b[at] ?? 0))
  return sum / a.length / 255
}

async function look(file: string, from: number, to: number, deps: SteadyDeps) {
  const everyS = Math.max(STEP_S, (to - from) / MOST_STEPS)
  if (deps.signatures) {
    const all = await deps
      .signatures(file, { fromS: from, toS: to - 0.02, everyS })
      .catch(unlessStopped(null))
    if (all) return all
  }
  const { frameAt, signatureOf } = deps
  if (!frameAt || !signatureOf) return []
  const times: number[] = []
  for (let at = from; at < to - 0.02; at += everyS) times.push(rounded(at, 3))
  const lookAt = async (atS: number) => {
    const frame = await frameAt(file, atS)
    const address = typeof frame === 'string' ? frame : frame?.url
    return address ? [{ atS, signature: await signatureOf(address) }] : []
  }
  const found = await Promise.all(times.map((atS) => lookAt(atS).catch(unlessStopped([]))))
  return found.flat()
}

/** The stretch of a film that shows one shot, as near as possible to the wanted time; null when nobody can tell. */
export async function steadySection(
  file: string,
  { from = 0, to, seconds, prefer = from }: { from?: number; to: number; seconds: number; prefer?: number },
  deps: SteadyDeps,
) {
  if (!(to - from > 0)) return null
  const frames = await look(file, from, to, deps)
  if (frames.length < 2) return null
  const changes = frames.slice(1).map(({ signature }, at) => changeBetween(frames[at]!.signature, signature))
  const least = Math.max(CUT_CHANGE, CUT_FACTOR * median(changes))
  const cuts = changes.flatMap((change, at) =>
    change >= least ? [{ after: frames[at]!.atS, before: frames[at + 1]!.atS }] : [],
  )
  const starts = [from, ...cuts.map(({ before }) => before)]
  const ends = [...cuts.map(({ after }) => after), to]
  const shots = starts.map((start, at) => ({ start, end: ends[at]! })).filter(({ start, end }) => end > start)

  const length = Math.max(0.1, seconds)
  const answer = (start: number, end: number, clean: boolean) => ({
    startS: rounded(start, 2),
    endS: rounded(end, 2),
    /** It lies within one shot. */
    clean,
    cuts: cuts.length,
    frames: frames.length,
  })
  const nearest = shots
    .filter(({ start, end }) => end - start >= length - 1e-6)
    .map(({ start, end }) => Math.max(start, Math.min(end - length, prefer)))
    .sort((a, b) => Math.abs(a - prefer) - Math.abs(b - prefer))[0]
  if (nearest !== undefined) return answer(nearest, nearest + length, true)
  const [longest] = shots.toSorted((a, b) => b.end - b.start - (a.end - a.start))
  if (!longest) return answer(prefer, prefer + length, false)
  return answer(longest.start, Math.min(longest.end, longest.start + length), false)
}
