import type { EditorState, TimelineClip } from '@/common/project'
import { takesEffect } from '../effects/takers'
import { mapList, mapTracks } from './find'

type Masked = Pick<TimelineClip, 'effectInstances' | 'bezierMasks'>

const namedIn = ({ effectInstances = [] }: Masked) =>
  new Set(effectInstances.flatMap(({ maskIds }) => maskIds ?? []))

/** The clip with the masks of another: those that effects act in beside its own, those that cut it out in place of them. */
export function withMasksOf(to: TimelineClip, from: Masked, areForEffects: boolean): TimelineClip {
  const [ofTo, ofFrom] = [namedIn(to), namedIn(from)]
  const shown = from.effectInstances?.filter(({ effectId }) => takesEffect(to, effectId))
  const ofShown = namedIn({ effectInstances: shown })
  const own = to.bezierMasks ?? []
  const taken = (from.bezierMasks ?? [])
    .filter(({ id }) => (areForEffects ? ofShown.has(id) : !ofFrom.has(id)))
    // One that moves follows the pictures of its clip: where a take was cut, each piece keeps its own.
    .map((mask) => own.find(({ id, keyframes }) => id === mask.id && keyframes?.vertices?.length) ?? mask)
  const ids = new Set(taken.map(({ id }) => id))
  const kept = own.filter(({ id }) => !ids.has(id) && (areForEffects || ofTo.has(id)))
  return kept.length + taken.length > 0 || to.bezierMasks
    ? { ...to, bezierMasks: [...kept, ...structuredClone(taken)] }
    : to
}

/** The clip whose masks go on cutting nothing that told where an effect acts. */
function withFreedMasks(clip: TimelineClip, was: TimelineClip): TimelineClip {
  const [then, now] = [namedIn(was), namedIn(clip)]
  return mapList(clip, 'bezierMasks', (mask) =>
    then.has(mask.id) && !now.has(mask.id) ? { ...mask, isForEffects: true } : mask,
  )
}

/** An effect that goes, or acts on the whole picture again, leaves its clip whole. */
export function effectsLeaveMasks(before: EditorState, after: EditorState): EditorState {
  if (before.tracks === after.tracks) return after
  return mapTracks(after, (track) => {
    const old = before.tracks.find(({ id }) => id === track.id)
    if (!old || old === track) return track
    let known: Set<TimelineClip> | undefined
    const isOld = (clip: TimelineClip) => {
      known ??= new Set(old.clips)
      return known.has(clip)
    }
    return mapList(track, 'clips', (clip) => {
      const was = clip.bezierMasks?.length && !isOld(clip) && old.clips.find(({ id }) => id === clip.id)
      return was ? withFreedMasks(clip, was) : clip
    })
  })
}
