import { clipAudioSourceSpan, LoudnessMeter, soundSourceOf } from '@/common/audio'
import type { MediaItem, TimelineClip } from '@/common/project'
import { ExtractedSounds } from '@/ui/render/audio'

interface MeasuredClip {
  /** LUFS. */
  integrated: number
  truePeakDb: number
}

export const canMeasureClip = (clip: TimelineClip, media?: MediaItem) =>
  Boolean(
    media &&
      media.hasAudio !== false &&
      soundSourceOf(clip, media).path &&
      globalThis.desktopApi?.ffmpegEncodeAPI,
  )

const RATE = 48_000
/** Seconds read at once; the window answers in between. */
const PART = 2

/** How loud the stretch is that a clip plays of its file. */
export async function measureClipLoudness(clip: TimelineClip, media: MediaItem): Promise<MeasuredClip> {
  const { path, begins: copyBegins } = soundSourceOf(clip, media)
  if (!path) throw new Error('Clip kann hier nicht gemessen werden')
  const span = clipAudioSourceSpan(clip, media)
  const start = Math.max(0, span.start - copyBegins)
  const length = Math.max(0.1, span.end - span.start)
  const files = new ExtractedSounds(RATE)
  try {
    const { samples, begins } = await files.openFile(path, start, length)
    const meter = new LoudnessMeter(samples.rate, 2)
    const first = Math.round((start - begins) * samples.rate)
    const frames = Math.round(length * samples.rate)
    for (let at = 0; at < frames; at += PART * samples.rate)
      meter.push(await samples.read(first + at, Math.min(PART * samples.rate, frames - at)))
    return { integrated: meter.integrated, truePeakDb: meter.truePeakDb }
  } finally {
    // Of an hour it is as large as a film.
    void files.close()
  }
}
