import { clipAudioOf, GIVING_WAY } from '@/common/audio'
import { generateId } from '@/common/basics'
import {
  type EditorAction,
  layClip,
  newSourceOf,
  type OpenProject,
  piecesOf,
  soundBeside,
} from '@/common/editing'
import { createEffectInstance } from '@/common/editing/effects'
import {
  clipEnd,
  clipsOfFilm,
  type EditorState,
  type EffectInstance,
  emptyTrack,
  findClip,
  isOpenTrack,
  type MediaItem,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { clipOfMedium, placeMedium, runsForwards } from '@/common/timeline'

/** What a tool remembers of its last result, with the clip. */
export interface AiResultMarker {
  /** Milliseconds. */
  at: number
  mediaId?: string
  /** Further media that were made with it. */
  others?: readonly string[]
  /** Media of the results before it. */
  earlier?: readonly string[]
  url?: string | null
  size?: string
  /** Why it was made in a simpler way. */
  reason?: string
  savedBytes?: number
  audioMediaId?: string
  duration?: number
  /** The seconds of the source that a cleaned voice has. */
  span?: { from: number; to: number } | null
  voiceId?: string
  /** The second of the clip's source with which a sound begins that was made for it; its first when absent. */
  begins?: number
  /** What its clips need to look right, such as a key for a green background. */
  effect?: string
}

export type MarkerKey =
  | 'aiUpscale'
  | 'aiBgRemove'
  | 'aiCompress'
  | 'aiLipSync'
  | 'aiDubbing'
  | 'aiRemix'
  | 'aiVoiceClone'
  | 'aiVoiceIsolate'
  | 'aiReplace'
  | 'aiErase'
  | 'aiExtend'
  | 'aiFoley'
  | 'aiVoiceSwap'
  | 'aiDubbedSound'
  | 'aiSketch'
  | 'aiStems'

const qualityOf = (clip: Pick<TimelineClip, 'props'>) =>
  (clip.props?.quality ?? {}) as Partial<Record<string, unknown>>

export const markerOf = (clip: Pick<TimelineClip, 'props'>, key: MarkerKey): AiResultMarker | null =>
  (qualityOf(clip)[key] as AiResultMarker | undefined) ?? null

export const mediaOf = (marker: AiResultMarker | null): string[] =>
  marker?.mediaId ? [...(marker.others ?? []), marker.mediaId] : []

/** The media of a tool's last result and of those before it. */
export const everMadeOf = (marker: AiResultMarker | null): string[] => [
  ...(marker?.earlier ?? []),
  ...mediaOf(marker),
]

/** The changes that write a marker, or without a value take it away; others of the clip stay. */
export function markerAction(
  project: Pick<OpenProject, 'state'>,
  clipId: string,
  key: MarkerKey,
  value?: Omit<AiResultMarker, 'at'>,
): EditorAction[] {
  return piecesOf(project.state().tracks, clipId).map((clip) => {
    const { [key]: _, ...others } = qualityOf(clip)
    const quality = value ? { ...others, [key]: { ...value, at: Date.now() } } : others
    return { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, property: 'quality', value: quality } }
  })
}

/** The changes that let a clip forget a result; what plays of it goes on giving way to the next one. */
export function forgetActions(
  project: Pick<OpenProject, 'state'>,
  clip: TimelineClip,
  key: MarkerKey,
): EditorAction[] {
  const played = new Set(clipsOfFilm(project.state()).map(({ mediaId }) => mediaId))
  const earlier = everMadeOf(markerOf(clip, key)).filter((id) => played.has(id))
  return markerAction(project, clip.id, key, earlier.length > 0 ? { earlier } : undefined)
}

/**
 * Gives a picture that was made from another one's file the looks of that medium. What is painted green stays as it is:
 * a medium's looks come before the key of its clips, which have them instead.
 */
export const sameLooks = (
  medium: Pick<MediaItem, 'type' | 'masterClipEffects'> | null,
  { type, mediaId, effect }: Pick<MediaItem, 'type'> & { mediaId: string; effect?: string },
): EditorAction[] =>
  medium?.masterClipEffects?.length && medium.type === type && !effect
    ? [
        {
          type: 'UPDATE_MEDIA',
          payload: { mediaId, updates: { masterClipEffects: medium.masterClipEffects } },
        },
      ]
    : []

/** The project for a tool whose changes, made in a row, are one step of the history. */
export function inOneStep<Project extends Pick<OpenProject, 'apply'>>(
  project: Project,
  label: string,
): Project {
  const step = { label, partOf: `${label}_${Date.now()}` }
  return { ...project, apply: (actions) => project.apply(actions, step) }
}

/**
 * Puts a result behind the last clip of a fitting track, and answers where it begins. Films are silent there unless
 * somebody speaks in them. After an `effect` that it needs come the looks of what it was made from.
 */
export function addAIResultToTrack(
  project: OpenProject,
  mediaId: string,
  {
    isHeard = false,
    effect,
    looks = [],
  }: { isHeard?: boolean; effect?: string; looks?: EffectInstance[] } = {},
): number | null {
  const state = project.state()
  const item = state.media.find(({ id }) => id === mediaId)
  if (!item) return null
  const kind = item.type === 'audio' ? 'audio' : 'video'
  const place = placeMedium(state, kind, state.playheadPosition ?? 0)
  const clip = clipOfMedium(item, place.start)
  const props = { ...clip.props, volume: kind === 'audio' || isHeard ? 100 : 0 }
  const instance = effect ? createEffectInstance(effect) : null
  const effectInstances = instance && [instance, ...looks].map((one, order) => ({ ...one, order }))
  project.apply(layClip(place, { ...clip, props, ...(effectInstances && { effectInstances }) }), {
    label: 'KI-Ergebnis zur Timeline',
  })
  return place.start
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
    start: film.start + (from + begins - played.in) * pace,
    duration: (to - from) * pace,
    ...(film.speed && { speed: film.speed }),
    ...sourceRange(from, to),
  }
}

/** A sound as loud as the one that it is heard in place of, and as important to the music around it. */
function heardLike(sound: TimelineClip, old: TimelineClip): TimelineClip {
  const { effects: { autoLevel: _, ...effects } = {}, ...audio } = clipAudioOf(old)
  const drawn = (['volume', 'pan'] as const).flatMap((name) => {
    const keys = old.keyframes?.[name]?.map((key) => ({ ...key, time: key.time + old.start - sound.start }))
    return keys ? [[name, keys]] : []
  })
  const roles = GIVING_WAY.flatMap((name) =>
    old.props?.[name] === undefined ? [] : [[name, old.props[name]]],
  )
  return {
    ...sound,
    ...(old.essentialSoundType && { essentialSoundType: old.essentialSoundType }),
    audio: { ...audio, effects, muted: false },
    props: { ...sound.props, ...Object.fromEntries(roles) },
    keyframes: Object.fromEntries(drawn),
  }
}

type Linked = Pick<EditorState, 'tracks' | 'linkedPairs' | 'media'>

/** A clip and those that are linked to it. */
function withLinked({ tracks, linkedPairs }: Linked, { id }: TimelineClip): TimelineClip[] {
  const pairs = linkedPairs.map(({ videoClipId, audioClipId }) => [videoClipId, audioClipId])
  const ids = new Set([id, ...pairs.filter((pair) => pair.includes(id)).flat()])
  return tracks.flatMap(({ clips }) => clips.filter((clip) => ids.has(clip.id)))
}

/** The media that were made to be heard in place of clips. */
const madeInstead = (clips: TimelineClip[]) =>
  clips.flatMap((clip) =>
    (['aiVoiceSwap', 'aiDubbedSound', 'aiStems'] as const).flatMap((key) => everMadeOf(markerOf(clip, key))),
  )

/** The sounds linked to a picture that say what is said in it: neither music nor noises. */
function voicesBeside(state: Linked, film: TimelineClip): TimelineClip[] {
  const linked = withLinked(state, film)
  const spoken = new Set<string | null | undefined>([film.mediaId, ...madeInstead(linked)])
  const made = new Set<string | null | undefined>(
    state.media.flatMap(({ id, source }) => (source === 'ai-generated' ? [id] : [])),
  )
  return linked.filter(
    ({ id, type, mediaId, props, essentialSoundType }) =>
      id !== film.id &&
      type === 'audio' &&
      !props?.isDuckable &&
      (essentialSoundType ?? 'dialogue') === 'dialogue' &&
      (!made.has(mediaId) || spoken.has(mediaId)),
  )
}

/** What is heard of a clip: its own sound, and all microphones beside a picture that is silent itself. */
function heardOf(state: Linked, clip: TimelineClip): TimelineClip[] {
  const own = soundBeside(state, clip) ?? clip
  if (clip.type !== 'video' || !clip.audio?.muted) return [own]
  const others = voicesBeside(state, clip).filter(({ id }) => id !== own.id)
  return own.audio?.muted ? [...others, own] : [own, ...others]
}

const muteAction = (clip: TimelineClip, muted: boolean): EditorAction => ({
  type: 'UPDATE_CLIP_AUDIO',
  payload: { clipId: clip.id, audio: { ...clipAudioOf(clip), muted } },
})

/** Silences what is heard of a clip; a recorder that lies below several pictures goes on speaking for the others. */
function silence(project: OpenProject, film: TimelineClip, sounds: TimelineClip[]) {
  for (const sound of sounds) {
    const { tracks, linkedPairs } = project.state()
    const lane = findClip(tracks, sound.id)?.track.id
    const isShared = linkedPairs.filter(({ audioClipId }) => audioClipId === sound.id).length > 1
    const pieces = () =>
      project
        .state()
        .tracks.flatMap(({ id, clips }) => (id === lane ? clips : []))
        .filter(({ mediaId }) => mediaId === sound.mediaId)
    for (const splitTime of isShared ? [film.start, clipEnd(film)] : []) {
      const crossing = pieces().find((clip) => clip.start < splitTime && clipEnd(clip) > splitTime)
      if (crossing) project.apply([{ type: 'SPLIT_CLIP', payload: { clipId: crossing.id, splitTime } }])
    }
    const isBelow = ({ start, duration }: TimelineClip) =>
      start + duration / 2 > film.start && start + duration / 2 < clipEnd(film)
    const below = isShared ? pieces().filter(isBelow) : [sound]
    project.apply(below.map((clip) => muteAction(clip, true)))
  }
}

/** Takes what was placed for a clip before off its stretch of the timeline: two voices would say the same. */
function liftEarlier(project: OpenProject, film: TimelineClip, media: string[]) {
  const made = new Set<string | null | undefined>(media)
  const actions = project.state().tracks.flatMap(({ id, type, clips }) =>
    clips.flatMap((clip): EditorAction[] => {
      const inTime = Math.max(clip.start, film.start)
      const outTime = Math.min(clipEnd(clip), clipEnd(film))
      return type === 'audio' && clip.id !== film.id && made.has(clip.mediaId) && outTime > inTime
        ? [{ type: 'LIFT_RANGE', payload: { inTime, outTime, trackIds: [id] } }]
        : []
    }),
  )
  if (actions.length > 0) project.apply(actions)
}

/**
 * Lays a sound under the clip that it was made for, on the first track with room there, and answers where it begins. It
 * goes along with the picture from then on.
 */
export function placeBeside(
  project: OpenProject,
  mediaId: string,
  film: TimelineClip,
  { begins = 0, isInstead = false }: { begins?: number; isInstead?: boolean } = {},
): number | null {
  const state = project.state()
  const { media, tracks, linkedPairs } = state
  const item = media.find(({ id }) => id === mediaId)
  const sound = item && soundFor(film, item, begins)
  if (!sound) return null
  const clip = isInstead ? heardLike(sound, heardOf(state, film)[0]!) : sound
  const sounds = tracks.filter(({ type }) => type === 'audio')
  const isFree = (other: TimelineClip) => clipEnd(clip) <= other.start || clipEnd(other) <= clip.start
  const free = sounds.find(
    (track) => isOpenTrack(track) && !track.isMainAudioTrack && track.clips.every(isFree),
  )
  const track =
    free ?? emptyTrack({ id: generateId('track'), name: `Audio ${sounds.length + 1}`, type: 'audio' })
  const picture = linkedPairs.find(({ audioClipId }) => audioClipId === film.id)?.videoClipId ?? film.id
  const link: EditorAction = { type: 'LINK_CLIPS', payload: { clipId1: clip.id, clipId2: picture } }
  project.apply([...layClip({ track, isNew: !free }, clip), link], { label: 'KI-Ergebnis zur Timeline' })
  return clip.start
}

/** Seconds that a film may be shorter than what it was made of. */
const ROUNDING_S = 0.1

/**
 * Has a clip play the film that was made of it, and answers where it begins. Its sound takes the place of the old one,
 * unless the recording that it was made with lies beside the clip. Null when the film has not all that the clip shows.
 */
function playMade(project: OpenProject, clip: TimelineClip, marker: AiResultMarker): number | null {
  const { media, tracks } = project.state()
  if (clip.mediaId === marker.mediaId) return clip.start
  const item = media.find(({ id }) => id === marker.mediaId)
  const { in: from, out: to } = sourceRangeOf(clip)
  const begins = marker.begins ?? 0
  const newInPoint = Math.max(0, from - begins)
  const newOutPoint = newInPoint + to - from
  if (!item || from < begins - ROUNDING_S || newOutPoint > (item.duration || Infinity) + ROUNDING_S)
    return null
  const sounds = tracks.flatMap(({ type, clips }) => (type === 'audio' ? clips : []))
  const isBeside = (sound: TimelineClip) => sound.start < clipEnd(clip) && clipEnd(sound) > clip.start
  const isSpoken = sounds.some(
    (sound) => sound.mediaId === marker.audioMediaId && !sound.audio?.muted && isBeside(sound),
  )
  const silenced = isSpoken ? [] : voicesBeside(project.state(), clip)
  const payload = { clipId: clip.id, ...newSourceOf(item), newInPoint, newOutPoint, sameTakeFrom: begins }
  silence(project, clip, silenced)
  project.apply([muteAction(clip, isSpoken), { type: 'REPLACE_CLIP_SOURCE', payload }])
  return clip.start
}

/** How a tool's results come onto the timeline. */
export interface Placing {
  /** People speak in them. */
  isHeard?: boolean
  /** The clip plays them from then on. */
  isPlayed?: boolean
  /** They are sounds that belong under the clip. */
  isBeside?: boolean
  /** They are heard in place of the clip, which falls silent. */
  isInstead?: boolean
}

/** Puts all that was made for a clip onto the timeline, as one step, and answers where it begins. */
export function placeResult(
  project: OpenProject,
  clip: TimelineClip,
  marker: AiResultMarker,
  { isHeard, isPlayed, isBeside, isInstead }: Placing,
): number | null {
  const step = inOneStep(project, 'KI-Ergebnis zur Timeline')
  const played = isPlayed && runsForwards(clip) ? playMade(step, clip, marker) : null
  if (played !== null) return played
  const { media } = project.state()
  const made = new Set(mediaOf(marker))
  const isThere = media.some((item) => made.has(item.id) && soundFor(clip, item, marker.begins ?? 0))
  const goesAlong = isBeside && runsForwards(clip) && isThere
  const { masterClipEffects: looks } = media.find(({ id }) => id === clip.mediaId) ?? {}
  if (goesAlong) {
    // A translation of the picture and one of its recorder say the same.
    const spoken = isHeard ? withLinked(project.state(), clip) : [clip]
    liftEarlier(step, clip, [...everMadeOf(marker), ...(isInstead ? madeInstead(spoken) : [])])
  }
  const heard = heardOf(project.state(), clip)
  const starts = mediaOf(marker).map((id) =>
    goesAlong
      ? placeBeside(step, id, clip, { begins: marker.begins, isInstead })
      : addAIResultToTrack(step, id, { isHeard, effect: marker.effect, looks }),
  )
  const start = starts.find((found) => found !== null) ?? null
  if (isInstead && goesAlong && start !== null) silence(step, clip, heard)
  return start
}
