/*
 * Brings outside files into the editor and checks what becomes of them. The first test writes a
 * layered PSD, imports it and compares blend modes and pixels of the saved clips with values
 * worked out by hand. The second sends two drawn clips out in a format, clears the tracks, imports
 * the file again and compares screenshots from before and after. Both use importFile and the same
 * running application, so tracks from one test are still there when the next begins, until show
 * removes them.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Layer, writePsdUint8Array } from 'ag-psd'
import type { ElementHandle } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import { filePathOf } from '@/common/media/address'
import { type RunningApp, startApp } from './app'
import {
  button,
  click,
  ffmpeg,
  foldersIn,
  prepareTests,
  pressKeys,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('graphics-import')
let app: RunningApp

prepareTests(async () => {
  app = await startApp({ devPage: 'graphic-window', ...foldersIn(folder) })
  await app.page.waitForFunction('globalThis.graphicWorkbench')
})

/**
 * Fills the file input directly, so no system dialog opens. The input is found by its PSD entry
 * but also receives the JSON and MOGRT files further down.
 */
const importFile = async (path: string) => {
  await app.page.locator('::-p-aria(Medien)').click()
  const chooser = await app.page.waitForSelector('input[type=file][accept*=".psd"]')
  await (chooser as ElementHandle<HTMLInputElement>).uploadFile(path)
}

/**
 * Builds an opaque layer of one colour from left, top, width and height. The values in more come
 * last and can override the others.
 */
const area = (
  name: string,
  [left, top, width, height]: number[],
  rgb: number[],
  more: Partial<Layer> = {},
) => {
  const data = new Uint8ClampedArray(width! * height! * 4)
  // Four bytes a pixel: the three colours and full opacity.
  for (let i = 0; i < data.length; i += 4) data.set([...rgb, 255], i)
  const imageData = { width: width!, height: height!, data }
  return { name, left, top, right: left! + width!, bottom: top! + height!, imageData, ...more } as Layer
}

test('a layered picture comes in as clips on tracks of their own, where they were', async () => {
  const { page } = app
  const path = join(folder, 'Plakat.psd')
  // The lowest layer comes first here, while the timeline lists its tracks from the top. That is
  // why Abzug is expected as the first track and Grund as the last.
  const children = [
    area('Grund', [0, 0, 960, 540], [20, 60, 120]),
    area('Licht', [240, 135, 480, 270], [200, 100, 0], { blendMode: 'screen' }),
    {
      name: 'Schatten',
      blendMode: 'multiply',
      children: [
        area('A', [0, 0, 60, 40], [90, 90, 90]),
        area('B', [30, 0, 60, 40], [180, 180, 180]),
        area('Glanz', [0, 0, 20, 40], [50, 50, 50], { blendMode: 'linear dodge' }),
        area('Kante', [40, 0, 10, 40], [200, 200, 200], { blendMode: 'linear burn' }),
      ],
    } as Layer,
    area('Struktur', [0, 0, 200, 40], [255, 255, 255], { clipping: true }),
    area('Abzug', [0, 0, 20, 20], [55, 55, 55], { blendMode: 'subtract' }),
  ]
  writeFileSync(path, writePsdUint8Array({ width: 960, height: 540, children }))
  await importFile(path)
  // Five clips for five outer entries: the group Schatten becomes a single picture, not one clip
  // for each of its four layers.
  await page.waitForFunction(
    () => document.querySelectorAll('[data-track-type=video] [data-clip-id]').length === 5,
  )
  await pressKeys(page, 'Control+KeyS')
  await page.waitForSelector('[title^="Gespeichert um"]')
  const saved = () => JSON.parse(readFileSync(timelineFileIn(folder), 'utf8'))
  // The file may still hold the state from before the import, so it is read again until the top
  // track appears.
  await expect.poll(() => saved().tracks[0].name).toBe('Abzug')
  const { tracks } = saved()
  const [less, texture, shade, light, ground] = tracks.map((track: { name: string; clips: object[] }) => ({
    ...track.clips[0],
    track: track.name,
  }))
  expect(light).toMatchObject({ track: 'Licht', blendMode: 'screen' })
  expect(ground).toMatchObject({ track: 'Grund' })
  expect(light.url).toMatch(/^local-media:/)
  expect(shade).toMatchObject({ track: 'Schatten', blendMode: 'multiply' })
  // What lies on top in the group covers what is below it there, and nothing else.
  const pixelsOf = ({ url }: { url: string }, ...filter: string[]) =>
    ffmpeg('-i', filePathOf(url), ...filter, '-f', 'rawvideo', '-pix_fmt', 'gray', '-')
  const pixels = pixelsOf(shade)
  // All in the first row. At 10, Glanz adds to A: 90 + 50 = 140. At 25 there is only A. At 45,
  // Kante burns B: 180 + 200 - 255 = 125. At 80 there is only B, untouched by A beneath it. The
  // group is 90 wide, because B ends at 30 + 60.
  expect([pixels[10], pixels[25], pixels[45], pixels[80], pixels.length]).toEqual([
    140,
    90,
    125,
    180,
    90 * 40,
  ])
  // The timeline knows no mode that subtracts, but one that does it with the opposite colours.
  expect([less.blendMode, pixelsOf(less)[0]]).toEqual(['linear-burn', 200])
  // Struktur is clipped to the group below it. It is 200 wide, but its opacity must end with the
  // group, so 89 is the last visible column.
  const shown = pixelsOf(texture, '-vf', 'alphaextract')
  expect([shown[10], shown[89], shown[90], shown[199]]).toEqual([255, 255, 0, 0])
})

const drawn = (id: string, type: string, props: object, more: object = {}) => ({
  id: `t-${id}`,
  name: id,
  type: 'video',
  clips: [{ id, type, title: id, start: 0, duration: 4, keyframes: {}, props, ...more }],
})

/** The preview without handles, as brightnesses. */
async function picture(name: string) {
  const { page } = app
  // Selected clips would show their handles in the picture and spoil the comparison.
  await page.evaluate(() => graphicWorkbench!.dispatch({ type: 'SELECT_CLIPS', payload: [] }))
  await page.evaluate(() => document.fonts.ready)
  const frame = (await page.$('[data-preview-container]'))!
  const path = join(folder, `${name}.png`)
  // What was just changed may still be on its way onto the screen.
  let last = ''
  await vi.waitFor(
    async () => {
      // The first round always fails, since nothing has been taken yet. A picture counts once two
      // in a row are identical, and the file then holds the last of them.
      const before = last
      last = Buffer.from(await frame.screenshot({ path: path as `${string}.png` })).toString('base64')
      expect(last === before).toBe(true)
    },
    { interval: 300 },
  )
  return ffmpeg('-i', path, '-f', 'rawvideo', '-pix_fmt', 'gray', '-')
}

test.each([
  ['Lottie JSON', 'Titel.json'],
  ['MOGRT', 'Titel.mogrt'],
])('drawn clips go out as %s and come back looking the same', async (format, file) => {
  const { page } = app
  const tracks = [
    drawn('Stern', 'shape', {
      shape: { shapeType: 'star', points: 5, outerRadius: 200, innerRadius: 90 },
      fill: { type: 'solid', color: '#ffcc00', opacity: 80 },
      stroke: { color: '#ffffff', width: 12, lineJoin: 'miter', lineCap: 'butt' },
      posX: -300,
      rotation: 20,
    }),
    drawn('Titel', 'text', {
      text: 'Zurück',
      fontSize: 160,
      color: '#66ccff',
      posX: 350,
      textAlign: 'center',
    }),
  ]
  // Replaces all tracks but the last two. The new ones are passed as an argument because the
  // function runs in the page, where variables of the test do not exist.
  const show = (shown: object[]) =>
    page.evaluate((shown) => {
      const editor = graphicWorkbench!
      for (const { id } of editor.getState().tracks.slice(0, -2))
        editor.dispatch({ type: 'DELETE_TRACK', payload: { trackId: id } } as never)
      // Each track goes in at the very top, so adding them in reverse leaves the first of the list
      // uppermost.
      for (const track of shown.toReversed())
        editor.dispatch({ type: 'ADD_TRACK', payload: { track, position: 0 } } as never)
    }, shown)
  await show(tracks)
  await page.waitForSelector('[data-preview-container] svg')
  const before = await picture('vorher')

  const path = join(folder, file)
  await pressKeys(page, 'Control+KeyE')
  await click(page, `::-p-xpath(//*[@role="dialog"]//button[normalize-space(.)="${format}"])`)
  // The answer has to be ready before the button is pressed, as the export then asks for a path.
  app.chooseFiles([path])
  await page.locator('[role=dialog] button:last-child::-p-text(Exportieren)').click()
  await page.waitForSelector(`text/${format} exportiert!`)
  await click(page, button('Schließen'))

  // Takes the drawn clips away, so that what is seen afterwards can only come from the file.
  await show([])
  await importFile(path)
  // The import selects the two clips it made. The selection was emptied for the first picture, so
  // this can not be true too early.
  await page.waitForFunction(() => graphicWorkbench!.getState().selectedClipIds.length === 2)
  await vi.waitFor(async () => {
    const after = await picture('nachher')
    const differences = before.reduce((sum, value, at) => sum + Math.abs(value - after[at]!), 0)
    // The mean difference in brightness per pixel, out of 255. One pixel in 510 turned from black
    // to white would already reach 0.5. A smaller second picture gives NaN and fails as well.
    expect(differences / before.length).toBeLessThan(0.5)
  })
})
