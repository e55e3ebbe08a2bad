/*
 * Loads a video candidate's stretch and stores stills from three places in it on the candidate.
 * Candidates that aren't videos or already have frames are skipped, and if no still can be made
 * `frames` stays unset.
 */
import { unlessStopped } from '@/making/model'
import type { SearchDeps } from '../deps/types'
import type { ClipCandidate, InsertSlot } from '../types'
import { fetchSection } from './fetch'

/** Where in the stretch a clip is looked at. */
const VIDEO_FRAMES_AT = [0.08, 0.5, 0.92]

/** Gives a clip pictures of what the insert would really show. */
export async function videoFrames(
  slot: InsertSlot,
  candidate: ClipCandidate,
  deps: SearchDeps,
): Promise<void> {
  const { frameAt } = deps
  if (candidate.kind !== 'video' || candidate.frames || !frameAt) return
  const section = await fetchSection(slot, candidate, deps).catch(unlessStopped(null))
  if (!section) return
  const { span, at, path, clean } = section
  if (clean === false) candidate.partClean = false
  const length = Math.max(0.1, span.endS - span.startS)
  // The shares count from `at`: with `at` 3 and a 4 s span, the stills lie at 3.32, 5 and 6.68.
  // One that fails is dropped alone.
  const found = await Promise.all(
    VIDEO_FRAMES_AT.map((share) => frameAt(path, at + length * share).catch(() => null)),
  )
  const frames = found.filter((frame) => frame !== null)
  if (frames.length === 0) return
  candidate.frames = frames.map(({ url }) => url)
  const sized = frames.find(({ width, height }) => width > 0 && height > 0)
  if (sized) candidate.frameSize = { width: sized.width, height: sized.height }
}
