import type { ClipProps, TimelineClip, TimelineTrack, TrackControls } from '@/common/project'
import { anyTrackSolo, isTrackAudible } from './trackMix'

/** A stretch of the timeline in which somebody speaks. */
export interface SpeechSpan {
  from: number
  to: number
}

/** Seconds for which music stays low after speech, so that short pauses don't make it pump. */
const HOLD = 0.3
const DEFAULTS = { duckAmount: 70, duckAttack: 0.1, duckRelease: 0.3 }

const isSpoken = (clip: TimelineClip) => clip.props?.isSpeech && !clip.disabled && !clip.audio?.muted

const found = new WeakMap<
  readonly TimelineTrack[],
  { controls?: TrackControls | null; spans: SpeechSpan[] }
>()

/** Where clips marked as speech are heard; worked out once for as long as the tracks stay the same. */
export function speechSpansOf(
  tracks: readonly TimelineTrack[],
  controls?: TrackControls | null,
): SpeechSpan[] {
  const known = found.get(tracks)
  if (known && known.controls === controls) return known.spans
  const someSolo = anyTrackSolo(tracks, controls)
  const spans: SpeechSpan[] = []
  const spoken = tracks
    .filter((track) => !track.hidden && isTrackAudible(track, tracks, controls, someSolo))
    .flatMap(({ clips }) => (clips ?? []).filter(isSpoken))
    .toSorted((a, b) => a.start - b.start)
  for (const { start, duration } of spoken) {
    const last = spans.at(-1)
    if (last && start <= last.to + HOLD) last.to = Math.max(last.to, start + duration)
    else spans.push({ from: start, to: start + duration })
  }
  found.set(tracks, { controls, spans })
  return spans
}

const setting = (props: ClipProps, key: keyof typeof DEFAULTS) => {
  const value = Number(props[key] ?? DEFAULTS[key])
  return Number.isFinite(value) ? Math.max(0, value) : DEFAULTS[key]
}

/** How much of a clip is left at a timeline time when it gives way to speech: 1 for all of it. */
export function duckingAt(props: ClipProps | undefined, time: number, speech: readonly SpeechSpan[]): number {
  if (!props?.isDuckable) return 1
  const attack = setting(props, 'duckAttack')
  const release = setting(props, 'duckRelease')
  let depth = 0
  for (const { from, to } of speech) {
    if (from - attack >= time) break
    const end = to + HOLD
    if (time < from) depth = Math.max(depth, 1 - (from - time) / attack)
    else if (time <= end) return lowered(props, 1)
    else if (time < end + release) depth = Math.max(depth, 1 - (time - end) / release)
  }
  return lowered(props, depth)
}

const lowered = (props: ClipProps, depth: number) =>
  1 - depth * Math.min(1, setting(props, 'duckAmount') / 100)
