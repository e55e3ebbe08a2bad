import type { TimelineClip } from '@/common/project'

/** Where the bed begins in a track so that the window still fits behind it. */
export function bedInPoint(startS: number, window: number, track: number): number {
  if (!(startS > 0)) return 0
  return track > 0 ? Math.max(0, Math.min(startS, track - window)) : startS
}

/** Two pieces may differ by less than anybody hears. */
const TINY_S = 0.000001
const NEAR_S = 0.01

/** Fills a stretch with copies of a clip that go on in the track from a place, and from its beginning again. */
export function piecesFrom(
  model: TimelineClip,
  { startS, length }: { startS: number; length: number },
  from: number,
): TimelineClip[] {
  const track = model.originalDuration ?? 0
  const pieces: TimelineClip[] = []
  let filled = 0
  let inPoint = track > 0 ? from % track : from
  while (filled + TINY_S < length) {
    const duration = track > 0 ? Math.min(length - filled, track - inPoint) : length - filled
    const piece = { start: startS + filled, duration, inPoint, outPoint: inPoint + duration }
    const number = pieces.length + 1
    const name = number > 1 && { id: `${model.id}_${number}`, title: `${model.title} · ${number}` }
    pieces.push({ ...model, ...name, ...piece })
    filled += duration
    inPoint = 0
  }
  return pieces
}

const END_S = 2
const AGAIN_S = 0.8

/** A song goes out with the film, and softly begins anew where it is too short. */
export const faded = (pieces: readonly TimelineClip[]): TimelineClip[] =>
  pieces.map((piece, at) => {
    const isLast = at === pieces.length - 1
    const fadeOut = Math.min(isLast ? END_S : AGAIN_S, piece.duration / 4)
    const audio = {
      ...piece.audio,
      ...(at > 0 && { fadeIn: Math.min(AGAIN_S, piece.duration / 4) }),
      fadeOut,
    }
    return { ...piece, audio }
  })

/** Pieces that go on in the track at once are heard as one. */
export const seamless = (pieces: readonly TimelineClip[]): TimelineClip[] =>
  pieces.map((piece) => {
    const { start, duration, inPoint = 0 } = piece
    const goesOn = pieces.some(
      (next) =>
        Math.abs(next.start - start - duration) < NEAR_S &&
        Math.abs((next.inPoint ?? 0) - inPoint - duration) < NEAR_S,
    )
    return goesOn ? { ...piece, audio: { ...piece.audio, fadeOut: 0 } } : piece
  })

/** Less would only be a noise. */
const LEAST_S = 0.5

/**
 * Music for further stretches of a film: each goes on in the track where the one before stopped, or from its beginning.
 */
export function continuedMusic(
  bed: readonly TimelineClip[],
  stretches: readonly { startS?: number; endS?: number; clipName?: string }[],
): TimelineClip[] {
  const [model] = bed
  if (!model) return []
  let played = bed.reduce((sum, { duration }) => sum + duration, 0)
  return stretches.flatMap(({ startS = 0, endS = 0, clipName }, at) => {
    const start = Math.max(0, startS)
    const length = endS - start
    if (!(length > LEAST_S)) return []
    const number = at + 2
    const next = { ...model, id: `${model.id}_${number}`, title: clipName || `Music ${number}` }
    const from = (model.inPoint ?? 0) + played
    played += length
    return piecesFrom(next, { startS: start, length }, from)
  })
}
