/** What the reader needs of an audio context, live or offline. */
interface BufferMaker<Buffer> {
  createBuffer(channels: number, length: number, sampleRate: number): Buffer
}

const INTEGER = 1
const FLOAT = 3
const EXTENSIBLE = 65534
/** Files that were written as a stream, or are too large for the field, say this instead of a size. */
const UNKNOWN_SIZE = 0xffffffff

export interface WavLayout {
  channels: number
  rate: number
  isFloat: boolean
  /** Bytes of one sample of all channels. */
  frameBytes: number
  frames: number
  /** Where the samples begin, in bytes. */
  at: number
}

/** How a WAV file is laid out, from its first bytes and its whole length: 16-bit integer or 32-bit float samples. */
export function readWavLayout(head: ArrayBuffer, fileBytes = head.byteLength): WavLayout {
  if (fileBytes < 44 || head.byteLength < 44) throw new Error('WAV zu kurz')
  const view = new DataView(head)
  const name = (at: number) => String.fromCharCode(...[0, 1, 2, 3].map((i) => view.getUint8(at + i)))
  if (!/^(RIFF|RF64)$/.test(name(0)) || name(8) !== 'WAVE') throw new Error('Keine RIFF/WAVE-Datei')
  let format: { tag: number; channels: number; rate: number; bits: number } | undefined
  let data: { at: number; length: number } | undefined
  for (let at = 12; at + 8 <= view.byteLength; ) {
    const size = view.getUint32(at + 4, true)
    const body = at + 8
    if (name(at) === 'fmt ' && size >= 16 && body + 16 <= view.byteLength) {
      const tag = view.getUint16(body, true)
      const isExtensible = tag === EXTENSIBLE && size >= 40 && body + 26 <= view.byteLength
      format = {
        tag: isExtensible ? view.getUint16(body + 24, true) : tag,
        channels: view.getUint16(body + 2, true),
        rate: view.getUint32(body + 4, true),
        bits: view.getUint16(body + 14, true),
      }
    }
    if (name(at) === 'data') {
      const rest = Math.max(0, fileBytes - body)
      data = { at: body, length: size === UNKNOWN_SIZE ? rest : Math.min(size, rest) }
    }
    at = body + size + (size % 2)
  }
  if (!format || !data?.length) throw new Error('WAV ohne fmt/data-Chunk')
  const { tag, bits, channels, rate } = format
  if (!channels || !rate) throw new Error('WAV ohne Kanäle oder Samplerate')
  const isFloat = tag === FLOAT && bits === 32
  if (!isFloat && !(tag === INTEGER && bits === 16))
    throw new Error(`WAV-Format wird hier nicht gelesen: tag=${tag} bits=${bits}`)
  const frameBytes = (bits / 8) * channels
  const frames = Math.floor(data.length / frameBytes)
  if (!frames) throw new Error('WAV ohne Samples')
  return { channels, rate, isFloat, frameBytes, frames, at: data.at }
}

export function readWavChannel(
  bytes: ArrayBuffer,
  { channels, isFloat }: Pick<WavLayout, 'channels' | 'isFloat'>,
  channel: number,
  samples: Float32Array,
  at = 0,
): void {
  const view = new DataView(bytes, at)
  const width = isFloat ? 4 : 2
  for (let frame = 0, place = channel * width; frame < samples.length; frame++, place += width * channels)
    samples[frame] = isFloat ? view.getFloat32(place, true) : view.getInt16(place, true) / 32768
}

/** Reads the WAV files that the host extracts. */
export function decodeWavToAudioBuffer<Buffer extends { getChannelData(channel: number): Float32Array }>(
  context: BufferMaker<Buffer>,
  bytes: ArrayBuffer,
): Buffer {
  const layout = readWavLayout(bytes)
  const buffer = context.createBuffer(layout.channels, layout.frames, layout.rate)
  for (let channel = 0; channel < layout.channels; channel++)
    readWavChannel(bytes, layout, channel, buffer.getChannelData(channel), layout.at)
  return buffer
}

const HEADER_BYTES = 44

/** What stands before the samples of a WAV file: 16-bit integers, or 32-bit floats. */
export function wavHeader(
  channels: number,
  sampleRate: number,
  frames: number,
  isFloat = false,
): Uint8Array<ArrayBuffer> {
  const bits = isFloat ? 32 : 16
  const frameBytes = (channels * bits) / 8
  const dataBytes = Math.min(frames * frameBytes, UNKNOWN_SIZE - HEADER_BYTES)
  const header = new Uint8Array(HEADER_BYTES)
  const view = new DataView(header.buffer)
  for (const [at, text] of [
    [0, 'RIFF'],
    [8, 'WAVEfmt '],
    [36, 'data'],
  ] as const)
    header.set(new TextEncoder().encode(text), at)
  view.setUint32(4, HEADER_BYTES - 8 + dataBytes, true)
  view.setUint32(16, 16, true)
  view.setUint16(20, isFloat ? FLOAT : INTEGER, true)
  view.setUint16(22, channels, true)
  view.setUint32(24, sampleRate, true)
  view.setUint32(28, sampleRate * frameBytes, true)
  view.setUint16(32, frameBytes, true)
  view.setUint16(34, bits, true)
  view.setUint32(40, dataBytes, true)
  return header
}

/** Interleaved 32-bit samples, for what is encoded later; what is too loud is cut off. */
export function toFloat32(channels: readonly Float32Array[]): Uint8Array<ArrayBuffer> {
  const frames = channels[0]?.length ?? 0
  const samples = new Float32Array(frames * channels.length)
  for (const [channel, source] of channels.entries())
    for (let frame = 0, at = channel; frame < frames; frame++, at += channels.length)
      samples[at] = Math.min(1, Math.max(-1, source[frame]!))
  return new Uint8Array(samples.buffer)
}

/** Interleaved 16-bit samples; what is too loud is cut off. */
export function toPcm16(channels: readonly Float32Array[]): Uint8Array<ArrayBuffer> {
  const frames = channels[0]?.length ?? 0
  const samples = new Int16Array(frames * channels.length)
  for (const [channel, source] of channels.entries()) {
    for (let frame = 0, at = channel; frame < frames; frame++, at += channels.length) {
      const value = Math.min(1, Math.max(-1, source[frame]!))
      samples[at] = value * (value < 0 ? 32768 : 32767)
    }
  }
  return new Uint8Array(samples.buffer)
}
