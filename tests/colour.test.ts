import { cpSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ElementHandle, Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, foldersIn, importFilm, pressKeys, testFolder } from './helpers'

const folder = testFolder('colour')
const folders = foldersIn(folder)
const lut = join(folder, 'Kippen.cube')
let app: RunningApp
let page: Page

const RED = [255, 0, 0]
const CYAN = [0, 255, 255]

const middleOf = (picture: string) => [
  ...ffmpeg('-i', picture, '-vf', 'crop=2:2', '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'),
]
async function shownColour() {
  const path = join(folder, 'shown.png')
  await (await page.$('[data-preview-container]'))!.screenshot({ path: path as `${string}.png` })
  return middleOf(path).slice(0, 3)
}
const close = (colour: number[]) => colour.map((code) => expect.toSatisfy((own) => Math.abs(own - code) <= 6))
const untilShown = (colour: number[]) =>
  vi.waitFor(async () => expect(await shownColour()).toEqual(close(colour)))
const openStyles = async () => {
  await click(page, '[data-track-type=video] [data-clip-id]')
  await page.locator('aside ::-p-text(Styles)').click()
}
const open = async () => {
  app = await startApp({ devPage: 'editor-window', ...folders })
  page = app.page
}

beforeAll(async () => {
  // Turns every colour into its opposite.
  const entries = Array.from({ length: 8 }, (_, i) =>
    [1 - (i & 1), 1 - ((i >> 1) & 1), 1 - (i >> 2)].join(' '),
  )
  writeFileSync(lut, ['LUT_3D_SIZE 2', ...entries].join('\n'))
  const film = join(folder, 'Rot.mp4')
  const bt709 = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709']
  const red = 'color=red:s=1280x720:r=30:d=4,format=rgb24,scale=out_color_matrix=bt709,format=yuv420p'
  ffmpeg('-f', 'lavfi', '-i', red, ...bt709, film)
  await open()
  await (await importFilm(app, film)).click()
  await untilShown(RED)
})
afterAll(() => app?.stop())

test('an imported table turns the preview and the film, also after a restart', async () => {
  await openStyles()
  const input = (await page.waitForSelector(
    'input[aria-label="LUT-Datei"]',
  )) as ElementHandle<HTMLInputElement>
  await input.uploadFile(lut)
  await untilShown(CYAN)

  const picture = join(folder, 'Bild.png')
  app.chooseFiles([picture])
  await pressKeys(page, 'Shift+KeyE')
  await page.waitForSelector('text/Einzelbild')
  expect(middleOf(picture).slice(0, 3)).toEqual(close(CYAN))

  await pressKeys(page, 'Control+KeyS')
  await page.waitForSelector('text/gespeichert')
  await app.stop()
  await open()
  await untilShown(CYAN)
})
