import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import type { PictureTurn } from '@/common/export'
import { resolveFfmpegPath } from '@/host/media'
import { buildPlainArgs } from '../encoding/wysiwygEncode'
import { graphArgs } from './graph'
import { ownLightArgs } from './ownLight'
import type { SteadyLayer } from './steady'
import { turnedBox, turnedSize } from './turned'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-light-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const film = { width: 64, height: 32 }
const fps = 25
const ffmpeg = (...args: string[]) => execFileSync(resolveFfmpegPath(), ['-v', 'error', '-y', ...args])

/** Half of the film's size, in one grey of 10 bits; colours are stored for two pixels, as cameras do. */
function layerOf(grey: number, changes: Partial<SteadyLayer> = {}): SteadyLayer {
  const path = join(folder, `${grey}.mkv`)
  const picture = `color=black:s=32x16:r=${fps}:d=1,format=yuv422p10le,geq=lum=${grey}:cb=512:cr=512`
  ffmpeg('-f', 'lavfi', '-i', picture, '-c:v', 'ffv1', path)
  return {
    source: { path, fps, width: 32, height: 16, isBright: true },
    place: 3,
    step: 1,
    passed: 0,
    box: [0, 0, 64, 32],
    opacities: Array(5).fill(1),
    ...changes,
  }
}

const rising = [0, 0.25, 0.5, 0.75, 1]

test.each<[string, () => SteadyLayer[], number[]]>([
  ['dissolves', () => [layerOf(300), layerOf(900, { opacities: rising })], [300, 450, 600, 750, 900]],
  ['comes out of the dark', () => [layerOf(864, { opacities: rising })], [64, 264, 464, 664, 864]],
  [
    'lies half over other footage, between two pixels of colour',
    () => [layerOf(300), layerOf(900, { box: [15, 7, 35, 19], opacities: Array(5).fill(0.5) })],
    Array(5).fill(600),
  ],
  [
    'is half seen, as large as it is',
    () => [layerOf(900, { box: [16, 8, 32, 16], opacities: Array(5).fill(0.5) })],
    Array(5).fill(482),
  ],
  ['lies beside the middle', () => [layerOf(700, { box: [-16, 0, 32, 16] })], Array(5).fill(64)],
])('footage in its own light that %s', async (_name, layers, expected) => {
  const args = await ownLightArgs({
    layers: layers(),
    film,
    ground: [0, 0, 0],
    fps,
    folder,
    name: 'graph',
    hdrMode: 'hlg',
    stills: [null],
  })
  const raw = ['-frames:v', '5', '-pix_fmt', 'yuv420p10le', '-f', 'rawvideo', '-']
  const words = new Uint16Array(new Uint8Array(ffmpeg(...args, ...raw)).buffer)
  const middles = rising.map((_, frame) => words[frame * 64 * 32 * 1.5 + 16 * 64 + 32]!)
  expect(Math.max(...middles.map((word, i) => Math.abs(word - expected[i]!)))).toBeLessThanOrEqual(2)
})

test.each<[string, PictureTurn, number[]]>([
  ['stands on its side', { degrees: 90, flipX: false, flipY: false }, [34, 24]],
  ['stands on the other', { degrees: -90, flipX: false, flipY: false }, [30, 40]],
  ['stands on its head', { degrees: 180, flipX: false, flipY: false }, [40, 34]],
  ['is mirrored', { degrees: 0, flipX: true, flipY: false }, [40, 30]],
  ['slants', { degrees: 30, flipX: false, flipY: false }, [26, 26]],
  ['slants and is mirrored', { degrees: 30, flipX: false, flipY: true }, [26, 38]],
])('footage that %s has its marks where the page shows it', async (_name, turn, [x, y]) => {
  const path = join(folder, 'marked.mkv')
  const picture = `color=black:s=32x16:r=${fps}:d=1,format=yuv420p10le,geq=lum='if(between(X,4,11)*between(Y,4,7),900,300)':cb=512:cr=512`
  ffmpeg('-f', 'lavfi', '-i', picture, '-c:v', 'ffv1', path)
  const stored = { width: 32, height: 16 }
  const box = turnedBox([16, 24, 32, 16], stored, turn) as SteadyLayer['box']
  const graph = { film: { width: 64, height: 64 }, ground: [0, 0, 0], fps, folder, name: 'turned' }
  for (const isBright of [true, false]) {
    const source = { path, fps, ...turnedSize(stored, turn), turn, isBright }
    const layers = [{ source, place: 0, step: 1, passed: 0, box, opacities: [1] }]
    const args = isBright
      ? await ownLightArgs({ ...graph, layers, hdrMode: 'hlg', stills: [null] })
      : await graphArgs({ ...graph, layers, still: null })
    const raw = ['-frames:v', '1', '-pix_fmt', 'yuv420p10le', '-f', 'rawvideo', '-']
    const words = new Uint16Array(new Uint8Array(ffmpeg(...args, ...raw)).buffer)
    const marked = Array.from({ length: 64 * 64 }, (_, i) => i).filter((i) => words[i]! > 800)
    const middle = (of: (i: number) => number) =>
      marked.reduce((sum, i) => sum + of(i) + 0.5, 0) / marked.length
    expect(Math.hypot(middle((i) => i % 64) - x!, middle((i) => Math.floor(i / 64)) - y!)).toBeLessThan(1)
  }
})

test('footage begins with its own picture, wherever that lies among those that a keyframe follows', async () => {
  const path = join(folder, 'open.mp4')
  const picture = `color=black:s=64x32:r=${fps}:d=2,format=yuv420p10le,geq=lum=100+16*N:cb=512:cr=512`
  const groups = 'log-level=error:keyint=20:min-keyint=20:open-gop=1:bframes=6:b-adapt=0'
  ffmpeg('-f', 'lavfi', '-i', picture, '-c:v', 'libx265', '-crf', '5', '-x265-params', groups, path)
  const raw = ['-frames:v', '1', '-pix_fmt', 'yuv420p10le', '-f', 'rawvideo', '-']
  const codecs = ['-c:v', 'rawvideo', ...raw.slice(0, -1)]
  for (const place of [0, 3, 15, 16, 17, 18, 19, 20, 21, 37]) {
    const source = { path, fps, ...film, isBright: true }
    const box = [0, 0, 64, 32] as const
    const args = await ownLightArgs({
      layers: [{ source, place, step: 1, passed: 0, box, opacities: [1] }],
      film,
      ground: [0, 0, 0],
      fps,
      folder,
      name: 'open',
      hdrMode: 'hlg',
      stills: [null],
    })
    const part = { from: 0, to: 1, source: path, sourceFrame: place }
    const encoderArgs = ['-color_trc', 'arib-std-b67', ...codecs]
    const plain = buildPlainArgs({ dst: '-', fps, codec: 'rawvideo', encoderArgs, part })
    const first = (made: Uint8Array) => new Uint16Array(new Uint8Array(made).buffer)[16 * 64 + 32]!
    const greys = [ffmpeg(...args, ...raw), ffmpeg(...plain)].map(first)
    for (const grey of greys) expect([place, Math.round((grey - 100) / 16)]).toEqual([place, place])
  }
})
