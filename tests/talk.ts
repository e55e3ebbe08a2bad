import { execFileSync } from 'node:child_process'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { ffmpeg } from './helpers'

/** Somebody who speaks; each picture says in black and white which one it is. */
export function numberedFilm(talk: string, film: string, seconds: number) {
  const bits = "geq=lum='16+219*mod(floor(N/pow(2,floor(X/6))),2)':cb=128:cr=128"
  const picture = ['-f', 'lavfi', '-i', `color=black:s=72x36:r=25:d=${seconds}`, '-i', talk]
  const scaled = ['-vf', `${bits},scale=320:180:flags=neighbor`, '-af', 'volume=0.3']
  ffmpeg(...picture, ...scaled, '-preset', 'ultrafast', ...SCREEN_COLOURS, '-shortest', film)
}

const raw = (path: string, ...options: string[]) =>
  execFileSync('ffmpeg', ['-v', 'error', '-i', path, ...options, '-'], { maxBuffer: 1e9 })
export const RATE = 8000
export const soundOf = (path: string) => {
  const bytes = raw(path, '-vn', '-ac', '1', '-ar', String(RATE), '-f', 's16le')
  return new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length >> 1)
}
const BITS = 12
/** Which picture of the talk each one of a film is. */
export function picturesOf(path: string): number[] {
  const cells = raw(
    path,
    '-an',
    '-vf',
    `fps=25,crop=iw:ih/8:0:ih*0.4,scale=${BITS}:1:flags=area,format=gray`,
    '-f',
    'rawvideo',
  )
  return Array.from({ length: cells.length / BITS }, (_, i) =>
    [...cells.subarray(i * BITS, (i + 1) * BITS)].reduce(
      (sum, cell, bit) => sum + (cell > 128 ? 2 ** bit : 0),
      0,
    ),
  )
}

/** How alike two sounds are for a while, from -1 to 1. */
export function likeness(one: Int16Array, from: number, other: Int16Array, start: number, length: number) {
  let [both, first, second] = [0, 0, 0]
  for (let i = 0; i < length; i++) {
    const [a, b] = [one[from + i] ?? 0, other[start + i] ?? 0]
    both += a * b
    first += a * a
    second += b * b
  }
  return both / Math.sqrt(first * second || 1)
}
