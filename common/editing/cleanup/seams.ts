import { thousandths } from '@/common/basics'
import {
  clipEnd,
  type EditorState,
  holdsSounds,
  inTimeOrder,
  isMainTrack,
  mediumOf,
  SHORTEST_CLIP_S,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { isAsRecorded, sourceRangeOf } from '@/common/speed'
import { clipFile } from '@/common/timeline'
import { withEnd, withStart } from '../ops/edges'
import type { EditorAction } from '../reducer/table'
import { placeClipAt } from './edges'

/** Seconds: how far a shot's own change may lie from the cut. */
const SNAP_S = 0.3
/** The largest jump in the recording that still counts as one take. */
const SEAM_GAP_S = 0.25
/** How near an edge on another track must be to move along. */
const FOLLOW_S = 0.05
const TOUCH_S = 0.021
const MARGIN_S = 0.1
const SMALLEST_SHIFT_S = 0.005

/** A cut between two pieces of one recording. */
interface Seam {
  prev: TimelineClip
  next: TimelineClip
  /** Seconds in the recording. */
  at: number
  file: string
  track: TimelineTrack
}

/** Whether a clip may move along; by themselves all may that aren't locked. */
export type MayChange = (clip: TimelineClip) => boolean

/** When shots begin in a stretch of a file. */
export type FindShots = (
  file: string,
  stretch: { startS: number; durS: number },
) => Promise<{ success: boolean; times?: readonly number[] }>

/** At another speed the picture doesn't move by as much as the cut. */
const isPlain = ({ speed, isReversed }: TimelineClip) => !isReversed && isAsRecorded(speed)

function seamsOf({ tracks, media }: Pick<EditorState, 'tracks' | 'media'>, mayChange: MayChange): Seam[] {
  const fileOf = (clip: TimelineClip) => clipFile(clip, mediumOf(clip, media))
  return tracks
    .filter(({ type, locked }) => type === 'video' && !locked)
    .flatMap((track) => {
      const clips = inTimeOrder(track.clips.filter(({ type }) => type !== 'image'))
      return clips.slice(1).flatMap((next, index): Seam[] => {
        const prev = clips[index]!
        const at = sourceRangeOf(next).in
        const jump = at - sourceRangeOf(prev).out
        const isSeam =
          prev.mediaId !== undefined &&
          prev.mediaId === next.mediaId &&
          jump >= -TOUCH_S &&
          jump <= SEAM_GAP_S &&
          Math.abs(clipEnd(prev) - next.start) <= TOUCH_S &&
          isPlain(prev) &&
          isPlain(next) &&
          mayChange(prev) &&
          mayChange(next)
        const file = isSeam ? fileOf(next) : null
        return file ? [{ prev, next, at, file, track }] : []
      })
    })
}

interface CutsOnShots {
  actions: EditorAction[]
  /** Old and new times in the recording. */
  moved: { at: number; to: number }[]
  seams: number
}

/** Moves cuts within a take onto the shot changes beside them, so that no picture of the neighbour flashes up. */
export async function cutsOnShotsActions(
  state: Pick<EditorState, 'tracks' | 'media'>,
  { shotStarts, mayChange = ({ locked }) => !locked }: { shotStarts: FindShots; mayChange?: MayChange },
  onProgress?: (percent: number) => void,
): Promise<CutsOnShots> {
  const seams = seamsOf(state, mayChange)
  const result: CutsOnShots = { actions: [], moved: [], seams: seams.length }
  /** Clips as they will be. */
  const changed = new Map<string, TimelineClip>()
  const now = (clip: TimelineClip) => changed.get(clip.id) ?? clip

  /** Titles and pictures that change with the cut go on doing so. */
  function follow(from: number, to: number) {
    for (const track of state.tracks) {
      if (holdsSounds(track) || track.locked || isMainTrack(track)) continue
      for (const original of track.clips) {
        const clip = now(original)
        if (original.type === 'image' || !mayChange(original)) continue
        const endsThere = Math.abs(clipEnd(clip) - from) <= FOLLOW_S
        if (!endsThere && Math.abs(clip.start - from) > FOLLOW_S) continue
        const next = endsThere ? withEnd(clip, to - clip.start) : withStart(clip, to)
        if (next.duration < SHORTEST_CLIP_S) continue
        changed.set(clip.id, next)
        result.actions.push(placeClipAt(next))
      }
    }
  }

  for (const [i, { at, file, prev, next, track }] of seams.entries()) {
    onProgress?.((100 * i) / seams.length)
    const stretch = {
      startS: thousandths(Math.max(0, at - SNAP_S - MARGIN_S)),
      durS: 2 * (SNAP_S + MARGIN_S),
    }
    const found = await shotStarts(file, stretch).catch(() => null)
    const near = (found?.success ? (found.times ?? []) : [])
      .filter((time) => Math.abs(time - at) <= SNAP_S + 1e-9)
      .sort((a, b) => Math.abs(a - at) - Math.abs(b - at))
    if (near[0] === undefined) continue
    const by = thousandths(near[0] - at)
    const [first, second] = [now(prev), now(next)]
    const isTooShort = Math.min(first.duration + by, second.duration - by) < SHORTEST_CLIP_S
    if (Math.abs(by) < SMALLEST_SHIFT_S || isTooShort) continue
    const cut = clipEnd(first)
    changed.set(prev.id, withEnd(first, first.duration + by))
    changed.set(next.id, withStart(second, second.start + by))
    result.actions.push({
      type: 'ROLL_EDIT',
      payload: { leftClipId: prev.id, rightClipId: next.id, editPoint: thousandths(cut + by) },
    })
    result.moved.push({ at, to: near[0] })
    if (isMainTrack(track)) follow(cut, cut + by)
  }
  return result
}
