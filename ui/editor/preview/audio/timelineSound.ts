import { decodeWavToAudioBuffer, Spectrum } from '@/common/audio'
import { toLocalMediaUrl } from '@/common/media/address'
import type { SoundSpan } from '@/common/timeline'
import { openWav } from '@/ui/render/audio'

/** Samples a second of what pictures move with. */
const RATE = 16_000
const spectrum = new Spectrum(256)

export type ReadSound = (from: number, seconds: number) => Promise<Float32Array>

/** Has the host mix it. */
export async function readSpans(spans: readonly SoundSpan[]): Promise<Float32Array> {
  const api = globalThis.desktopApi?.ffmpegEncodeAPI
  if (!spans.length || !api) return new Float32Array(0)
  const answer = await api.extractTimelineAudio([...spans], {
    sampleRate: RATE,
    channels: 1,
    withoutMissing: true,
  })
  if (!answer.success) throw new Error(answer.error)
  const response = await fetch(toLocalMediaUrl(answer.path)!)
  const bytes = await response.arrayBuffer()
  // Every edit writes another one.
  void globalThis.desktopApi?.fs.deleteTemp(answer.path)
  const buffer = decodeWavToAudioBuffer(
    { createBuffer: (_, length, sampleRate) => new AudioBuffer({ length, sampleRate }) },
    bytes,
  )
  return buffer.getChannelData(0)
}

/** Reads what the host wrote for a film that begins at a second: its pages hear nothing themselves. */
export function readWritten(address: string, begins: number): ReadSound {
  const file = openWav(address)
  file.catch(() => {})
  return async (from, seconds) => {
    const [samples] = await (await file).read(Math.round((from - begins) * RATE), Math.ceil(seconds * RATE))
    return samples
  }
}

/** Sound by its time: what moves with it looks the same playing, standing and in a film. */
export class TimelineSound {
  constructor(
    private readonly samples: Float32Array,
    private readonly begins = 0,
  ) {}

  covers = (time: number) => time >= this.begins && time < this.begins + this.samples.length / RATE

  /** 0 to 1, over one frame. */
  levelAt(time: number, fps: number): number {
    const from = Math.max(0, Math.floor((time - this.begins) * RATE))
    const frame = this.samples.subarray(from, from + Math.ceil(RATE / fps))
    if (!frame.length) return 0
    const power = frame.reduce((sum, sample) => sum + sample * sample, 0) / frame.length
    return Math.min(1, 4 * Math.sqrt(power))
  }

  /** Bytes from the lowest frequency up. */
  spectrumAt(time: number): Uint8Array {
    const loudness = spectrum.measure(this.samples, Math.floor((time - this.begins) * RATE))
    return Uint8Array.from(loudness, (value) => Math.min(255, Math.round(value * 512)))
  }
}
