import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { resolveFfmpegPath } from '@/host/media'
import { ownLightArgs } from './ownLight'
import type { SteadyLayer } from './steady'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-light-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const film = { width: 64, height: 32 }
const fps = 25
const ffmpeg = (...args: string[]) => execFileSync(resolveFfmpegPath(), ['-v', 'error', '-y', ...args])

/** Half of the film's size, in one grey of 10 bits. */
function layerOf(grey: number, changes: Partial<SteadyLayer> = {}): SteadyLayer {
  const path = join(folder, `${grey}.mkv`)
  const picture = `color=black:s=32x16:r=${fps}:d=1,format=yuv420p10le,geq=lum=${grey}:cb=512:cr=512`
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
