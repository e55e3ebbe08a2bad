import { gainThrough, isTrackAudible, isTrackMuted, levelGain, soundTrackOf, trackGain } from '@/common/audio'
import { actionWith, changedAlone, type EditorAction } from '@/common/editing'
import { sampleKeyframesLinear } from '@/common/keyframes'
import { clipIs, type EditorState, type TimelineClip, type TimelineTrack } from '@/common/project'
import { locking } from './lay'

type Mix = Pick<EditorState, 'tracks' | 'trackControls'>

/** What is left of the sounds of a track; that others are heard alone for a while is no matter. */
export function levelIn({ tracks, trackControls }: Mix, trackId: string): number {
  const track = tracks.find(({ id }) => id === trackId)!
  return isTrackAudible(track, tracks, trackControls, false) ? gainThrough(track, tracks, trackControls) : 0
}

const gainOf = ({ audio }: Pick<TimelineClip, 'audio'>) => audio?.clipGain ?? 100
const isSame = (one: number, other: number) => Math.abs(one - other) < 0.01

const heardPictures = ({ tracks }: Mix) =>
  tracks
    .filter(({ type }) => type !== 'audio')
    .flatMap((track) => track.clips.flatMap((clip) => (clipIs(clip, 'heard') ? { clip, track } : [])))

/** How loud the pictures of a film are, in percent. */
export const loudnessOf = (film: Mix) =>
  new Map(heardPictures(film).map(({ clip, track }) => [clip.id, gainOf(clip) * levelIn(film, track.id)]))

const turning = (clip: TimelineClip, gain: number): EditorAction[] => {
  const held = clip.locked ? [clip] : []
  return [
    ...locking(held, false),
    actionWith('SET_CLIP_GAIN', { clipId: clip.id, gain }),
    ...locking(held, true),
  ]
}

/** Turns tracks whose clips are all turned alike, in place of these: for a film that is alone there. */
export const turningTracks = ({ tracks, trackControls }: Mix): EditorAction[] =>
  tracks.flatMap(({ id: trackId, type, clips }) => {
    const heard = clips.filter((clip) => type !== 'audio' && clipIs(clip, 'heard'))
    const gains = new Set(heard.map(gainOf))
    const [gain = 100] = gains.size === 1 ? gains : []
    if (gain === 100) return []
    const volume = gain * trackGain(trackControls, trackId)
    return [
      ...heard.flatMap((clip) => turning(clip, 100)),
      actionWith('SET_TRACK_VOLUME', { trackId, volume }),
    ]
  })

/** A volume that is drawn on a track goes no further than to a time. */
function drawnUntil(time: number, { id: trackId, automationKeyframes }: TimelineTrack): EditorAction[] {
  const curve = automationKeyframes?.volume ?? []
  if (curve.length === 0) return []
  const ends = [sampleKeyframesLinear(curve, time), 100].map((value) => ({ time, value }))
  const volume = [...curve.filter((point) => point.time < time), ...ends]
  const updates = { automationKeyframes: { ...automationKeyframes, volume } }
  return [actionWith('UPDATE_TRACK', { trackId, updates })]
}

/**
 * Has the pictures of one film as loud as they were made. They share faders with others: where these stand otherwise, they
 * open, and clips are turned instead.
 */
export function heardAsMade(
  state: EditorState,
  made: ReadonlyMap<string, number>,
  /** When the film begins, where it is a new one. */
  begins?: number,
): EditorAction[] {
  const loudness = loudnessOf(state)
  const own = heardPictures(state).filter(({ clip }) => made.has(clip.id))
  const way = new Set(own.flatMap(({ track }) => [track, soundTrackOf(track, state.tracks) ?? track]))
  const isRight = own.every(({ clip: { id } }) => isSame(loudness.get(id)!, made.get(id)!))
  const faders = [...way].flatMap((track) => {
    const { id: trackId, gauge = 100 } = track
    const isSilent = isTrackMuted(track, state.trackControls)
    const isTurned = levelGain(track, state.trackControls) !== 1
    const volume = Math.min(200, 10_000 / (gauge || 100))
    return [
      ...(begins === undefined ? [] : drawnUntil(begins, track)),
      ...(isRight || !isSilent ? [] : [actionWith('TOGGLE_MUTE', { trackId, on: false })]),
      // No fader makes up for a level of nothing.
      ...(isRight || gauge > 0 ? [] : [actionWith('UPDATE_TRACK', { trackId, updates: { gauge: 100 } })]),
      ...(isRight || !isTurned ? [] : [actionWith('SET_TRACK_VOLUME', { trackId, volume })]),
    ]
  })
  const open = changedAlone(state, faders)
  const turned = heardPictures(open).flatMap(({ clip, track }) => {
    const level = levelIn(open, track.id)
    const gain = (made.get(clip.id) ?? loudness.get(clip.id)!) / level
    return level === 0 || isSame(gain, gainOf(clip)) ? [] : turning(clip, gain)
  })
  return [...faders, ...turned]
}
