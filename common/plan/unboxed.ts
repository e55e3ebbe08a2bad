import type { EditorAction } from '@/common/editing'
import { clipsById, type EditorState, type MediaItem, type TimelineClip } from '@/common/project'
import { arePartners, type Box, boxProps, intoBox, isInBox } from './box'
import type { Draft, Effect } from './draft'
import { isOver } from './lay'
import { clipsNamed } from './names'
import { mainClips } from './parts'

const WHOLE: Box = { x: 0, y: 0, w: 100, h: 100 }

const boxOf = ({ props }: TimelineClip) => props?.clipRect as Box | undefined

export const wholeFrame = (state: EditorState, medium: MediaItem | undefined) =>
  boxProps(state, medium, WHOLE)

/** A clip that a plan takes out of its box fills the frame, or all that runs have put into one. */
export const withoutBox = (draft: Draft, name: string | undefined): EditorAction[] =>
  (name ? clipsNamed(draft.placed, name) : draft.placed.filter(({ clip }) => draft.isOfRuns(clip)))
    .filter(({ clip, track }) => boxOf(clip) && !clip.locked && !track.locked)
    .flatMap(({ clip }) => intoBox(draft.state, clip, WHOLE))

/** Whether another picture fills the rest of the frame meanwhile. */
export function sharesFrame({ tracks }: Pick<EditorState, 'tracks'>, clip: TimelineClip): boolean {
  const box = boxOf(clip)
  const isBeside = (other: TimelineClip) => {
    const rest = boxOf(other)
    return box && rest && other.id !== clip.id && arePartners(box, rest) && isOver(clip, other)
  }
  return box !== undefined && tracks.some(({ clips }) => clips.some(isBeside))
}

/** Footage gets the whole frame where the picture beside it is missing, or has gone with this plan. */
export function unboxed(draft: Draft, before: EditorState): Effect {
  const old = new Map([...clipsById(before.tracks), ...draft.again])
  const set = draft.placed.flatMap(({ clip }) => {
    const [box, was] = [boxOf(clip), old.get(clip.id)]
    return box && box !== (was && boxOf(was)) ? [box] : []
  })
  const isLeft = (clip: TimelineClip) => {
    const [box, was] = [boxOf(clip)!, old.get(clip.id)]
    // A run has put it there, whatever the user has changed since, and this plan says nothing of it.
    if (!set.includes(box) && was?.planName !== undefined && sharesFrame(before, was)) return true
    // What fills the rest is missing, or is seen at another time since the user has moved clips.
    return (!was || set.includes(box)) && [...draft.emptyBoxes, ...set].some((one) => arePartners(box, one))
  }
  // What a plan wants to fill the frame is covered by no other picture.
  const wholes = mainClips(draft.state).filter((clip) => isInBox(clip, WHOLE) && set.includes(boxOf(clip)!))
  const isAlone = (clip: TimelineClip) =>
    isLeft(clip) && !sharesFrame(draft.state, clip) && !wholes.some((whole) => isOver(clip, whole))
  const alone = draft.placed.filter(
    ({ clip, track }) => boxOf(clip) && !track.locked && !clip.locked && isAlone(clip),
  )
  return { actions: alone.flatMap(({ clip }) => intoBox(draft.state, clip, WHOLE)) }
}
