import { isCaption } from '@/common/captions'
import { belongings, heldClips } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { listed, withWarnings } from './input'

const MOST_NAMED = 10

/** "3 captions, title". */
function named(clips: readonly TimelineClip[]): string {
  const others = clips.filter((clip) => !isCaption(clip)).map(({ id }) => id)
  const captions = clips.length - others.length
  const rest = others.length > MOST_NAMED ? [`${others.length - MOST_NAMED} more`] : []
  return listed([
    ...(captions > 0 ? [`${captions} caption${captions > 1 ? 's' : ''}`] : []),
    ...others.slice(0, MOST_NAMED),
    ...rest,
  ])
}

/** What a change took along by itself, and what it had to leave. */
export function alongWith(before: EditorState, after: EditorState) {
  const places = belongings(before, after)
  const held = heldClips(before.tracks)
  const clips = before.tracks.flatMap((track) => track.clips).filter(({ id }) => places.has(id))
  const free = clips.filter(({ id }) => !held.has(id))
  const isLeft = ({ id, start, duration }: TimelineClip) =>
    places.get(id)?.start === start && places.get(id)?.duration === duration
  const told = {
    taken_along: free.filter((clip) => places.get(clip.id) && !isLeft(clip)),
    deleted_along: free.filter(({ id }) => !places.get(id)),
  }
  const left = free.filter(isLeft)
  const stayed = clips.filter(({ id }) => held.has(id))
  return {
    ...Object.fromEntries(
      Object.entries(told).flatMap(([name, found]) => (found.length > 0 ? [[name, named(found)]] : [])),
    ),
    ...withWarnings([
      ...(left.length > 0
        ? [`${named(left)} lay over what is gone — delete_clip what belongs to that alone, such as a name`]
        : []),
      ...(stayed.length > 0 ? [`locked, so they stayed: ${named(stayed)}`] : []),
    ]),
  }
}
