import { actionWith, type EditorAction, isNamedMusic, withoutFollowers, withoutHeld } from '@/common/editing'
import {
  type EditorState,
  findClip,
  holdsSounds,
  selectedClipIdsOf,
  sharedTime,
  type TimelineClip,
} from '@/common/project'

const isMostlyBeside = (a: TimelineClip, b: TimelineClip) =>
  sharedTime(a, b) > Math.min(a.duration, b.duration) / 2

/** Over more pictures than these, a sound may be music as well as a recorder that ran on. */
const MOST_OF_ONE_SOUND = 3

/**
 * Links the chosen clips that have no partner among the others: a sound with each picture that it lies beside. Where
 * all have one, it takes their links away. Who clicks a picture has its own sound chosen too, and who chooses the whole
 * film its music and titles, which belong to no picture of it.
 */
export function planLink(state: EditorState): EditorAction[] {
  const chosen = withoutHeld(state, selectedClipIdsOf(state), 2).flatMap(
    (id) => findClip(state.tracks, id) ?? [],
  )
  const ids = new Set(chosen.map(({ clip }) => clip.id))
  const pairs = state.linkedPairs.map(({ videoClipId, audioClipId }) => [videoClipId, audioClipId])
  const linked = new Set(pairs.flat())
  const linkedHere = new Set(pairs.filter((pair) => pair.every((id) => ids.has(id))).flat())
  const isSound = ({ clip, track }: (typeof chosen)[number]) => clip.type === 'audio' || holdsSounds(track)
  const films = chosen.filter((one) => !isSound(one) && one.clip.mediaId)
  const isOfMany = films.length > 1 && chosen.length > 2
  const sounds = chosen.filter((one) => isSound(one) && !(isOfMany && isNamedMusic(one.clip, one.track)))
  const known = isOfMany ? [...films, ...sounds] : chosen
  const left = chosen.length > 1 ? known.filter(({ clip }) => !linkedHere.has(clip.id)) : []
  const isUnclear = ({ clip }: (typeof chosen)[number]) =>
    films.filter((film) => sharedTime(film.clip, clip) > 0).length > MOST_OF_ONE_SOUND
  const unclear = new Set(sounds.filter(isUnclear))
  const links = new Map<string, EditorAction>()
  const link = (clipId1: string, clipId2: string) =>
    links.set([clipId1, clipId2].toSorted().join(' '), { type: 'LINK_CLIPS', payload: { clipId1, clipId2 } })
  const clear = known.filter((each) => !unclear.has(each))
  for (const one of clear.filter((each) => left.includes(each))) {
    const opposite = films.includes(one) ? clear.filter(isSound) : films
    const others = (opposite.length > 0 ? opposite : clear).filter((other) => other !== one)
    const nearest = others.toSorted((a, b) => sharedTime(b.clip, one.clip) - sharedTime(a.clip, one.clip))
    const meant = isOfMany
      ? nearest.filter(({ clip }) => isMostlyBeside(clip, one.clip))
      : nearest.slice(0, 1)
    for (const { clip } of isSound(one) ? meant : meant.slice(0, 1)) link(clip.id, one.clip.id)
  }
  if (links.size > 0 || left.some((one) => unclear.has(one))) return [...links.values()]
  const clips = chosen.flatMap(({ clip }) => (linked.has(clip.id) ? clip : []))
  return withoutFollowers(clips, state.linkedPairs).map(({ id: clipId }) =>
    actionWith('UNLINK_CLIPS', { clipId }),
  )
}
