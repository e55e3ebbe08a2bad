import { isRecord } from '@/common/basics'
import {
  clipEnd,
  clipFieldsWhere,
  type EditorState,
  holdsSounds,
  isMainTrack,
  type TimelineClip,
} from '@/common/project'
import { allClips } from '../ops/find'
import { overlapsOn } from '../ops/overlaps'

/** The ids of all other clips that a clip names. */
const namedBy = (clip: TimelineClip): (string | undefined)[] =>
  clipFieldsWhere('names', 'clips').flatMap((name) => {
    const value: unknown = clip[name]
    return (isRecord(value) ? value.linkedClipId : value) as string | string[] | undefined
  })

/** Sounds that went with their pictures to where others are. */
function buriedSounds({ tracks, linkedPairs }: EditorState): string[] {
  const led = new Set(linkedPairs.map(({ audioClipId }) => audioClipId))
  return tracks
    .filter((track) => holdsSounds(track) && !track.locked)
    .flatMap(({ clips }) => overlapsOn(clips).flat())
    .map(({ id }) => id)
    .filter((id) => led.has(id))
}

/** What is wrong in a project, in words. */
export function faultsOf(state: EditorState): string[] {
  const open = allClips(state.tracks)
  const others = state.compositions.filter(({ id }) => id !== state.activeCompositionId)
  const all = [...open, ...others.flatMap(({ tracks }) => allClips(tracks))]
  const ids = new Set(all.map(({ id }) => id))
  const twice =
    all.length === ids.size ? [] : all.filter(({ id }, i) => all.findIndex((other) => other.id === id) !== i)
  const badTimes = all.filter(
    ({ start, duration, inPoint = 0, outPoint = 0, sourceIn = inPoint }) =>
      !(start >= 0 && duration > 0 && inPoint >= 0 && outPoint >= inPoint && sourceIn === inPoint) ||
      !Number.isFinite(start + duration + outPoint),
  )
  const named = open.flatMap(namedBy)
  const linked = state.linkedPairs.flatMap((pair) => [pair.videoClipId, pair.audioClipId])
  const selected = [state.selectedClipId, ...state.selectedClipIds]
  // A composition may name what lies outside of it.
  const references = state.activeCompositionId === 'comp-main' ? named : []
  return [
    ...twice.map(({ id }) => `two clips are called ${id}`),
    ...badTimes.map(
      ({ id, start, duration, inPoint, outPoint }) =>
        `${id} lies at ${start} for ${duration} and plays ${inPoint} to ${outPoint}`,
    ),
    ...[...references, ...linked, ...selected]
      .filter((id) => id && !ids.has(id))
      .map((id) => `no clip ${id}`),
    ...state.tracks
      .filter(isMainTrack)
      .flatMap(({ clips }) => overlapsOn(clips))
      .map(([one, other]) => `${one.id} ends at ${clipEnd(one)}, after ${other.id} begins at ${other.start}`),
    ...buriedSounds(state).map((id) => `the sound ${id} lies on another one`),
  ]
}
