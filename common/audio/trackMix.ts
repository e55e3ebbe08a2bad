import { numberOr } from '@/common/basics'
import type { TimelineTrack, TrackControls } from '@/common/project'

type Track = Pick<TimelineTrack, 'id' | 'muted' | 'solo'> & Partial<TimelineTrack>
type Controls = TrackControls | null | undefined

export const isTrackMuted = (track: Track | null | undefined, controls?: Controls) =>
  Boolean(track && (track.muted || controls?.[track.id]?.muted))

export const isTrackSolo = (track: Track | null | undefined, controls?: Controls) =>
  Boolean(track && (track.solo || controls?.[track.id]?.solo))

export const anyTrackSolo = (tracks: readonly Track[], controls?: Controls) =>
  tracks.some((track) => isTrackSolo(track, controls))

/** The track that shows the sound of all videos, and through which it passes. */
export const soundTrackOf = <T extends Track>(track: Track, tracks: readonly T[]): T | undefined =>
  track.type === 'video' ? tracks.find(({ isMainAudioTrack }) => isMainAudioTrack) : undefined

/** Whoever asks for many tracks works out `anySolo` once. */
export function isTrackAudible(
  track: Track,
  tracks: readonly Track[],
  controls?: Controls,
  anySolo = anyTrackSolo(tracks, controls),
): boolean {
  const way = [track, soundTrackOf(track, tracks)]
  return (
    !way.some((one) => isTrackMuted(one, controls)) &&
    (!anySolo || way.some((one) => isTrackSolo(one, controls)))
  )
}

/** Linear gain of a track's fader, 0 to 2. */
export function trackGain(controls: Controls, trackId: string): number {
  const volume = controls?.[trackId]?.volume
  const percent = volume === undefined ? Number.NaN : Number(volume)
  return Number.isFinite(percent) ? Math.min(200, Math.max(0, percent)) / 100 : 1
}

/** What a track's level and fader leave of its sounds. */
export const levelGain = (track: Pick<Track, 'id' | 'gauge'> | undefined, controls: Controls): number =>
  track ? (numberOr(track.gauge, 100) / 100) * trackGain(controls, track.id) : 1

/** Likewise, with those of the track through which they pass then. */
export const gainThrough = (track: Track, tracks: readonly Track[], controls: Controls): number =>
  levelGain(track, controls) * levelGain(soundTrackOf(track, tracks), controls)
