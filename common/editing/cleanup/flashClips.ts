/*
 * Plans, without running them, the edits that take out clips and black shorter than FLASH_S, and
 * reports what goes, with times as they are in the state passed in. A short clip on the main track
 * goes only if a neighbour can be stretched over its place; on other video tracks nothing fills
 * in. Black is handled separately: a picture beside it is lengthened, or else the gap is closed.
 * Clips are touched only where mayChange agrees.
 */
import {
  clipEnd,
  type EditorState,
  inTimeOrder,
  isMainTrack,
  isSameTime,
  type TimelineClip,
} from '@/common/project'
import { blackStretches } from '../ops/black'
import { headroom } from '../ops/limits'
import { soundsOf } from '../ops/links'
import type { EditorAction } from '../reducer/table'
import { grownAtEnd, grownAtStart, placeClipAt } from './edges'
import type { MayChange } from './seams'

/** A shorter picture is no picture, only a flash. */
export const FLASH_S = 0.2

interface RemovedFlash {
  track: string
  /** Seconds. */
  at: number
  s: number
}

/**
 * Without the margin a clip of 0.3 - 0.1 = 0.19999999999999998 s would count as a flash. A missing
 * duration counts as 0, so it is one.
 */
const isFlash = ({ duration }: TimelineClip) => (duration || 0) < FLASH_S - 1e-9

/** On the main track a neighbour fills the place, so that nothing after it moves; without one the flash stays. */
function fillPlaces(state: EditorState, clips: TimelineClip[], mayChange: MayChange) {
  const grown = new Map<string, TimelineClip>()
  const gone: TimelineClip[] = []
  const now = (clip: TimelineClip) => grown.get(clip.id) ?? clip
  const isLeaving = (clip: TimelineClip) => isFlash(clip) && mayChange(clip)
  for (const flash of clips.filter(isLeaving)) {
    const at = clips.indexOf(flash)
    // The search steps over other leaving flashes, but stops at a clip that mustn't change, which
    // then counts as no neighbour at all.
    const neighbours = [
      clips.slice(0, at).findLast((clip) => !isLeaving(clip)),
      clips.slice(at).find((clip) => !isLeaving(clip)),
    ]
    const [before, after] = neighbours.map((clip) => (clip && mayChange(clip) ? clip : undefined))
    // If the flash lasts 0.1 s and the clip before has only 0.04 s of headroom, the clip after
    // takes the place; with none after, the clip before is lengthened all the same.
    const isLong = before && (headroom(state, now(before)).end >= flash.duration || !after)
    if (isLong) grown.set(before.id, grownAtEnd(now(before), flash.duration))
    else if (after) grown.set(after.id, grownAtStart(now(after), now(after).start - flash.start))
    else continue
    gone.push(flash)
  }
  return { gone, fillings: [...grown.values()].map(placeClipAt) }
}

/** Black that flashes up between two pictures: one of them lasts longer, or else the film closes up. */
function blackFlashes(state: EditorState, mayChange: MayChange) {
  const main = state.tracks.find((track) => isMainTrack(track) && !track.locked)
  const clips = inTimeOrder(main?.clips ?? [])
  const removed: RemovedFlash[] = []
  const actions = blackStretches(state).flatMap(({ start, end, isEmpty }): EditorAction[] => {
    // No match gives -1 and black ahead of the first clip gives 0; either way there is no clip
    // before, and the stretch is left alone.
    const next = clips.findIndex((clip) => isSameTime(clip.start, end))
    const [before, after] = [clips[next - 1], clips[next]]
    const length = end - start
    if (!isEmpty || length >= FLASH_S || !before || !after || !isSameTime(clipEnd(before), start)) return []
    const grown =
      mayChange(before) && headroom(state, before).end >= length
        ? grownAtEnd(before, length)
        : mayChange(after) && headroom(state, after).start >= length
          ? grownAtStart(after, length)
          : undefined
    // Closing the gap shifts the clips from next on, so a single one that mustn't change keeps the
    // black.
    if (!grown && !clips.slice(next).every(mayChange)) return []
    removed.push({ track: main!.name, at: start, s: length })
    if (grown) return [placeClipAt(grown)]
    return [{ type: 'CLOSE_GAP', payload: { trackId: main!.id, time: start + length / 2 } }]
  })
  // Closing a gap moves all behind it.
  return { actions: actions.reverse(), removed }
}

/** Takes out clips and black that only flash up. */
export function noFlashActions(
  state: Pick<EditorState, 'tracks' | 'media' | 'linkedPairs'>,
  { mayChange = ({ locked }) => !locked }: { mayChange?: MayChange } = {},
): {
  actions: EditorAction[]
  removed: RemovedFlash[]
} {
  const removed: RemovedFlash[] = []
  const deletions: EditorAction[] = []
  const fillings: EditorAction[] = []
  const isLeaving = (clip: TimelineClip) => isFlash(clip) && mayChange(clip)
  // Holds ids from audio tracks too: a linked sound goes with its picture only if it is short
  // itself and may change.
  const short = new Set(state.tracks.flatMap(({ clips }) => clips.filter(isLeaving).map(({ id }) => id)))
  for (const track of state.tracks) {
    if (track.type !== 'video' || track.locked) continue
    const clips = inTimeOrder(track.clips ?? [])
    const places = isMainTrack(track)
      ? fillPlaces(state as EditorState, clips, mayChange)
      : { gone: clips.filter(isLeaving), fillings: [] }
    for (const { id, start, duration } of places.gone) {
      removed.push({ track: track.name, at: start, s: duration })
      // What is heard with it would be in the way of the neighbour's sound.
      for (const clipId of [id, ...soundsOf(state, id).filter((sound) => short.has(sound))])
        deletions.push({ type: 'DELETE_CLIP', payload: { clipId, forceRipple: false } })
    }
    fillings.push(...places.fillings)
  }
  const black = blackFlashes(state as EditorState, mayChange)
  // Deletions come before fillings, as a neighbour grown first would lie over a flash that is
  // still there.
  return { actions: [...black.actions, ...deletions, ...fillings], removed: [...black.removed, ...removed] }
}
