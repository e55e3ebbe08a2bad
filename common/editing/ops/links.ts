import { getOrMake, keptFor } from '@/common/basics'
import {
  type AudioCrossfade,
  areOfOneClip,
  type ClipField,
  type Composition,
  clipEnd,
  clipFieldsWhere,
  clipsById,
  type EditorState,
  isMainTrack,
  isOfClip,
  type LinkedPair,
  SAME_TIME_S,
  SEAM_S,
  sharedTime,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { ownerAmong } from './cutSounds'
import { startingAt } from './edges'
import { allClips, mapAllClips, mapKeeping, mapList, withClips } from './find'
import { mapFreeClips } from './locks'
import { renameMattes } from './mattes'

/** The candidate that shares most time with the clip; none when they share nothing but a rounding. */
export function nearest(clip: TimelineClip, candidates: TimelineClip[]): TimelineClip | undefined {
  let best: TimelineClip | undefined
  for (const candidate of candidates)
    if (sharedTime(clip, candidate) > (best ? sharedTime(clip, best) : SAME_TIME_S)) best = candidate
  return best
}

export const linkPair = (video: string, audio: string): LinkedPair => ({
  id1: video,
  id2: audio,
  videoClipId: video,
  audioClipId: audio,
})

/** Old clip id → the pieces that took its place; an empty list when it is gone. */
export type Replacements = Map<string, TimelineClip[]>
type Replaced = Pick<Replacements, 'get' | 'has'>

function replacePairs(state: Pick<EditorState, 'tracks' | 'linkedPairs'>, pieces: Replaced): LinkedPair[] {
  const isTouched = (pair: LinkedPair) => pieces.has(pair.videoClipId) || pieces.has(pair.audioClipId)
  if (!state.linkedPairs.some(isTouched)) return state.linkedPairs
  const clips = clipsById(state.tracks)
  const now = (id: string) => pieces.get(id) ?? (clips.has(id) ? [clips.get(id)!] : [])
  const known = new Set<string>()
  const led = new Set<TimelineClip>()
  /** Pieces that lie wholly beside their pictures, such as a word that goes on behind a cut. */
  const beside = new Map<TimelineClip, TimelineClip[]>()
  const linked = state.linkedPairs.flatMap((pair) => {
    if (!isTouched(pair)) return [pair]
    const videos = now(pair.videoClipId)
    const audios = now(pair.audioClipId)
    const matches = new Map<string, LinkedPair>()
    const match = (video?: TimelineClip, audio?: TimelineClip) => {
      if (!video || !audio || video.id === audio.id) return
      const key = `${video.id} ${audio.id}`
      // Clips that became one had a pair each.
      if (!known.has(key)) matches.set(key, linkPair(video.id, audio.id))
      known.add(key)
      led.add(audio)
    }
    for (const video of videos) match(video, nearest(video, audios))
    for (const audio of audios) {
      match(nearest(audio, videos), audio)
      getOrMake(beside, audio, () => []).push(...videos.filter(({ id }) => id !== audio.id))
    }
    return [...matches.values()]
  })
  const left = [...beside].flatMap(([audio, videos]) => {
    const closest = led.has(audio)
      ? []
      : videos.toSorted((a, b) => sharedTime(audio, b) - sharedTime(audio, a))
    return closest.slice(0, 1).map((video) => linkPair(video.id, audio.id))
  })
  return left.length > 0 ? [...linked, ...left] : linked
}

/** Who leads a clip after others took the place of its parent; null when none did. */
function leadersNow(clip: TimelineClip, pieces: Replaced) {
  const { id, parentClipId, parentPieces } = clip
  const old = parentPieces ?? (parentClipId ? [parentClipId] : [])
  if (!old.some((name) => pieces.has(name))) return null
  const now = old.flatMap((name) => pieces.get(name)?.map((piece) => piece.id) ?? [name])
  const others = [...new Set(now)].filter((name) => name !== id)
  const near = nearest(clip, pieces.get(parentClipId!) ?? [])?.id ?? parentClipId!
  return {
    parentClipId: others.includes(near) ? near : others[0],
    parentPieces: others.length > 1 ? others : undefined,
  }
}

type Carried = (clip: TimelineClip, pieces: Replaced) => Partial<TimelineClip> | null | undefined | false

const nothing = () => undefined
const PARTNERS = clipFieldsWhere('ties', 'partner')

/** How each tie of a clip goes over to the pieces that took the place of the other one. */
const CARRIED: Record<NonNullable<ClipField['ties']>, Carried> = {
  partner(clip, pieces) {
    let changes: Partial<TimelineClip> | undefined
    for (const key of PARTNERS) {
      const list = clip[key] ? pieces.get(clip[key]) : undefined
      const now = list && (nearest(clip, list) ?? list[0])?.id
      if (list) changes = { ...changes, [key]: now === clip.id ? undefined : now }
    }
    return changes
  },
  leader: leadersNow,
  owner(clip, pieces) {
    const owners = clip.sfxForClipId ? pieces.get(clip.sfxForClipId) : undefined
    return owners && owners.length > 0 && { sfxForClipId: ownerAmong(clip, owners)?.id }
  },
  neighbour({ crossfadeIn, crossfadeOut }, pieces) {
    if (!crossfadeIn && !crossfadeOut) return undefined
    const before = crossfadeIn && pieces.get(crossfadeIn.linkedClipId)
    const after = crossfadeOut && pieces.get(crossfadeOut.linkedClipId)
    if (!before && !after) return undefined
    const now = (fade: AudioCrossfade, clip?: TimelineClip) => clip && { ...fade, linkedClipId: clip.id }
    return {
      ...(before && { crossfadeIn: now(crossfadeIn, before.at(-1)) ?? null }),
      ...(after && { crossfadeOut: now(crossfadeOut, after[0]) ?? null }),
    }
  },
  // Effects and expressions name clips too, so these are renamed together.
  matte: nothing,
  group: nothing,
  ground: nothing,
}

const TIES = Object.values(CARRIED).filter((carried) => carried !== nothing)

/** Lets everything that named a clip name the piece that took its place. */
function replaceReferences(clip: TimelineClip, pieces: Replaced): TimelineClip {
  let next = renameMattes(clip, (id) => pieces.get(id)?.map((piece) => piece.id))
  for (const carried of TIES) {
    const change = carried(clip, pieces)
    if (change) next = { ...next, ...change }
  }
  return next
}

/** What names a clip that somebody else has cut, or made whole, at that moment names what that is now. */
export function namingPieces<Film extends Pick<EditorState, 'compositions' | 'linkedPairs'>>(
  film: Film,
): Film {
  const tracks = film.compositions.flatMap((composition) => composition.tracks ?? [])
  const there = clipsById(tracks)
  const found: Replacements = new Map()
  const piecesOf = (id: string) => [...there.values()].filter((clip) => areOfOneClip(clip.id, id))
  const get = (id: string) => {
    const pieces = there.has(id) ? [] : getOrMake(found, id, () => piecesOf(id))
    // One that is gone may come back.
    return pieces.length > 0 ? pieces : undefined
  }
  const pieces: Replaced = { get, has: (id) => get(id) !== undefined }
  const inFilm = (composition: Composition) =>
    mapAllClips(composition, (clip) => replaceReferences(clip, pieces))
  const links = replacePairs({ tracks, linkedPairs: film.linkedPairs }, pieces)
  const linkedPairs = links.filter((pair) => there.has(pair.videoClipId) && there.has(pair.audioClipId))
  return { ...film, compositions: mapKeeping(film.compositions, inFilm), linkedPairs }
}

/** Whatever a clip leads, cuts out or changes goes on with another one, while that is in its place. */
export const standIn = (state: EditorState, clipId: string, otherId: string): EditorState =>
  mapAllClips(state, (clip) => {
    if (clip.id === otherId) return clip
    const next = renameMattes(clip, (id) => (id === clipId ? [clipId, otherId] : undefined))
    const parents = next.parentPieces ?? [next.parentClipId]
    if (!next.parentClipId || !parents.includes(clipId)) return next
    return { ...next, parentPieces: [...parents.filter((id) => typeof id === 'string'), otherId] }
  })

/** Carries links, parents, crossfades and the selection from replaced clips over to their pieces. */
export function carryOver(state: EditorState, pieces: Replacements): EditorState {
  if (!pieces.size) return state
  const linkedPairs = replacePairs(state, pieces)
  // After a cut the later piece stays selected: that is where the editing goes on.
  const later = (id: string) => (pieces.has(id) ? pieces.get(id)!.at(-1)?.id : id)
  const isSelected = state.selectedClipIds.some((id) => pieces.has(id))
  const selectedClipIds = isSelected
    ? [...new Set(state.selectedClipIds.map(later).filter((id) => id !== undefined))]
    : state.selectedClipIds
  const selectedClipId = (state.selectedClipId && later(state.selectedClipId)) ?? selectedClipIds[0] ?? null
  const isSolo = allClips(state.tracks).some(({ id }) => isOfClip(id, state.soloClipId))
  const soloClipId = isSolo ? state.soloClipId : (pieces.get(state.soloClipId!)?.at(-1)?.id ?? null)
  const renamed = mapAllClips(state, (clip) => replaceReferences(clip, pieces))
  const next = mapList(renamed, 'essentialGraphics', (property) => {
    const clipId = pieces.get(property.clipId)?.[0]?.id
    return clipId ? { ...property, clipId } : property
  })
  return { ...next, linkedPairs, selectedClipIds, selectedClipId, soloClipId }
}

/** Who is linked to whom; made once for edits of many clips. */
export const partnerIndex = keptFor((pairs: readonly LinkedPair[]) => {
  const partners = new Map<string, string[]>()
  const add = (id: string, partner: string) => {
    const known = getOrMake(partners, id, () => [])
    if (!known.includes(partner)) known.push(partner)
  }
  for (const { id1, id2, videoClipId, audioClipId } of pairs) {
    add(videoClipId, audioClipId)
    add(audioClipId, videoClipId)
    if (id1 !== videoClipId && id1 !== audioClipId) {
      add(id1, id2)
      add(id2, id1)
    }
  }
  return (clipId: string): readonly string[] => partners.get(clipId) ?? []
})

export const partnersOf = (state: EditorState, clipId: string): readonly string[] =>
  partnerIndex(state.linkedPairs)(clipId)

const soundsByPicture = keptFor((pairs: readonly LinkedPair[]) => {
  const found = new Map<string, Set<string>>()
  for (const pair of pairs) getOrMake(found, pair.videoClipId, () => new Set()).add(pair.audioClipId)
  return found
})

/** The sounds that a picture leads. */
export const soundsOf = ({ linkedPairs }: Pick<EditorState, 'linkedPairs'>, clipId: string): string[] => [
  ...(soundsByPicture(linkedPairs).get(clipId) ?? []),
]

export const soundsOfAll = (
  { linkedPairs }: Pick<EditorState, 'linkedPairs'>,
  pictures: ReadonlySet<string>,
): ReadonlySet<string> =>
  new Set(linkedPairs.filter((pair) => pictures.has(pair.videoClipId)).map((pair) => pair.audioClipId))

/** A track's clips with the sounds that were taken out of them onto other tracks. */
export function clipsWithSounds(
  state: Pick<EditorState, 'tracks' | 'linkedPairs'>,
  { clips }: TimelineTrack,
): TimelineClip[] {
  const own = new Set(clips.map(({ id }) => id))
  const sounds = soundsOfAll(state, own)
  return [...clips, ...allClips(state.tracks).filter(({ id }) => sounds.has(id) && !own.has(id))]
}

/** Pictures take their sounds along, so that deleting, moving or cutting keeps both together. */
export function withLinkedSounds(
  { linkedPairs, linkedSelectionEnabled }: Pick<EditorState, 'linkedPairs' | 'linkedSelectionEnabled'>,
  clipIds: readonly string[],
): string[] {
  const ids = new Set(clipIds)
  if (linkedSelectionEnabled && linkedPairs.length)
    for (const { videoClipId, audioClipId } of linkedPairs) if (ids.has(videoClipId)) ids.add(audioClipId)
  return [...ids]
}

/** Whoever had pictures chosen with their sounds has all of these chosen after edits that cut them or nest their pictures. */
export function keepSoundsChosen(before: EditorState, after: EditorState): EditorState {
  if (after.linkedPairs === before.linkedPairs) return after
  const chosen = new Set(before.selectedClipIds)
  const sounds = [...soundsOfAll(before, chosen)]
  if (!sounds.length || !sounds.every((id) => chosen.has(id))) return after
  const selectedClipIds = withLinkedSounds(after, after.selectedClipIds)
  // The same list tells that nobody has chosen anything else.
  return selectedClipIds.length === after.selectedClipIds.length ? after : { ...after, selectedClipIds }
}

/** The picture that leads a sound. */
export const pictureOf = (state: EditorState, clipId: string): string | undefined =>
  state.linkedPairs.find((pair) => pair.audioClipId === clipId)?.videoClipId

const NONE: ReadonlySet<string> = new Set()

/** Sounds among these clips whose picture is none of them. */
function ledFromElsewhere(
  state: Pick<EditorState, 'tracks' | 'linkedPairs'>,
  clips: TimelineClip[],
): ReadonlySet<string> {
  const here = new Set(clips.map((clip) => clip.id))
  const led = state.linkedPairs.filter((pair) => here.has(pair.audioClipId) && !here.has(pair.videoClipId))
  if (!led.length) return NONE
  const there = new Set(allClips(state.tracks).map((clip) => clip.id))
  return new Set(led.filter((pair) => there.has(pair.videoClipId)).map((pair) => pair.audioClipId))
}

/** Sounds on these tracks whose picture lies on none of them. On the main track each clip makes room for itself. */
export const ledOn = (
  state: Pick<EditorState, 'tracks' | 'linkedPairs'>,
  ...tracks: TimelineTrack[]
): ReadonlySet<string> =>
  state.linkedPairs.length
    ? ledFromElsewhere(state, allClips(tracks.filter((track) => !isMainTrack(track))))
    : NONE

/** Whether a clip is a sound of a picture elsewhere. With its head cut off it can't move up: it would leave that one. */
export const isBoundToPicture = (state: Pick<EditorState, 'tracks' | 'linkedPairs'>, clip: TimelineClip) =>
  ledFromElsewhere(state, [clip]).size > 0 &&
  !state.tracks.some((track) => isMainTrack(track) && track.clips.some(({ id }) => id === clip.id))

/** Without the sounds whose picture moves too: they follow it by themselves. */
export function withoutFollowers(
  clips: readonly TimelineClip[],
  pairs: readonly LinkedPair[],
): TimelineClip[] {
  const ids = new Set(clips.map((clip) => clip.id))
  const followers = new Set(pairs.filter((pair) => ids.has(pair.videoClipId)).map((pair) => pair.audioClipId))
  return clips.filter((clip) => !followers.has(clip.id))
}

/**
 * Moves the linked partners of moved clips by the same amount. Those that moved themselves stay, and so does a
 * sound under two pieces of a picture of which only one moved.
 */
export function followMoves(state: EditorState, moves: Map<string, number>): EditorState {
  if (!moves.size || !state.linkedPairs.length) return state
  const following = new Map<string, number>()
  const partners = partnerIndex(state.linkedPairs)
  for (const [id, delta] of moves)
    for (const partner of partners(id))
      if (!moves.has(partner) && partners(partner).every((other) => moves.get(other) === delta))
        following.set(partner, delta)
  if (!following.size) return state
  const gone: Replacements = new Map()
  const moved = mapFreeClips(state, (clip, track) => {
    // The main track decides itself where its clips lie.
    const delta = isMainTrack(track) ? 0 : following.get(clip.id)
    if (delta && clipEnd(clip) + delta < SEAM_S) gone.set(clip.id, [])
    return delta ? startingAt(clip, clip.start + delta) : clip
  })
  if (!gone.size) return moved
  const isHeard = ({ id }: TimelineClip) => !gone.has(id)
  const tracks = mapKeeping(moved.tracks, (track) =>
    track.clips.every(isHeard) ? track : withClips(track, track.clips.filter(isHeard)),
  )
  return carryOver({ ...moved, tracks }, gone)
}

/** Which clips start elsewhere in the new list, and by how much. */
export function movesBetween(before: TimelineClip[], after: TimelineClip[]): Map<string, number> {
  const starts = new Map(before.map((clip) => [clip.id, clip.start]))
  const moves = new Map<string, number>()
  for (const clip of after) {
    const delta = clip.start - (starts.get(clip.id) ?? clip.start)
    if (delta) moves.set(clip.id, delta)
  }
  return moves
}

export function withoutLinksOf(pairs: LinkedPair[], clipId: string): LinkedPair[] {
  const rest = pairs.filter(({ id1, id2, videoClipId, audioClipId }) =>
    [id1, id2, videoClipId, audioClipId].every((id) => id !== clipId),
  )
  return rest.length === pairs.length ? pairs : rest
}
