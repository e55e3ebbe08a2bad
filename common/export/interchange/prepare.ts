import { clipCarriesAudio, isTrackAudible, soundTrackOf, trackLevelOf } from '@/common/audio'
import { pieceOf } from '@/common/editing/ops/cut'
import { holdsSounds, type TimelineTrack, type TrackControls } from '@/common/project'
import { atLevel, isSilent } from './level'
import { type InterchangeProject, shownClips } from './source'

export interface ExportRange {
  startSec: number
  endSec: number
}

/** Shorter ones are no picture. */
const SHORTEST = 1e-4

/** The timeline between two times, counted from the first: what a document says is what a film would show. */
export const stretchOf = (tracks: readonly TimelineTrack[], { startSec, endSec }: ExportRange) =>
  tracks.map((track) => ({
    ...track,
    clips: track.clips.flatMap((clip) => {
      const from = Math.max(0, startSec - clip.start)
      const to = Math.min(clip.duration, endSec - clip.start)
      if (to - from < SHORTEST) return []
      const piece = from > 0 || to < clip.duration ? pieceOf(clip, from, to, clip.id) : clip
      return [{ ...piece, start: piece.start - startSec }]
    }),
  }))

/** Tracks that say themselves whether and how loud a film plays them, whatever the mixer and solo have to do with it. */
export const tracksInFilm = (tracks: readonly TimelineTrack[], controls: TrackControls): TimelineTrack[] =>
  tracks.map((track) => {
    const level = trackLevelOf(track, controls, [], soundTrackOf(track, tracks))
    return {
      ...track,
      // Other programs know one kind of sound track.
      type: holdsSounds(track) ? 'audio' : track.type,
      clips: track.clips.map((clip) => atLevel(clip, level)),
      muted: track.hidden || !isTrackAudible(track, tracks, controls),
    }
  })

/** What is heard of the films on the picture tracks, on sound tracks of its own: other programs look for it there. */
export function soundsApart({ tracks, media }: InterchangeProject): TimelineTrack[] {
  const byId = new Map(media.map((medium) => [medium.id, medium]))
  return tracks
    .filter(({ type, hidden, muted }) => type !== 'audio' && !hidden && !muted)
    .flatMap((track) => {
      const clips = track.clips.filter((clip) => clipCarriesAudio(clip, byId.get(clip.mediaId ?? '')))
      if (clips.length === 0) return []
      const name = track.name ? `Ton von ${track.name}` : 'Ton'
      const sounds = clips.map(({ transitionIn: _, transitionOut: __, ...clip }) => ({
        ...clip,
        id: `${clip.id}-ton`,
        type: 'audio' as const,
      }))
      return [{ ...track, id: `${track.id}-ton`, name, type: 'audio' as const, clips: sounds }]
    })
}

/** What is heard, in the order in which lists take it. */
export const heardTracks = (project: InterchangeProject): TimelineTrack[] =>
  [...soundsApart(project), ...project.tracks]
    .map((track) => ({ ...track, clips: shownClips(track).filter((clip) => !isSilent(clip, project)) }))
    .filter(({ type, muted, clips }) => type === 'audio' && !muted && clips.length > 0)
