import {
  anyTrackSolo,
  clipAudioSourceSpan,
  clipCarriesAudio,
  decodeWavToAudioBuffer,
  isTrackAudible,
  soundSourceOf,
} from '@/common/audio'
import { toLocalMediaUrl } from '@/common/media/address'
import { playedSourceLength } from '@/common/speed'
import type { Timeline } from '@/common/timeline'

interface SoundSpan {
  filePath: string
  startTime: number
  sourceIn: number
  /** Of the file. */
  duration: number
  speed?: number
}

/** Where which file is heard on the timeline. */
export function soundSpans({ tracks, trackControls, mediaById }: Timeline): SoundSpan[] {
  const someSolo = anyTrackSolo(tracks, trackControls)
  return tracks
    .filter((track) => !track.hidden && isTrackAudible(track, tracks, trackControls, someSolo))
    .flatMap(({ clips }) => clips)
    .flatMap((clip) => {
      const media = mediaById.get(clip.mediaId ?? '')
      const { path: filePath, begins } = soundSourceOf(clip, media)
      if (!clipCarriesAudio(clip, media) || !filePath) return []
      const { start, end } = clipAudioSourceSpan(clip, media)
      // A curve of speeds is heard at its mean one.
      const speed = playedSourceLength(clip) / clip.duration
      const isOther = Math.abs(speed - 1) > 1e-3
      const duration = isOther ? end - start : Math.min(clip.duration, end - start)
      const span = {
        filePath,
        startTime: clip.start,
        sourceIn: Math.max(0, start - begins),
        duration,
        ...(isOther && { speed }),
      }
      return duration > 0 ? [span] : []
    })
}

const RATE = 16_000
const SPECTRUM_SAMPLES = 256
const BINS = SPECTRUM_SAMPLES / 2

/** The sound of a whole timeline, by time: what moves with it looks the same playing, standing and in a film. */
export class TimelineSound {
  constructor(
    private readonly samples: Float32Array,
    private readonly rate = RATE,
  ) {}

  static async load(spans: SoundSpan[]): Promise<TimelineSound> {
    const api = globalThis.desktopApi?.ffmpegEncodeAPI
    if (!spans.length || !api) return new TimelineSound(new Float32Array(0))
    const answer = await api.extractTimelineAudio(spans, { sampleRate: RATE, channels: 1 })
    if (!answer.success) throw new Error(answer.error)
    const response = await fetch(toLocalMediaUrl(answer.path)!)
    const bytes = await response.arrayBuffer()
    // Every edit writes another one.
    void globalThis.desktopApi?.fs.deleteTemp(answer.path)
    const buffer = decodeWavToAudioBuffer(
      { createBuffer: (_, length, sampleRate) => new AudioBuffer({ length, sampleRate }) },
      bytes,
    )
    return new TimelineSound(buffer.getChannelData(0), buffer.sampleRate)
  }

  /** 0 to 1, over one frame. */
  levelAt(time: number, fps: number): number {
    const from = Math.max(0, Math.floor(time * this.rate))
    const frame = this.samples.subarray(from, from + Math.ceil(this.rate / fps))
    if (!frame.length) return 0
    const power = frame.reduce((sum, sample) => sum + sample * sample, 0) / frame.length
    return Math.min(1, 4 * Math.sqrt(power))
  }

  /** Bytes from the lowest frequency up. */
  spectrumAt(time: number): Uint8Array {
    const from = Math.floor(time * this.rate)
    const windowed = Array.from({ length: SPECTRUM_SAMPLES }, (_, i) => {
      const shape = 0.5 * (1 - Math.cos((2 * Math.PI * i) / (SPECTRUM_SAMPLES - 1)))
      return (this.samples[from + i] ?? 0) * shape
    })
    return Uint8Array.from({ length: BINS }, (_, bin) => {
      let real = 0
      let imaginary = 0
      for (let i = 0; i < SPECTRUM_SAMPLES; i++) {
        const angle = (2 * Math.PI * bin * i) / SPECTRUM_SAMPLES
        real += windowed[i]! * Math.cos(angle)
        imaginary -= windowed[i]! * Math.sin(angle)
      }
      return Math.min(255, Math.round((Math.hypot(real, imaginary) / SPECTRUM_SAMPLES) * 512))
    })
  }
}
