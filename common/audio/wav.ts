/** What the reader needs of an audio context, live or offline. */
interface BufferMaker<Buffer> {
  createBuffer(channels: number, length: number, sampleRate: number): Buffer
}

interface SampleBuffer {
  getChannelData(channel: number): Float32Array
}

const INTEGER = 1
const FLOAT = 3
const EXTENSIBLE = 65534

function readChunks(view: DataView) {
  const name = (at: number) => String.fromCharCode(...[0, 1, 2, 3].map((i) => view.getUint8(at + i)))
  if (name(0) !== 'RIFF' || name(8) !== 'WAVE') throw new Error('Keine RIFF/WAVE-Datei')
  let format: { tag: number; channels: number; rate: number; bits: number } | undefined
  let data: { at: number; length: number } | undefined
  for (let at = 12; at + 8 <= view.byteLength; ) {
    const size = view.getUint32(at + 4, true)
    const body = at + 8
    if (name(at) === 'fmt ' && size >= 16 && body + 16 <= view.byteLength) {
      const tag = view.getUint16(body, true)
      format = {
        tag: tag === EXTENSIBLE && size >= 40 ? view.getUint16(body + 24, true) : tag,
        channels: view.getUint16(body + 2, true),
        rate: view.getUint32(body + 4, true),
        bits: view.getUint16(body + 14, true),
      }
    }
    if (name(at) === 'data') data = { at: body, length: Math.min(size, view.byteLength - body) }
    at = body + size + (size % 2)
  }
  return { format, data }
}

/** Reads the WAV files that the host extracts: 16-bit integer or 32-bit float samples. */
export function decodeWavToAudioBuffer<Buffer extends SampleBuffer>(
  context: BufferMaker<Buffer>,
  bytes: ArrayBuffer,
): Buffer {
  if (bytes.byteLength < 44) throw new Error('WAV zu kurz')
  const view = new DataView(bytes)
  const { format, data } = readChunks(view)
  if (!format || !data?.length) throw new Error('WAV ohne fmt/data-Chunk')
  const { tag, bits, channels, rate } = format
  if (!channels || !rate) throw new Error('WAV ohne Kanäle oder Samplerate')
  const isFloat = tag === FLOAT && bits === 32
  if (!isFloat && !(tag === INTEGER && bits === 16))
    throw new Error(`WAV-Format wird hier nicht gelesen: tag=${tag} bits=${bits}`)
  const width = bits / 8
  const frames = Math.floor(data.length / (width * channels))
  if (!frames) throw new Error('WAV ohne Samples')
  const buffer = context.createBuffer(channels, frames, rate)
  for (let channel = 0; channel < channels; channel++) {
    const samples = buffer.getChannelData(channel)
    let at = data.at + channel * width
    for (let frame = 0; frame < frames; frame++, at += width * channels)
      samples[frame] = isFloat ? view.getFloat32(at, true) : view.getInt16(at, true) / 32768
  }
  return buffer
}
