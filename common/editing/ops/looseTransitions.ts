import {
  CUT_TOLERANCE_S,
  clipEnd,
  type EditorState,
  inTimeOrder,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { mapKeeping, withClips } from './find'
import { isHeld } from './locks'

type Pair = readonly [from: TimelineClip, to: TimelineClip]

const hasTransition = ({ clips }: TimelineTrack) =>
  clips.some(({ transitionIn, transitionOut }) => transitionIn || transitionOut)

const pairsOf = (tracks: readonly TimelineTrack[]): Pair[] =>
  tracks
    .filter(hasTransition)
    .flatMap(({ clips }) =>
      inTimeOrder(clips).flatMap((to, i, ordered) => (i ? [[ordered[i - 1]!, to] as const] : [])),
    )

const goesOver = ([from, to]: Pair) =>
  Boolean(from.transitionOut && to.transitionIn) && Math.abs(to.start - clipEnd(from)) <= CUT_TOLERANCE_S

/**
 * A transition over a cut belongs to both of its clips: with another one beside it, either would fade for no reason.
 * Two that meet now, each with a half of its own, go over into one another.
 */
export function withoutLooseTransitions(before: EditorState, after: EditorState): EditorState {
  const same = new Set(after.tracks)
  const shared = pairsOf(before.tracks.filter((track) => !same.has(track))).filter(goesOver)
  if (!shared.length) return after
  const now = pairsOf(after.tracks)
  const met = new Set(now.map(([from, to]) => `${from.id} ${to.id}`))
  const over = now.filter(goesOver)
  const [leaving, coming] = [0, 1].map((side) => new Set(over.map((pair) => pair[side]!.id)))
  const parted = shared.filter(([from, to]) => !met.has(`${from.id} ${to.id}`))
  const outs = new Set(parted.flatMap(([{ id }]) => (leaving!.has(id) ? [] : [id])))
  const ins = new Set(parted.flatMap(([, { id }]) => (coming!.has(id) ? [] : [id])))
  if (!outs.size && !ins.size) return after
  const tracks = mapKeeping(after.tracks, (track) =>
    withClips(
      track,
      mapKeeping(track.clips, (clip) =>
        (outs.has(clip.id) || ins.has(clip.id)) && !isHeld(track, clip)
          ? {
              ...clip,
              ...(outs.has(clip.id) && { transitionOut: null }),
              ...(ins.has(clip.id) && { transitionIn: null }),
            }
          : clip,
      ),
    ),
  )
  return { ...after, tracks }
}
