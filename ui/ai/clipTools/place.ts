import { gainThrough, isSilenced } from '@/common/audio'
import { numberOr } from '@/common/basics'
import {
  actionWith,
  type EditorAction,
  heldClips,
  isNamedMusic,
  layClip,
  type OpenProject,
  piecesOf,
  playInstead,
  soundBeside,
} from '@/common/editing'
import { createEffectInstance } from '@/common/editing/effects'
import {
  type ClipProps,
  clipEnd,
  type EditorState,
  type EffectInstance,
  findClip,
  inTimeOrder,
  isOpenTrack,
  type MediaItem,
  mediumOf,
  nextTrack,
  sharedTime,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import { clipWays, sourceRangeOf } from '@/common/speed'
import { clipOfMedium, hasRoom, placeMedium, runsForwards, timelineEnd } from '@/common/timeline'
import {
  byLoudness,
  fadeLike,
  heardLike,
  heardOf,
  isMusicIn,
  isOfOnePicture,
  liftEarlier,
  madeInstead,
  muteAction,
  silence,
  voicesBeside,
  withLinked,
} from './heard'
import { type AiResultMarker, everMadeOf, inOneStep, mediaOf } from './results'

/** Seconds that nobody misses of a clip. */
const SHORT_S = 0.1

/** A sound lies at the playhead, or behind what the same voice says there already. */
function placeSound(state: EditorState, item: MediaItem) {
  const time = state.playheadPosition ?? 0
  const sound = clipOfMedium(item, time)
  const isSaidThere = (clip: TimelineClip) =>
    item.spokenBy !== undefined &&
    !hasRoom([clip], sound) &&
    mediumOf(clip, state.media)?.spokenBy === item.spokenBy
  const track = state.tracks.find((one) => isOpenTrack(one) && one.clips.some(isSaidThere))
  if (!track) return placeMedium(state, 'audio', time, sound.duration, sound)
  const ends = inTimeOrder(track.clips).map(clipEnd)
  const start = ends.find((start) => start > time && hasRoom(track.clips, { ...sound, start }))!
  return { track, isNew: false, start }
}

/**
 * Puts a film behind the last clip of a fitting track, a sound at the playhead and what was made for a clip behind the
 * film, and answers where it begins. Films are silent there unless somebody speaks in them. After an `effect` that it
 * needs come the looks of what it was made from.
 */
export function addAIResultToTrack(
  project: OpenProject,
  mediaId: string,
  {
    isHeard = false,
    isOfClip = false,
    effect,
    looks = [],
  }: { isHeard?: boolean; isOfClip?: boolean; effect?: string; looks?: EffectInstance[] } = {},
): number | null {
  const state = project.state()
  const item = state.media.find(({ id }) => id === mediaId)
  if (!item) return null
  const kind = item.type === 'audio' ? 'audio' : 'video'
  const place =
    kind === 'audio' && !isOfClip
      ? placeSound(state, item)
      : // What says the same as a clip and doesn't fit under it waits behind the film.
        placeMedium(state, kind, isOfClip ? timelineEnd(state.tracks) : (state.playheadPosition ?? 0))
  const clip = clipOfMedium(item, place.start)
  const props = { ...clip.props, volume: kind === 'audio' || isHeard ? 100 : 0 }
  const effectInstances = neededBy(item, effect, looks)
  const laid = layClip(place, { ...clip, props, ...(effect && { effectInstances }) })
  // Who works at a clip goes on there; else what was added is what the next keys mean.
  project.apply(isOfClip ? laid : [...laid, { type: 'SELECT_CLIP', payload: clip.id }], {
    label: 'KI-Ergebnis zur Timeline',
  })
  return place.start
}

/** What the picture of a medium needs, and after that the looks which it would have had itself. */
function neededBy({ id }: MediaItem, effect?: string, looks: readonly EffectInstance[] = []) {
  const instance = effect && createEffectInstance(effect)
  return instance ? [instance, ...looks].map((one, order) => ({ ...one, order, madeFor: id })) : []
}

/** What a clip plays of a sound that goes with its source: the clip may begin anywhere in that. Null when nothing. */
function soundFor(film: TimelineClip, item: MediaItem, begins: number): TimelineClip | null {
  const sound = clipOfMedium(item, film.start)
  const played = sourceRangeOf(film)
  const from = Math.max(0, played.in - begins)
  const to = Math.min(played.out - begins, item.duration || Infinity)
  if (to <= from) return null
  const pace = film.duration / (played.out - played.in)
  return {
    ...sound,
    type: 'audio',
    start: film.start + (from + begins - played.in) * pace,
    duration: (to - from) * pace,
    ...(film.speed && { speed: film.speed }),
    ...sourceRange(from, to),
  }
}

/**
 * Lays a sound under the clip that it was made for, on the first track with room there, and answers where it begins. It
 * goes along with the picture from then on, and is heard like an old one in whose place it comes.
 */
export function placeBeside(
  project: OpenProject,
  mediaId: string,
  film: TimelineClip,
  { begins = 0, old }: { begins?: number; old?: TimelineClip } = {},
): number | null {
  const { media, tracks, trackControls, linkedPairs } = project.state()
  const item = media.find(({ id }) => id === mediaId)
  const sound = item && soundFor(film, item, begins)
  if (!sound) return null
  const clip = old ? heardLike(sound, old) : sound
  const sounds = tracks.filter(({ type }) => type === 'audio')
  const home = findClip(tracks, (old ?? film).id)?.track
  const isMusic = home && isNamedMusic(clip, home)
  const level = (old && home && gainThrough(home, tracks, trackControls)) || 1
  const free = sounds.find(
    (track) =>
      isOpenTrack(track) &&
      (!old || gainThrough(track, tracks, trackControls) === level) &&
      !track.isMainAudioTrack &&
      // A voice there would be as quiet as the music, and taken for it.
      (isMusic || !isNamedMusic(clip, track)) &&
      hasRoom(track.clips, clip),
  )
  const track = free ?? nextTrack(tracks, 'audio')
  const picture = linkedPairs.find(({ audioClipId }) => audioClipId === film.id)?.videoClipId ?? film.id
  const link: EditorAction = { type: 'LINK_CLIPS', payload: { clipId1: clip.id, clipId2: picture } }
  const fader = actionWith('SET_TRACK_VOLUME', { trackId: track.id, volume: 100 * level })
  const laid = [...layClip({ track, isNew: !free }, clip), ...(free ? [] : [fader])]
  project.apply([...laid, link], { label: 'KI-Ergebnis zur Timeline' })
  if (old) fadeLike(project, clip, old)
  return clip.start
}

/** Effects that the picture of a clip needs, before its own; those of another picture of the same film go. */
function needed(
  { media }: EditorState,
  clip: TimelineClip,
  item: MediaItem,
  effect: string | undefined,
): EditorAction[] {
  const find = (wanted?: string | null) => media.find(({ id }) => id === wanted)
  const { effectInstances: shown = [] } = clip
  const own = shown.filter(
    ({ madeFor }) => !madeFor || find(madeFor)?.changeOf?.mediaId !== item.changeOf?.mediaId,
  )
  const isLaid = effect ? shown.some(({ effectId }) => effectId === effect) : own.length === shown.length
  if (isLaid) return []
  const looks = find(clip.mediaId)?.masterClipEffects
  const effectInstances = [...neededBy(item, effect, looks), ...own].map((one, order) => ({ ...one, order }))
  return [{ type: 'APPLY_EFFECT_STACK', payload: { clipId: clip.id, effectInstances } }]
}

/** The piece of a clip that a film made of it shows: what was cut longer meanwhile stays beside it as it was. */
function shownPiece(project: OpenProject, clip: TimelineClip, begins: number, { duration }: MediaItem) {
  const { toClip } = clipWays(clip)
  const source = sourceRangeOf(clip)
  const cuts = [begins, begins + (duration || Infinity)]
    .filter((time) => time > source.in + SHORT_S && time < source.out - SHORT_S)
    .map((time) => clip.start + toClip(time))
  for (const splitTime of cuts) {
    const crossing = piecesOf(project.state().tracks, clip.id).find((piece) => clipEnd(piece) > splitTime)
    if (crossing) project.apply([{ type: 'SPLIT_CLIP', payload: { clipId: crossing.id, splitTime } }])
  }
  const pieces = piecesOf(project.state().tracks, clip.id)
  return pieces.find((piece) => sourceRangeOf(piece).in > begins - SHORT_S) ?? clip
}

/** Quarters by which a picture was laid on its side; what is left was turned to set it straight. */
export const quarterTurns = (props: ClipProps = {}) => Math.round(numberOr(props.rotation) / 90)

/** What was painted further was cropped and mirrored before. */
const FILLING: ClipProps = {
  scale: 100,
  posX: 0,
  posY: 0,
  flipH: false,
  flipV: false,
  frameAspect: null,
  cropTop: 0,
  cropRight: 0,
  cropBottom: 0,
  cropLeft: 0,
}

/** Whether the recording with which a film is made is heard beside the clip: then nothing has to fall silent for it. */
const isSpokenBeside = ({ tracks }: EditorState, film: TimelineClip, recording: unknown) =>
  tracks
    .flatMap(({ type, clips }) => (type === 'audio' ? clips : []))
    .some((sound) => sound.mediaId === recording && !sound.audio?.muted && sharedTime(sound, film) > 0)

/**
 * Has a clip play the film or picture that was made of it, and answers where it begins. Where somebody speaks anew in
 * it, that takes the place of the old sound, unless the recording that it was made with lies beside the clip. Null when
 * it has not all that the clip shows.
 */
function playMade(
  project: OpenProject,
  whole: TimelineClip,
  marker: AiResultMarker,
  { isHeard, isSpokenAnew, isFilling }: Placing,
): number | null {
  if (whole.mediaId === marker.mediaId) return whole.start
  const item = project.state().media.find(({ id }) => id === marker.mediaId)
  if (!item || item.type === 'audio') return null
  const { begins = 0 } = marker
  const clip = shownPiece(project, whole, begins, item)
  const state = project.state()
  const played = playInstead(state, clip, item, { begins, hasSound: isHeard })
  if (!played) return null
  const replace = [...needed(state, clip, item, marker.effect), ...played]
  if (!isSpokenAnew) {
    const props = { ...FILLING, rotation: numberOr(clip.props?.rotation) - 90 * quarterTurns(clip.props) }
    const filling = isFilling ? [actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, props })] : []
    project.apply([...replace, ...filling])
    return clip.start
  }
  const isSpoken = isSpokenBeside(state, clip, marker.audioMediaId)
  const silenced = isSpoken ? [] : voicesBeside(state, clip).toSorted(byLoudness)
  const old = isSilenced(clip) ? silenced[0] : undefined
  silence(project, clip, silenced)
  liftEarlier(project, clip, everMadeOf(marker))
  const spoken = old && placeBeside(project, item.id, during(state, silenced, old, clip), { begins, old })
  project.apply([muteAction(clip, isSpoken || spoken != null), ...replace])
  return clip.start
}

/** What a clip would play between two times of the film, as far as its source reaches back. */
function stretched(clip: TimelineClip, from: number, end: number): TimelineClip {
  const source = sourceRangeOf(clip)
  const pace = (source.out - source.in) / clip.duration
  const start = Math.max(from, clip.start - source.in / pace)
  const sourceAt = (time: number) => source.in + (time - clip.start) * pace
  return { ...clip, start, duration: end - start, ...sourceRange(sourceAt(start), sourceAt(end)) }
}

/**
 * What a clip would play while one of these sounds is heard, also after somebody has cut that; a recorder below several
 * pictures speaks for the others, too.
 */
function during(state: EditorState, sounds: TimelineClip[], heard: TimelineClip, own: TimelineClip) {
  const pieces = inTimeOrder([heard, ...sounds.filter(({ mediaId }) => mediaId === heard.mediaId)])
  const [start, end] = [pieces[0]!.start, clipEnd(pieces.at(-1)!)]
  return isOfOnePicture(state, heard)
    ? stretched(own, start, end)
    : stretched(own, Math.max(start, own.start), Math.min(end, clipEnd(own)))
}

/**
 * What a picture's own sound plays: that may be cut earlier or later than the picture, and so may the recorder that is
 * heard in its place.
 */
export function ownSound(project: OpenProject, clip: TimelineClip): TimelineClip {
  const state = project.state()
  const linked = withLinked(state, clip)
  const sounds = linked.filter(({ type }) => type === 'audio')
  const beside = soundBeside(state, clip)
  const own = beside ? during(state, sounds, beside, beside) : clip
  const film = linked.find(({ type, mediaId }) => type === 'video' && mediaId === clip.mediaId)
  if (!film || !isSilenced(own) || !runsForwards(own)) return own
  const heard = voicesBeside(state, film).find(
    (voice) => !isSilenced(voice) && isOfOnePicture(state, voice) && !isMusicIn(state, voice),
  )
  return heard ? during(state, sounds, heard, own) : own
}

/** What a film that speaks anew is made of: its own sound, which falls silent for it, may begin earlier and end later. */
export function spokenWith(project: OpenProject, clip: TimelineClip, recording: unknown): TimelineClip {
  if (isSpokenBeside(project.state(), clip, recording)) return clip
  const sound = ownSound(project, clip)
  return stretched(clip, Math.min(sound.start, clip.start), Math.max(clipEnd(sound), clipEnd(clip)))
}

/** How a tool's results come onto the timeline. */
export interface Placing {
  /** People speak in them. */
  isHeard?: boolean
  /** What is said in them takes the place of what was said in the clip. */
  isSpokenAnew?: boolean
  /** They fill the frame as they are. */
  isFilling?: boolean
  /** They are sounds that belong under the clip. */
  isBeside?: boolean
  /** They are heard in place of the clip, which falls silent. */
  isInstead?: boolean
}

/** Puts all that was made for a clip onto the timeline, as one step, and answers where it begins. */
export function placeResult(project: OpenProject, clip: TimelineClip, marker: AiResultMarker, how: Placing) {
  const { isHeard = false, isBeside, isInstead } = how
  // Without its earlier voice, a silent picture would seem to speak through whatever lies below.
  const heard = isInstead ? heardOf(project.state(), clip, isHeard) : []
  const held = heldClips(project.state().tracks)
  const givesWay = isBeside ? heard.filter((sound) => !isSilenced(sound)) : [clip]
  if (givesWay.some(({ id }) => held.has(id)))
    throw new Error('Der Clip ist gesperrt. Entsperre ihn, dann kommt das Ergebnis an seine Stelle.')
  const step = inOneStep(project, 'KI-Ergebnis zur Timeline')
  const played = clip.type === 'image' || runsForwards(clip) ? playMade(step, clip, marker, how) : null
  if (played !== null) return played
  const { media } = project.state()
  const made = mediaOf(marker)
  const replaced = isInstead ? ownSound(project, clip) : clip
  const isThere = media.some((item) => made.includes(item.id) && soundFor(replaced, item, marker.begins ?? 0))
  const goesAlong = isBeside && runsForwards(clip) && isThere
  const { masterClipEffects: looks } = media.find(({ id }) => id === clip.mediaId) ?? {}
  if (goesAlong) {
    // A translation of the picture and one of its recorder say the same.
    const spoken = isHeard ? withLinked(project.state(), clip) : [clip]
    liftEarlier(step, replaced, [...everMadeOf(marker), ...(isInstead ? madeInstead(spoken) : [])])
  }
  const starts = made.map((id) =>
    goesAlong
      ? placeBeside(step, id, replaced, { begins: marker.begins, old: heard[0] })
      : addAIResultToTrack(step, id, { isHeard, isOfClip: true, effect: marker.effect, looks }),
  )
  const start = starts.find((found) => found !== null) ?? null
  if (goesAlong && start !== null) silence(step, replaced, heard)
  return start
}
