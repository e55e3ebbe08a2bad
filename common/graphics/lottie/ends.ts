/*
 * Copies a closed flag that stands beside a path into the path as c, for still outlines and for
 * both ends of every keyframe; without such a flag the path comes back untouched.
 */
import type { LottieKeyframe, LottieValue } from './types'

/**
 * A c that an outline already has wins, because the outline is spread after the given one.
 */
const ended = (path: unknown, c: boolean): unknown =>
  Array.isArray(path) ? path.map((one) => ended(one, c)) : { c, ...(path as object) }

/** The oldest files say beside an outline whether it is closed, later ones in it. */
export function withEnds(path: LottieValue | undefined, closed: unknown): LottieValue | undefined {
  if (closed === undefined || !path?.k) return path
  const c = Boolean(closed)
  const isMoving = Array.isArray(path.k) && path.k.some((keyframe) => 't' in keyframe)
  if (!isMoving) return { ...path, k: ended(path.k, c) }
  const k = (path.k as LottieKeyframe[]).map((keyframe) => ({
    ...keyframe,
    ...(keyframe.s !== undefined && { s: ended(keyframe.s, c) }),
    ...(keyframe.e !== undefined && { e: ended(keyframe.e, c) }),
  }))
  return { ...path, k }
}
