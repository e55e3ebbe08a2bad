import { ffmpeg, ffprobe } from './helpers'

/** The number that each frame of a film shows in its upper left corner. */
export function numbersIn(path: string): number[] {
  const luma = ffmpeg('-i', path, '-vf', 'crop=16:16:8:8', '-f', 'rawvideo', '-pix_fmt', 'yuv420p', '-')
  const frameBytes = (16 * 16 * 3) / 2
  return Array.from({ length: luma.length / frameBytes }, (_, frame) =>
    Math.round((luma[frame * frameBytes + 8 * 16 + 8]! - 20) / 4),
  )
}

export const sizeOf = (path: string): string =>
  ffprobe(path, 'stream=width,height', '-select_streams', 'v').replace(',', 'x')

/** Likeness of two pictures in decibels; 99 for equal ones. */
export function psnr(one: Uint8Array, other: Uint8Array): number {
  if (one.length !== other.length) throw new Error('These pictures differ in size')
  const error = one.reduce((sum, value, i) => sum + (value - other[i]!) ** 2, 0) / one.length
  return error ? 10 * Math.log10(255 ** 2 / error) : 99
}

export const rgbOf = (...input: string[]): Buffer =>
  ffmpeg(...input, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')

/** Seconds at which the sound of a film begins or ends. */
export function soundEdges(path: string): number[] {
  const rate = 8000
  const raw = ffmpeg('-i', path, '-vn', '-ac', '1', '-ar', `${rate}`, '-f', 's16le', '-')
  const samples = new Int16Array(raw.buffer, raw.byteOffset, raw.length / 2)
  const step = rate / 200
  const isLoud = Array.from({ length: Math.floor(samples.length / step) }, (_, i) =>
    samples.subarray(i * step, (i + 1) * step).some((sample) => Math.abs(sample) > 500),
  )
  return isLoud.flatMap((loud, i) => (loud !== (isLoud[i - 1] ?? false) ? [i / 200] : []))
}

/** Seconds of a film's picture ("v") or sound ("a"). */
export const lengthOf = (path: string, stream: string) =>
  Number(ffprobe(path, 'stream=duration', '-select_streams', stream))
