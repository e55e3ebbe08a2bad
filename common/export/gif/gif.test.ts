import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import {
  buildGifPalette,
  createPaletteMapper,
  encodeGif89a,
  gifDelay,
  nearestPaletteIndex,
  sampleColours,
  withBlackAndWhite,
} from './index'

/** Every entry has its own colour, so that indices can be told apart in what a reader shows. */
const paletteOf = (count: number) =>
  Uint8Array.from({ length: count * 3 }, (_, i) => (i % 3 === 0 ? Math.floor(i / 3) : i % 3 === 1 ? 255 : 7))

/** What a reader shows, three bytes a pixel. */
function read(gif: Uint8Array): Uint8Array {
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-gif-'))
  const file = join(folder, 'animation.gif')
  try {
    writeFileSync(file, gif)
    const pixels = ['-fps_mode', 'passthrough', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
    return execFileSync('ffmpeg', ['-v', 'error', '-i', file, ...pixels], { maxBuffer: 1024 ** 3 })
  } finally {
    rmSync(folder, { recursive: true })
  }
}

/** Repeatable noise: it fills the dictionary of the packing again and again. */
function noise(length: number, below: number, seed = 1): Uint8Array {
  return Uint8Array.from({ length }, () => {
    seed = (seed * 48271) % 2147483647
    return seed % below
  })
}

test.each([
  [256, 0xf7, 8],
  [200, 0xf7, 8],
  [16, 0xb3, 4],
  [2, 0x80, 2],
])('%i colours: a reader shows the very indices that were written', (colours, packed, bits) => {
  const [width, height] = [640, 360]
  const palette = paletteOf(colours)
  const frames = [noise(width * height, colours), new Uint8Array(width * height), noise(width * height, 2)]
  const gif = encodeGif89a(
    { width, height, palette },
    frames.map((indices) => ({ indices, delay: 7 })),
  )
  expect(gif[10]).toBe(packed)
  const table = 3 * 2 ** Math.ceil(Math.log2(colours))
  expect(gif[13 + table + 19 + 8 + 10]).toBe(bits)
  const shown = read(gif)
  expect(shown.length).toBe(3 * width * height * 3)
  const wrong = frames.flatMap((indices, f) =>
    Array.from(indices, (index, i) => shown[(f * indices.length + i) * 3] === index).filter((same) => !same),
  )
  expect(wrong.length).toBe(0)
})

test('wherever the dictionary stands at its end, a picture ends where its reader expects it', () => {
  const frames = Array.from({ length: 60 }, (_, i) => noise(90, 1 + (i % 4), i + 1))
  const shape = { width: 90, height: 1, palette: paletteOf(4) }
  const shown = read(
    encodeGif89a(
      shape,
      frames.map((indices) => ({ indices, delay: 7 })),
    ),
  )
  const written = frames.flatMap((indices) => Array.from(indices))
  expect(Array.from(shown).filter((_, at) => at % 3 === 0)).toEqual(written)
})

test('an animation keeps its length at rates that hundredths of a second can not tell', () => {
  const length = Array.from({ length: 150 }, (_, frame) => gifDelay(frame, 15)).reduce((a, b) => a + b, 0)
  expect(length).toBe(1000)
})

test('a palette has the colours of a picture, and each pixel the nearest of them', () => {
  const flag = new Uint8Array(3 * 300)
  for (let i = 0; i < 300; i++) flag[i * 3 + Math.floor(i / 100)] = 200
  const palette = buildGifPalette(sampleColours(flag, 300), 4)
  const indices = createPaletteMapper(palette, { dithering: false })(flag, 300)
  const colours = Array.from(indices, (index) => palette.subarray(index * 3, index * 3 + 3))
  const off = colours.map((colour, i) =>
    Math.max(...colour.map((value, c) => Math.abs(value - flag[i * 3 + c]!))),
  )
  expect(off.filter((most) => most > 0).length).toBeLessThan(110)
  expect(nearestPaletteIndex(0, 0, 0, Uint8Array.of(9, 9, 9, 1, 1, 1, 1, 1, 1))).toBe(1)
})

test('between two colours of the palette, a dithered area has both in the right share', () => {
  const grey = new Uint8Array(64 * 64 * 3).fill(64)
  const indices = createPaletteMapper(Uint8Array.of(0, 0, 0, 255, 255, 255))(grey, 64)
  const white = indices.reduce((sum, index) => sum + index, 0) / indices.length
  expect(white).toBeCloseTo(64 / 255, 1)
})

test('a small white title stays white over coloured footage', () => {
  const picture = new Uint8Array(100 * 100 * 3)
  for (let i = 0; i < 100 * 100; i++) picture.set([255, 60 + (i % 140), 255 - (i % 100)], i * 3)
  picture.fill(255, 0, 3 * 20)
  const palette = withBlackAndWhite(buildGifPalette(picture, 256), picture)
  const indices = createPaletteMapper(palette)(picture, 100)
  expect([...indices.subarray(0, 20)].every((index) => palette[index * 3 + 1] === 255)).toBe(true)
})
