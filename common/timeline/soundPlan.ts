import {
  anyTrackSolo,
  clipCarriesAudio,
  clipLevelAt,
  clipPanAt,
  clipVolumeAt,
  isTrackAudible,
  type SpeechSpan,
  soundTrackOf,
  speechSpansOf,
  trackLevelOf,
} from '@/common/audio'
import { clamp, countPassing } from '@/common/basics'
import {
  isRemapped,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
  type TrackControls,
  trackKind,
} from '@/common/project'
import { speedCurveOf } from '@/common/speed'
import { nestedComposition } from './compositions'
import { crossedWithNeighbours, sourceLengthOf } from './crossedSounds'
import { sourceEnd, sourceTimeAt } from './sourceTime'
import type { Timeline } from './types'

/** Slower than this, or backwards, nothing is heard: the picture stands or goes back frame by frame. */
const SLOWEST_HEARD = 0.0625

/** A stretch of the timeline in which a clip plays at one speed. Times in seconds. */
export interface SoundPiece {
  start: number
  end: number
  /** Place in the source at the start, and how far it moves in each second of the timeline. */
  source: number
  rate: number
  /** Likewise the time since the clip's own start, which runs differently inside of other clips. */
  elapsed: number
  pace: number
}

/** A clip as the timeline lets it be heard, whatever it is nested in. */
export interface PlannedSound {
  clip: TimelineClip
  /** Names this use of the clip, as the one of its picture does. */
  layerKey: string
  /** Of the outermost timeline. */
  trackId: string
  /** The tracks that it lies on, from that one inwards. */
  trackPath: string
  media?: PlannedMedia
  /** In the order of the timeline. */
  pieces: SoundPiece[]
  /** Linear gain before the clip's effects, at a time of the timeline. */
  volumeAt(time: number): number
  /** Linear gain behind them. */
  levelAt(time: number): number
  /** -1 left to 1 right. */
  panAt(time: number): number
}

export type PlannedMedia = Pick<MediaItem, 'id' | 'type' | 'duration' | 'path'> & { url?: string | null }

export type SoundTimeline = Pick<Timeline, 'trackControls' | 'compositions' | 'speech'> & {
  tracks: readonly TimelineTrack[]
  mediaById: ReadonlyMap<string, PlannedMedia>
  /** For those who write down what is said: a sound that fades into the next one still ends at the cut. */
  endsAtCuts?: boolean
}

/** Part of a timeline in which another one plays it: 'at' is the inner time at its start. */
interface Window {
  start: number
  end: number
  at: number
  pace: number
}

interface Scope {
  timeline: SoundTimeline
  windows: readonly Window[]
  levelAt(time: number): number
  inside: readonly string[]
  keyPrefix: string
  /** Of the clip around a nested composition. */
  trackId?: string
  trackPath?: string
}

const CURVE_STEPS = 200

/** Times of a clip between which its source runs evenly. */
function corners(clip: TimelineClip): number[] {
  const { duration, speed } = clip
  const remap = isRemapped(clip) ? clip.timeRemap.keyframes : []
  const times = [0, duration, ...remap.map(({ time }) => time)]
  const isCurved = remap.some(({ easing }) => easing && easing !== 'linear')
  if (isCurved || speedCurveOf(speed))
    for (let step = 1; step < CURVE_STEPS; step++) times.push((duration * step) / CURVE_STEPS)
  return [...new Set(times)].filter((time) => time >= 0 && time <= duration).sort((a, b) => a - b)
}

/** How a clip plays its source, over seconds since its start; what is not heard is missing. */
function ownPieces(clip: TimelineClip, sourceLength: number): Omit<SoundPiece, 'elapsed' | 'pace'>[] {
  // After a cut its wave goes on: begun anew it would click.
  if (clip.isToneGenerator) return [{ start: 0, end: clip.duration, source: clip.inPoint ?? 0, rate: 1 }]
  const sourceAt = (time: number) => sourceTimeAt(clip, time, sourceLength)
  const limit = sourceEnd(clip, sourceLength)
  const times = corners(clip)
  return times.slice(1).flatMap((end, i) => {
    const start = times[i]!
    const quarter = (end - start) / 4
    // Not at the ends: a remap may jump there.
    const source = sourceAt(start + quarter)
    const rate = (sourceAt(end - quarter) - source) / (2 * quarter)
    const piece = { start, end, source: source - quarter * rate, rate }
    if (rate < SLOWEST_HEARD || piece.source >= limit) return []
    return [{ ...piece, end: Math.min(end, start + (limit - piece.source) / rate) }]
  })
}

/** What a clip plays where its timeline is played, in the time of the outermost one. */
function piecesIn(windows: readonly Window[], clip: TimelineClip, sourceLength: number): SoundPiece[] {
  const own = ownPieces(clip, sourceLength)
  return windows.flatMap((window) =>
    own.flatMap((piece): SoundPiece[] => {
      const timeOf = (elapsed: number) => window.start + (clip.start + elapsed - window.at) / window.pace
      const start = Math.max(window.start, timeOf(piece.start))
      const end = Math.min(window.end, timeOf(piece.end))
      if (end <= start) return []
      const elapsed = (start - window.start) * window.pace + window.at - clip.start
      return [
        {
          start,
          end,
          elapsed,
          pace: window.pace,
          source: piece.source + (elapsed - piece.start) * piece.rate,
          rate: piece.rate * window.pace,
        },
      ]
    }),
  )
}

function elapsedAt(pieces: readonly SoundPiece[], time: number): number {
  const passed = countPassing(pieces, (one) => one.start <= time)
  const { start, elapsed, pace } = pieces[Math.max(1, passed) - 1]!
  return elapsed + (time - start) * pace
}

function soundsOf(scope: Scope): PlannedSound[] {
  const { tracks, trackControls, compositions, mediaById } = scope.timeline
  const speech = scope.timeline.speech ?? speechSpansOf(tracks, trackControls, compositions)
  return heardTracks(tracks, trackControls).flatMap((track) => {
    const level = trackLevelOf(track, trackControls, speech, soundTrackOf(track, tracks))
    return (track.clips ?? []).flatMap((clip): PlannedSound[] => {
      const composition = nestedComposition(clip, compositions)
      const media = clip.mediaId ? mediaById.get(clip.mediaId) : undefined
      if (composition ? clip.disabled || clip.audio?.muted : !isHeard(clip, media)) return []
      const layerKey = scope.keyPrefix + clip.id
      const trackId = scope.trackId ?? track.id
      const trackPath = `${scope.trackPath ?? ''}/${track.id}`
      const heard = scope.timeline.endsAtCuts ? clip : crossedWithNeighbours(clip, scope.timeline)
      const pieces = piecesIn(scope.windows, heard, sourceLengthOf(clip, scope.timeline))
      if (!pieces.length) return []
      // What is drawn on the clip keeps its place, though it may be heard earlier and longer.
      const own = (time: number) =>
        clamp(elapsedAt(pieces, time) + heard.start - clip.start, 0, clip.duration)
      const volumeAt = (time: number) => clipVolumeAt(clip, own(time))
      const levelAt = (time: number) =>
        scope.levelAt(time) * clipLevelAt(heard, elapsedAt(pieces, time), level)
      if (!composition)
        return [
          {
            clip,
            media,
            layerKey,
            trackId,
            trackPath,
            pieces,
            volumeAt,
            levelAt,
            panAt: (time) => clipPanAt(clip, own(time)),
          },
        ]
      if (scope.inside.includes(composition.id)) return []
      const windows = pieces.map(({ start, end, source, rate }) => ({ start, end, at: source, pace: rate }))
      return soundsOf({
        timeline: { ...scope.timeline, tracks: composition.tracks, speech: speechWithin(windows, speech) },
        windows,
        levelAt: (time) => volumeAt(time) * levelAt(time),
        inside: [...scope.inside, composition.id],
        keyPrefix: `${layerKey}/`,
        trackId,
        trackPath,
      })
    })
  })
}

/** Where people speak, in the time of a nested composition: those around it too. */
export function speechWithin(windows: readonly Window[], speech: readonly SpeechSpan[]): SpeechSpan[] {
  const isWhole = windows.length === 1
  const spans = windows.flatMap(({ start, end, at, pace }) =>
    speech
      .map(({ from, to }) => (isWhole ? [from, to] : [Math.max(from, start), Math.min(to, end)]))
      .filter(([from, to]) => to! > from!)
      .map((span) => span.map((time) => at + (time - start) * pace))
      .map(([from, to]) => ({ from: from!, to: to! })),
  )
  return spans.sort((a, b) => a.from - b.from)
}

const isHeard = (clip: TimelineClip, media?: PlannedMedia) =>
  clip.isToneGenerator ? !clip.disabled && !clip.audio?.muted : clipCarriesAudio(clip, media)

function heardTracks(tracks: readonly TimelineTrack[], controls?: TrackControls | null) {
  const someSolo = anyTrackSolo(tracks, controls)
  return tracks.filter(
    (track) => trackKind(track).heard && !track.hidden && isTrackAudible(track, tracks, controls, someSolo),
  )
}

/** All sounds of a timeline and of what is nested in it: when, how fast and how loud. Every mix follows it. */
export const planSounds = (timeline: SoundTimeline): PlannedSound[] =>
  soundsOf({
    timeline,
    windows: [{ start: 0, end: Number.POSITIVE_INFINITY, at: 0, pace: 1 }],
    levelAt: () => 1,
    inside: [],
    keyPrefix: '',
  })
