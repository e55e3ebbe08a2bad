import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { COLOUR_SIDE, COLOUR_STEP, COLOURS } from '@/common/export'
import type { PictureTraits } from '@/common/media'
import { resolveFfmpegPath, screenPictures } from '@/host/media'
import { brightTable } from './brightColours'
import { BRIGHT, colourFilters, tableText } from './colours'
import { pageLight } from './pageLight'

const folder = mkdtempSync(join(tmpdir(), 'zerquill-bright-'))
afterAll(() => rmSync(folder, { recursive: true, force: true }))

/** As a page photographs what becomes of each colour: blue, green, red and a byte that says nothing. */
function photograph(change: (code: number) => number) {
  const picture = new Uint8Array(COLOURS * 4)
  for (let i = 0; i < COLOURS; i++)
    for (let c = 0; c < 3; c++) {
      const code = Math.min(255, (Math.floor(i / COLOUR_SIDE ** c) % COLOUR_SIDE) * COLOUR_STEP)
      picture[i * 4 + 2 - c] = Math.round(change(code))
    }
  return picture
}

const COLOURED = [
  [940, 512, 512],
  [721, 512, 512],
  [300, 512, 512],
  [500, 440, 600],
] as const

/** What the middle of each of four stripes becomes. */
const seenThrough = (path: string) => seenBy(colourFilters(path, BRIGHT.film, 'bt2020').join())

function seenBy(filters: string, light = '') {
  const stripes = COLOURED.map(
    ([y, cb, cr]) => `color=black:s=16x16,format=yuv420p10le,geq=lum=${y}:cb=${cb}:cr=${cr}`,
  )
  const inputs = stripes.flatMap((stripe) => ['-f', 'lavfi', '-i', stripe])
  const graph = `hstack=4,setparams=colorspace=bt2020nc:range=tv${light},${filters}`
  const raw = ['-frames:v', '1', '-pix_fmt', 'yuv444p10le', '-f', 'rawvideo', '-']
  const made = execFileSync(resolveFfmpegPath(), ['-v', 'error', ...inputs, '-filter_complex', graph, ...raw])
  const words = new Uint16Array(new Uint8Array(made).buffer)
  return COLOURED.map((_, i) => [0, 1, 2].map((plane) => words[plane * 1024 + 8 * 64 + 16 * i + 8]!))
}

test.each(['hlg', 'hdr10'] as const)('colours of %s footage that nothing changes stay', async (hdrMode) => {
  const path = join(folder, `same-${hdrMode}.cube`)
  writeFileSync(path, tableText(photograph((code) => code)))
  const seen = seenThrough(await brightTable(path, { from: hdrMode, to: hdrMode, folder }))
  const away = seen.flatMap((colour, i) =>
    colour.map((value, plane) => Math.abs(value - COLOURED[i]![plane]!)),
  )
  expect(Math.max(...away)).toBeLessThanOrEqual(6)
})

test('a darker clip keeps the light that screens have no room for', async () => {
  const path = join(folder, 'darker.cube')
  writeFileSync(path, tableText(photograph((code) => code * 0.7)))
  const [sun, paper, grey] = seenThrough(await brightTable(path, { from: 'hlg', to: 'hlg', folder })).map(
    ([light]) => light!,
  )
  expect(sun).toBeLessThan(900)
  expect(sun! - paper!).toBeGreaterThan(150)
  expect(grey).toBeLessThan(300)
})

test('footage in the light of a lamp looks the same in a film of the other kind', async () => {
  const [, , grey] = seenThrough(await brightTable(undefined, { from: 'hdr10', to: 'hlg', folder }))
  const back = seenThrough(await brightTable(undefined, { from: 'hlg', to: 'hdr10', folder }))
  // 203 cd/m² are 75 % of the one kind and 58 % of the other.
  expect(Math.abs(back[1]![0]! - 573)).toBeLessThan(8)
  expect(grey![0]).toBeLessThan(back[2]![0]!)
})

test.each([
  ['hlg', 'hlg', 'arib-std-b67'],
  ['hdr10', 'pq', 'smpte2084'],
] as const)('a page that draws %s footage leaves it its light', async (hdrMode, hdr, transfer) => {
  const copy = screenPictures({ hdr, isRgb: false, isStretched: false } as PictureTraits)
  const page = ['format=yuv420p', 'scale=in_color_matrix=bt709', 'format=bgra']
  const seen = seenBy(
    [...copy, ...page, await pageLight(hdrMode, folder)].join(),
    `:color_trc=${transfer}:color_primaries=bt2020`,
  )
  // The first stripe of the other kind is as bright as the sun, for which copies have no room.
  const away = seen.map((colour, i) =>
    i === 0 && hdr === 'pq' ? [] : colour.map((value, plane) => Math.abs(value - COLOURED[i]![plane]!)),
  )
  expect(Math.max(...away.flat())).toBeLessThanOrEqual(12)
})
