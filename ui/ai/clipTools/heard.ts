import { clipAudioOf, GIVING_WAY, isSilenced } from '@/common/audio'
import { mapValues, pick } from '@/common/basics'
import { actionWith, type EditorAction, isNamedMusic, type OpenProject, soundBeside } from '@/common/editing'
import {
  clipEnd,
  type EditorState,
  findClip,
  isSameTime,
  SAME_TIME_S,
  sharedTime,
  type TimelineClip,
} from '@/common/project'
import { everMadeOf, markerAction, markerOf } from './results'

/** Whether a sound begins and ends with another one: only there it fades as that does. */
const edgesShared = (sound: TimelineClip, old: TimelineClip) => [
  isSameTime(sound.start, old.start),
  isSameTime(clipEnd(sound), clipEnd(old)),
]

/** A sound as loud as the one that it is heard in place of, and as important to the music around it. */
export function heardLike(sound: TimelineClip, old: TimelineClip): TimelineClip {
  const { effects: { autoLevel: _, ...effects } = {}, ...audio } = clipAudioOf(old)
  const keyframes = mapValues(pick(old.keyframes ?? {}, ['volume', 'pan']), (keys) =>
    keys?.map((key) => ({ ...key, time: key.time + old.start - sound.start })),
  )
  const [beginsWith, endsWith] = edgesShared(sound, old)
  return {
    ...sound,
    ...(old.essentialSoundType && { essentialSoundType: old.essentialSoundType }),
    audio: {
      ...audio,
      effects,
      muted: false,
      // Who translates what was turned off wants to hear it.
      volume: audio.volume || 100,
      fadeIn: beginsWith ? audio.fadeIn : 0,
      fadeOut: endsWith ? audio.fadeOut : 0,
    },
    props: { ...sound.props, ...pick(old.props ?? {}, GIVING_WAY) },
    keyframes,
  }
}

type Linked = Pick<EditorState, 'tracks' | 'linkedPairs' | 'media'>

/** A clip and those that are linked to it. */
export function withLinked({ tracks, linkedPairs }: Linked, { id }: TimelineClip): TimelineClip[] {
  const pairs = linkedPairs.map(({ videoClipId, audioClipId }) => [videoClipId, audioClipId])
  const ids = new Set([id, ...pairs.filter((pair) => pair.includes(id)).flat()])
  return tracks.flatMap(({ clips }) => clips.filter((clip) => ids.has(clip.id)))
}

/** Whether a sound goes along with a single picture. */
export const isOfOnePicture = ({ linkedPairs }: Pick<EditorState, 'linkedPairs'>, { id }: TimelineClip) =>
  linkedPairs.filter(({ audioClipId }) => audioClipId === id).length === 1

export function isMusicIn({ tracks }: Pick<EditorState, 'tracks'>, { id }: TimelineClip): boolean {
  const found = findClip(tracks, id)
  return Boolean(found && isNamedMusic(found.clip, found.track))
}

/** The media that were made to be heard in place of clips. */
export const madeInstead = (clips: TimelineClip[]) =>
  clips.flatMap((clip) =>
    (['aiVoiceSwap', 'aiDubbedSound', 'aiStems'] as const).flatMap((key) => everMadeOf(markerOf(clip, key))),
  )

/** The sounds that say what is said in a picture, neither music nor noises: linked to it, or else below a silent one. */
export function voicesBeside(state: Linked, film: TimelineClip): TimelineClip[] {
  const linked = withLinked(state, film)
  const spoken = [film.mediaId, ...madeInstead(linked)]
  const made = state.media.filter(({ source }) => source === 'ai-generated')
  const isVoice = ({ id, type, mediaId, props, essentialSoundType }: TimelineClip) =>
    id !== film.id &&
    type === 'audio' &&
    !props?.isDuckable &&
    (essentialSoundType ?? 'dialogue') === 'dialogue' &&
    (spoken.includes(mediaId) || made.every((item) => item.id !== mediaId))
  const voices = linked.filter(isVoice)
  const isOpen = film.type === 'video' && !markerOf(film, 'aiOwnVoice') && [film, ...voices].every(isSilenced)
  if (!isOpen) return voices
  const led = new Set(state.linkedPairs.map(({ audioClipId }) => audioClipId))
  const below = state.tracks.flatMap((track) =>
    track.clips.filter(
      (clip) =>
        isVoice(clip) &&
        !led.has(clip.id) &&
        !clip.sfxId &&
        !isNamedMusic(clip, track) &&
        sharedTime(clip, film) > SAME_TIME_S,
    ),
  )
  return [...voices, ...below]
}

const volumeOf = (clip: TimelineClip) => clipAudioOf(clip).volume ?? 100
/** The loudest first, and silent ones last. */
export const byLoudness = (one: TimelineClip, other: TimelineClip) =>
  Number(isSilenced(one)) - Number(isSilenced(other)) || volumeOf(other) - volumeOf(one)

/**
 * What is heard of a clip, the loudest first: its own sound, all microphones beside a picture, and of a microphone the
 * picture's sound, too. Of several microphones the camera's hears everybody. Music goes on beside a picture that is
 * heard itself, and so does all else where nobody's speech is meant.
 */
export function heardOf(state: Linked, clip: TimelineClip, isSpeech: boolean): TimelineClip[] {
  const films =
    clip.type === 'video' ? [clip] : withLinked(state, clip).filter(({ type }) => type === 'video')
  const others = films.flatMap((film) => {
    const isHeardIn = ({ id, mediaId }: TimelineClip) => id === clip.id || mediaId === film.mediaId
    const isQuiet = isSilenced(film)
    const voices = voicesBeside(state, film).filter((one) => isQuiet || (isSpeech && !isMusicIn(state, one)))
    const isSpoken = !isQuiet && voices.some(({ id }) => id === clip.id)
    const heard = clip.mediaId === film.mediaId ? voices : voices.filter(isHeardIn)
    return isSpoken ? [film, ...heard] : heard
  })
  const own = soundBeside(state, clip) ?? clip
  const isSilentPicture = own.type === 'video' && isSilenced(own) && others.length > 0
  return [...new Set(isSilentPicture ? others : [own, ...others])].toSorted(byLoudness)
}

export const muteAction = (clip: TimelineClip, muted: boolean): EditorAction =>
  actionWith('UPDATE_CLIP_AUDIO', { clipId: clip.id, audio: { ...clipAudioOf(clip), muted } })

/** Silences what is heard of a clip; a recorder that lies below several pictures goes on speaking for the others. */
export function silence(project: OpenProject, film: TimelineClip, sounds: TimelineClip[]) {
  for (const sound of sounds) {
    const state = project.state()
    const lane = findClip(state.tracks, sound.id)?.track.id
    const isOwn = sound.type === 'video' || isOfOnePicture(state, sound)
    const besideNow = () => project.state().tracks.find(({ id }) => id === lane)?.clips ?? []
    const pieces = () => besideNow().filter(({ mediaId }) => mediaId === sound.mediaId)
    for (const splitTime of isOwn ? [] : [film.start, clipEnd(film)]) {
      const crossing = pieces().find((clip) => clip.start < splitTime && clipEnd(clip) > splitTime)
      if (crossing) project.apply([{ type: 'SPLIT_CLIP', payload: { clipId: crossing.id, splitTime } }])
    }
    const isBelow = ({ start, duration }: TimelineClip) =>
      start + duration / 2 > film.start && start + duration / 2 < clipEnd(film)
    const below = isOwn ? [sound] : pieces().filter(isBelow)
    // Without its new voice, a picture would seem to speak through whatever lies below.
    const spoken = isSilenced(sound) ? [] : withLinked(state, sound).filter(({ type }) => type === 'video')
    const notes = spoken.flatMap(({ id }) => markerAction(project, id, 'aiOwnVoice', {}))
    project.apply([...notes, ...below.map((clip) => muteAction(clip, true))])
  }
}

/** Has a sound fade over to its neighbours as the one did in whose place it is heard. */
export function fadeLike(project: OpenProject, sound: TimelineClip, old: TimelineClip) {
  const { tracks, linkedPairs } = project.state()
  const isShared = edgesShared(sound, old)
  const isInRow = ({ id, type }: TimelineClip) =>
    type === 'video' || linkedPairs.some(({ audioClipId }) => audioClipId === id)
  const actions = [old.crossfadeIn, old.crossfadeOut].flatMap((fade, side): EditorAction[] => {
    const neighbour = findClip(tracks, fade?.linkedClipId)?.clip
    if (!fade || !neighbour || !isShared[side]) return []
    const touches = (clip: TimelineClip) =>
      clip.type === 'audio' &&
      (side === 0 ? isSameTime(clipEnd(clip), sound.start) : isSameTime(clip.start, clipEnd(sound)))
    // That one may have a new voice, too.
    const others = isSilenced(neighbour) ? tracks.flatMap(({ clips }) => clips).filter(touches) : [neighbour]
    const other = others.find((clip) => !isSilenced(clip) && isInRow(clip))
    if (!other) return []
    const [clipId1, clipId2] = side === 0 ? [other.id, sound.id] : [sound.id, other.id]
    const { linkedClipId: _, ...rest } = fade
    return [{ type: 'ADD_AUDIO_CROSSFADE', payload: { ...rest, clipId1, clipId2 } }]
  })
  if (actions.length > 0) project.apply(actions)
}

/** Takes what was placed for a clip before off its stretch of the timeline: two voices would say the same. */
export function liftEarlier(project: OpenProject, film: TimelineClip, media: string[]) {
  const { tracks, selectedClipIds } = project.state()
  const actions = tracks.flatMap(({ id, type, clips }) =>
    clips.flatMap((clip): EditorAction[] => {
      const inTime = Math.max(clip.start, film.start)
      const outTime = Math.min(clipEnd(clip), clipEnd(film))
      return type === 'audio' && clip.id !== film.id && media.includes(clip.mediaId!) && outTime > inTime
        ? [{ type: 'LIFT_RANGE', payload: { inTime, outTime, trackIds: [id] } }]
        : []
    }),
  )
  if (actions.length === 0) return
  project.apply(actions)
  // Who works at the clip goes on there.
  const stay = selectedClipIds.filter((id) => findClip(project.state().tracks, id))
  project.apply([{ type: 'SELECT_CLIPS', payload: stay }])
}
