import { captionTitle, newCaptionTrack } from '@/common/captions'
import { cutClip, type EditorAction } from '@/common/editing'
import { clipEnd, type TimelineClip, type TimelineTrack } from '@/common/project'

const isCaptionTrack = ({ type, name, locked }: TimelineTrack) =>
  type === 'text' && name.includes('Untertitel') && !locked

/** A caption that finds its place taken would go to the track's end, far from where it is said. */
const hasRoom = (track: TimelineTrack, clips: readonly TimelineClip[]) =>
  !track.clips.some((other) =>
    clips.some((clip) => clip.start < clipEnd(other) && other.start < clipEnd(clip)),
  )

/** Remembers what was heard, so that somebody's correction is known. */
export const madeCaption = (clip: TimelineClip): TimelineClip => ({
  ...clip,
  props: { ...clip.props, heardText: clip.props?.text },
})

/** Captions that were made from what is said carry this in their names; those written by hand don't. */
const isMade = ({ id }: TimelineClip) => id.startsWith('cap_')

/** Those of before only have their names to compare with. */
const isCorrected = ({ title, props = {} }: TimelineClip) =>
  props.heardText === undefined
    ? title !== undefined && title !== captionTitle(String(props.text ?? ''))
    : props.heardText !== props.text

/** What is said beside captions that stay. */
const beside = (clips: readonly TimelineClip[], kept: readonly TimelineClip[]) =>
  clips.flatMap((clip) => {
    const middle = clip.start + clip.duration / 2
    if (kept.some((other) => other.start <= middle && middle < clipEnd(other))) return []
    const before = kept.filter((other) => other.start < middle).map(clipEnd)
    const after = kept.filter((other) => other.start > middle).map(({ start }) => start)
    const [start, end] = [Math.max(clip.start, ...before), Math.min(clipEnd(clip), ...after)]
    const later = start > clip.start ? cutClip(clip, start)[1] : clip
    return [end < clipEnd(clip) ? cutClip(later, end)[0] : later]
  })

/** Edits that lay captions on a track for them, each at its time, in place of those that nobody has corrected. */
export function placeCaptions(tracks: readonly TimelineTrack[], all: readonly TimelineClip[]) {
  const made = tracks.filter(isCaptionTrack).flatMap((track) => track.clips.filter(isMade))
  const old = made.filter((clip) => !isCorrected(clip))
  const clips = beside(all, made.filter(isCorrected))
  const left = tracks.map((track) => ({ ...track, clips: track.clips.filter((clip) => !old.includes(clip)) }))
  const present = left.find((track) => isCaptionTrack(track) && hasRoom(track, clips))
  const track = present ?? newCaptionTrack(tracks)
  const actions: EditorAction[] = [
    ...clips.map(
      (clip): EditorAction => ({ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip } }),
    ),
  ]
  if (old.length)
    actions.unshift({
      type: 'DELETE_SELECTED_CLIPS',
      payload: { clipIds: old.map(({ id }) => id), forceRipple: false },
    })
  if (!present) actions.unshift({ type: 'ADD_TRACK', payload: { track, position: 0 } })
  return { trackId: track.id, count: clips.length, actions }
}
