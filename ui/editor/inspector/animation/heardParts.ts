import { type AudioBand, analyzeAudioBands, clipCarriesAudio, isTrackAudible, levelsOf } from '@/common/audio'
import { type EditorAction, piecesOf } from '@/common/editing'
import { filePathOf } from '@/common/media/address'
import {
  clipEnd,
  type Keyframe,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { clipSourceRate, mediumTime, sourceTimeAt } from '@/common/timeline'
import type { SoundFiles } from '@/ui/render/audio'

interface HeardPart {
  /** Seconds of the clip that moves. */
  from: number
  length: number
  /** Second of the medium that is heard at `from`, and how many of its seconds pass in one. */
  source: number
  rate: number
  /** Whether it begins with its last second. */
  isReversed?: boolean
}

/** What the timeline plays of a medium while a clip is seen; of one that it doesn't play there, the beginning. */
export function heardParts(
  tracks: readonly TimelineTrack[],
  media: Pick<MediaItem, 'id' | 'duration' | 'type' | 'hasAudio'>,
  { start, duration }: Pick<TimelineClip, 'start' | 'duration'>,
): HeardPart[] {
  const partsOf = (clips: readonly TimelineClip[]) =>
    clips.flatMap((clip): HeardPart[] => {
      const from = Math.max(start, clip.start)
      const length = Math.min(start + duration, clipEnd(clip)) - from
      const elapsed = from - clip.start
      const rate = length > 0 ? clipSourceRate(clip, elapsed, media) : 0
      const isReversed = clip.reversedMediaPath ? clip.isReversed : undefined
      const begins = mediumTime(clip, sourceTimeAt(clip, elapsed + (isReversed ? length : 0), media.duration))
      return rate > 0 ? [{ from: from - start, length, source: begins, rate, isReversed }] : []
    })
  const played = (on: readonly TimelineTrack[]) =>
    on.flatMap(({ clips }) => clips).filter(({ mediaId }) => mediaId === media.id)
  const audible = played(tracks.filter((track) => isTrackAudible(track, tracks)))
  const heard = partsOf(audible.filter((clip) => clipCarriesAudio(clip, media)))
  // One that nobody hears may still set the beat.
  const parts = heard.length ? heard : partsOf(played(tracks))
  return parts.length ? parts : [{ from: 0, length: duration, source: 0, rate: 1 }]
}

/** Seconds: hours of sound would fill the page. */
const AT_ONCE = 60

/** A stretch of a medium's sound. */
function openSound(files: SoundFiles, item: MediaItem, from: number, seconds: number) {
  const path = filePathOf(item.path ?? item.url)
  if (path) return files.openFile(path, from, seconds)
  const address = item.url ?? item.path
  if (!address) throw new Error('Die Tondatei fehlt')
  return files.openAddress(address).then((samples) => ({ samples, begins: 0 }))
}

const powerOf = (samples: Float32Array) => samples.reduce((sum, sample) => sum + sample * sample, 0)

/** How loud a band of a medium is in each frame of a clip. */
export async function levelsDuring(
  files: SoundFiles,
  clip: TimelineClip,
  item: MediaItem,
  { tracks, fps, band }: { tracks: readonly TimelineTrack[]; fps: number; band: AudioBand },
): Promise<Float32Array> {
  const pieces = []
  for (const { from, length, source, rate, isReversed } of heardParts(tracks, item, clip)) {
    const seconds = Math.min(length * rate, (item.duration || Number.POSITIVE_INFINITY) - source)
    const { samples, begins } = await openSound(files, item, source, seconds)
    for (let at = 0; at < seconds; at += AT_ONCE) {
      const first = Math.round((source + at - begins) * samples.rate)
      const read = Math.min(AT_ONCE, seconds - at)
      const sides = await samples.read(first, Math.ceil(read * samples.rate))
      // A microphone may lie on one side alone.
      const [loud] = sides.toSorted((one, other) => powerOf(other) - powerOf(one))
      const heard = isReversed ? loud!.toReversed() : loud!
      const bands = await analyzeAudioBands(heard, samples.rate, fps / rate)
      const passed = isReversed ? seconds - at - read : at
      pieces.push({ first: Math.round((from + passed / rate) * fps), bands })
    }
  }
  return levelsOf(band, pieces, Math.max(1, Math.ceil(clip.duration * fps)))
}

/** Lets a clip move with what was heard, also when it was cut or trimmed while that was measured. */
export const moveWithSound = (
  tracks: readonly TimelineTrack[],
  was: TimelineClip,
  property: string,
  keyframes: readonly Keyframe<number>[],
): EditorAction[] =>
  piecesOf(tracks, was.id).map(({ id: clipId, start, duration }) => {
    // One that is as long as before was moved at most.
    const later = duration === was.duration ? 0 : start - was.start
    const moved = keyframes.map((keyframe) => ({ ...keyframe, time: keyframe.time - later }))
    return { type: 'AUDIO_TO_KEYFRAMES', payload: { clipId, property, keyframes: moved } }
  })
