import { millionths } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import {
  type CutPoint,
  clipEnd,
  clipsOfFilm,
  type EditorState,
  emptyTrack,
  findClip,
  isOpenTrack,
  isSfxTrack,
  type MediaItem,
  sourceRange,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { getSfxById, type SfxEntry, sfxClipIdFor, sfxGainToVolume, sfxMediaId } from './library'

/** A sound at a moment: of a clip, or of the timeline. */
export interface SfxRequest {
  sfx?: string
  /** Read when `sfx` is missing. */
  id?: string
  clipId?: string
  /** "end" puts the sound's peak on the clip's end in place of its start. */
  anchor?: string
  /** Seconds, for a sound without a clip. */
  atS?: number
  gainDb?: number
}

const SFX_TRACK_NAME = 'SFX'
const SFX_TRACK_ID = 'audio_sfx'
/** Made for sounds here, and not by the user under such a name. */
const isOwnTrack = (track: TimelineTrack) => isSfxTrack(track) && track.id.startsWith(SFX_TRACK_ID)

export const findSfxMedia = ({ media }: Pick<EditorState, 'media'>, id: string): MediaItem | null =>
  media.find((item) => item.id === sfxMediaId(id) || (item.source === 'sfx' && item.sfxId === id)) ?? null

export const sfxMediaItem = (entry: SfxEntry, url: string): MediaItem => ({
  id: sfxMediaId(entry.id),
  name: entry.nameDe,
  type: 'audio',
  duration: entry.duration,
  thumbnail: null,
  source: 'sfx',
  sfxId: entry.id,
  url,
})

const free = (wanted: string, taken: ReadonlySet<string>): string =>
  taken.has(wanted) ? free(`${wanted}_x`, taken) : wanted

const TOUCHING = 1e-6

const isFree = ({ clips }: TimelineTrack, start: number, end: number) =>
  clips.every((clip) => end - clip.start <= TOUCHING || clipEnd(clip) - start <= TOUCHING)

function newSfxTrack(tracks: readonly TimelineTrack[]): TimelineTrack {
  const number = tracks.filter(isSfxTrack).length + 1
  const ids = new Set(tracks.map(({ id }) => id))
  const id = free(number === 1 ? SFX_TRACK_ID : `${SFX_TRACK_ID}_${number}`, ids)
  const name = number === 1 ? SFX_TRACK_NAME : `${SFX_TRACK_NAME} ${number}`
  // They stay with their pictures when something is cut out before these.
  return { ...emptyTrack({ id, name, type: 'audio' }), syncLock: true }
}

/** The moment on which a sound's peak belongs. */
function timeOf(tracks: readonly TimelineTrack[], { clipId, anchor, atS }: SfxRequest): number | undefined {
  const clip = findClip(tracks, clipId)?.clip
  if (!clip) return atS
  return anchor === 'end' ? clipEnd(clip) : clip.start
}

interface SfxOrder {
  state: Pick<EditorState, 'tracks' | 'media'>
  requests: readonly SfxRequest[]
  /** By sound, for those that were just brought into the project. */
  media?: Readonly<Record<string, MediaItem>>
  /** The address of a sound that no medium stands for. */
  urlOf: (entry: SfxEntry) => string
  now?: () => number
}

/** Edits that lay sounds on tracks of their own, each with its loudest moment on the wanted time. */
export function buildSfxClipActions(order: SfxOrder): EditorAction[] {
  const { state, requests, media = {}, urlOf, now = Date.now } = order
  const actions: EditorAction[] = []
  const tracks = state.tracks.map((track) => ({ ...track, clips: [...track.clips] }))
  const mediaIds = new Set(state.media.map(({ id }) => id))
  const clipIds = new Set(tracks.flatMap(({ clips }) => clips.map(({ id }) => id)))
  const stamp = now()

  for (const request of requests) {
    const entry = getSfxById(request.sfx ?? request.id)
    const time = timeOf(state.tracks, request)
    if (!entry || typeof time !== 'number' || !Number.isFinite(time)) continue

    const item = media[entry.id] ?? findSfxMedia(state, entry.id) ?? sfxMediaItem(entry, urlOf(entry))
    if (!mediaIds.has(item.id)) {
      mediaIds.add(item.id)
      actions.push({ type: 'ADD_MEDIA', payload: { ...item } })
    }

    // Without the rounding of sums, a sound at 4 s begins at 4 s.
    const wanted = millionths(time - entry.peakS)
    const start = Math.max(0, wanted)
    // Before the film's begin nothing can sound: the head is cut off, and the peak stays in its place.
    const inPoint = Math.max(0, -wanted)
    const duration = Math.max(0.01, entry.duration - inPoint)
    let track = tracks.find(
      (candidate) =>
        isSfxTrack(candidate) && isOpenTrack(candidate) && isFree(candidate, start, start + duration),
    )
    if (!track) {
      track = newSfxTrack(tracks)
      tracks.push(track)
      actions.push(actionWith('ADD_TRACK', { track: { ...track, clips: [] }, position: tracks.length - 1 }))
    }

    const ownId = request.clipId
      ? sfxClipIdFor(request.clipId) + (request.anchor === 'end' ? '_out' : '')
      : `sfx_${entry.id}_${stamp}_${actions.length}`
    const clip: TimelineClip = {
      id: free(ownId, clipIds),
      mediaId: item.id,
      title: entry.nameDe,
      type: 'audio',
      start,
      duration,
      originalDuration: entry.duration,
      ...sourceRange(inPoint, entry.duration),
      url: item.url,
      ...(item.path && { path: item.path }),
      thumbnail: null,
      sfxId: entry.id,
      ...(request.clipId && { sfxForClipId: request.clipId }),
      props: { opacity: 100, scale: 100, volume: sfxGainToVolume(request.gainDb) },
    }
    clipIds.add(clip.id)
    track.clips.push(clip)
    actions.push({ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip } })
  }
  return actions
}

export const isSfxOf = (clipId: string) => (clip: TimelineClip) =>
  clip.id === sfxClipIdFor(clipId) || clip.sfxForClipId === clipId

/** The state as if a clip had no sounds of its own. */
export const stateWithoutSfxFor = <State extends Pick<EditorState, 'tracks'>>(
  state: State,
  clipId: string,
): State => ({
  ...state,
  tracks: state.tracks.map((track) => ({
    ...track,
    clips: track.clips.filter((clip) => !isSfxOf(clipId)(clip)),
  })),
})

export function removeSfxForClipActions(state: Pick<EditorState, 'tracks'>, clipId: string): EditorAction[] {
  const holders = state.tracks.filter(({ clips }) => clips.some(isSfxOf(clipId)))
  if (holders.length === 0) return []
  const updates = Object.fromEntries(
    holders.map(({ id, clips }) => [id, { clips: clips.filter((clip) => !isSfxOf(clipId)(clip)) }]),
  )
  return [{ type: 'BATCH_UPDATE_TRACKS', payload: { updates } }]
}

/** Clears up what only a clip's former sound needed: its file in the pool, and a track that was made for it. */
export function leftoverSfxActions(
  state: Pick<EditorState, 'tracks' | 'compositions' | 'activeCompositionId'>,
  clipId: string,
  next: string | undefined,
): EditorAction[] {
  const isOld = isSfxOf(clipId)
  const clips = clipsOfFilm(state)
  const used = new Set(clips.filter((clip) => !isOld(clip)).map(({ mediaId }) => mediaId))
  if (next) used.add(sfxMediaId(next))
  const unused = new Set(
    clips.filter(isOld).flatMap(({ mediaId }) => (mediaId && !used.has(mediaId) ? [mediaId] : [])),
  )
  const empty = next
    ? []
    : state.tracks.filter((track) => isOwnTrack(track) && track.clips.length > 0 && track.clips.every(isOld))
  return [
    ...[...unused].map((mediaId): EditorAction => ({ type: 'REMOVE_MEDIA', payload: mediaId })),
    ...empty.map(({ id }): EditorAction => ({ type: 'DELETE_TRACK', payload: { trackId: id } })),
  ]
}

/** Takes the transition away from a cut, with the sound that it brought; the clip may have one of its own. */
export const removeTransitionActions = (
  state: Pick<EditorState, 'tracks' | 'compositions' | 'activeCompositionId'>,
  { fromClipId, toClipId }: Pick<CutPoint, 'fromClipId' | 'toClipId'>,
): EditorAction[] => [
  { type: 'ADD_TRANSITION', payload: { clipAId: fromClipId, clipBId: toClipId, transition: null } },
  ...(findClip(state.tracks, toClipId)?.clip.transitionIn?.sfx
    ? [...removeSfxForClipActions(state, toClipId), ...leftoverSfxActions(state, toClipId, undefined)]
    : []),
]
