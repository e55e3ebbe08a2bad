import { readWavChannel, readWavLayout, type WavLayout } from '@/common/audio'

export type Stereo = [left: Float32Array<ArrayBuffer>, right: Float32Array<ArrayBuffer>]

export const silence = (frames: number): Stereo => [new Float32Array(frames), new Float32Array(frames)]

/** Sound that is read stretch by stretch, so that no source lies in memory whole. */
export interface SampleSource {
  rate: number
  /** Frames from `first` on; silence where the source has none. */
  read(first: number, frames: number): Promise<Stereo>
}

/** The part of a wanted stretch that exists, and where it lies in it. */
function overlap(first: number, frames: number, length: number) {
  const from = Math.min(length, Math.max(0, first))
  const to = Math.min(length, Math.max(from, first + frames))
  return { from, to, at: from - first }
}

/** Mono is heard fully on both sides, as players do it. */
const rightOf = (channels: number) => (channels > 1 ? 1 : 0)

export const sourceOfBuffer = (buffer: AudioBuffer): SampleSource => ({
  rate: buffer.sampleRate,
  async read(first, frames) {
    const stereo = silence(frames)
    const { from, to, at } = overlap(first, frames, buffer.length)
    for (const [side, channel] of [0, rightOf(buffer.numberOfChannels)].entries())
      stereo[side]!.set(buffer.getChannelData(channel).subarray(from, to), at)
    return stereo
  },
})

const HEAD_BYTES = 4096

async function fetchBytes(address: string, from: number, bytes: number) {
  const response = await fetch(address, { headers: { Range: `bytes=${from}-${from + bytes - 1}` } })
  if (!response.ok) throw new Error(`audio fetch ${response.status} for ${address}`)
  const body = await response.arrayBuffer()
  // A server without ranges sends the whole file.
  const isPart = response.status === 206
  const size = Number(/\/(\d+)$/.exec(response.headers.get('Content-Range') ?? '')?.[1])
  return { body: isPart ? body : body.slice(from, from + bytes), size: isPart ? size : body.byteLength }
}

/** A WAV file of which only the wanted stretches are loaded. */
export async function openWav(address: string): Promise<SampleSource> {
  const head = await fetchBytes(address, 0, HEAD_BYTES)
  const layout: WavLayout = readWavLayout(head.body, head.size || head.body.byteLength)
  return {
    rate: layout.rate,
    async read(first, frames) {
      const stereo = silence(frames)
      const { from, to, at } = overlap(first, frames, layout.frames)
      if (to <= from) return stereo
      const start = layout.at + from * layout.frameBytes
      const { body } = await fetchBytes(address, start, (to - from) * layout.frameBytes)
      const there = Math.floor(body.byteLength / layout.frameBytes)
      for (const [side, channel] of [0, rightOf(layout.channels)].entries())
        readWavChannel(body, layout, channel, stereo[side]!.subarray(at, at + there))
      return stereo
    },
  }
}
