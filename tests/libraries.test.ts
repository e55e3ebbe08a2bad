import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TimelineClip, TimelineFile } from '@/common/project'
import { type StockServer, startStock } from '@/platform/standins/stock'
import { type RunningApp, startApp } from './app'
import { ffmpeg, foldersIn, importFilm, makeFilm, pressKeys, testFolder, timelineFileIn } from './helpers'

const folder = testFolder('libraries')
const files = {
  'film.mp4': join(folder, 'film.mp4'),
  'picture.jpg': join(folder, 'picture.jpg'),
  'sound.mp3': join(folder, 'sound.mp3'),
  'moving.gif': join(folder, 'moving.gif'),
}
let stock: StockServer
let app: RunningApp
let page: Page

beforeAll(async () => {
  makeFilm(files['film.mp4'], 2)
  const colours = ['-f', 'lavfi', '-i', 'testsrc2=s=120x90:r=5:d=1']
  ffmpeg(...colours, '-frames:v', '1', files['picture.jpg'])
  ffmpeg(...colours, files['moving.gif'])
  ffmpeg('-f', 'lavfi', '-i', 'sine=frequency=300:duration=2', files['sound.mp3'])
  makeFilm(join(folder, 'Strand.mp4'), 6)
  stock = await startStock({ files, key: 'stock-key-4711', slow: { query: 'langsam', ms: 2000 } })
  app = await startApp({ devPage: 'editor-window', ...foldersIn(folder), env: stock.env })
  page = app.page
  await (await importFilm(app, join(folder, 'Strand.mp4'))).click()
  await page.waitForSelector('[data-preview-container] video')
})
afterAll(async () => {
  await app?.stop()
  await stock?.close()
})

const press = (selector: string) => page.locator(selector).click()
const openTab = (name: string) =>
  press(`::-p-xpath(//nav[@aria-label="Medienquellen"]//button[contains(., "${name}")])`)
const seek = async (time: string) => {
  await page.locator('button[title^="Timecode"]').click({ count: 2 })
  await page.waitForSelector('input[title^="Type timecode"]')
  await page.keyboard.type(time)
  await page.keyboard.press('Enter')
}
const saved = async (): Promise<TimelineFile> => {
  await pressKeys(page, 'Control+KeyS')
  return JSON.parse(readFileSync(timelineFileIn(folder), 'utf8'))
}
/** The saved clips that fit, once there are any. */
async function clipsOnceSaved(fits: (clip: TimelineClip) => unknown): Promise<TimelineClip[]> {
  let found: TimelineClip[] = []
  await expect
    .poll(
      async () => {
        found = (await saved()).tracks.flatMap(({ clips }) => clips).filter(fits)
        return found.length
      },
      { timeout: 30_000, interval: 500 },
    )
    .toBeGreaterThan(0)
  return found
}
const shoot = (name: string) =>
  process.env.ZQ_SHOTS && page.screenshot({ path: join(process.env.ZQ_SHOTS, `${name}.png`) as `${string}.png` })

test("one of the editor's own sounds begins at the playhead and is loudest where it should be in the film", async () => {
  await openTab('Sounds')
  await seek('4')
  await press('[aria-label="Whoosh zur Timeline hinzufügen"]')
  const [clip] = await clipsOnceSaved(({ sfxId }) => sfxId)
  expect(clip).toMatchObject({ start: 4, sfxId: 'whoosh' })
  expect(clip!.path).toMatch(/Testfilm\/assets\/media\/audio\/sfx_whoosh\.wav$/)
  await shoot('sounds')

  const film = join(folder, 'Fertig.mp4')
  app.chooseFiles([film])
  await pressKeys(page, 'Control+KeyE')
  await press('[role=dialog] [role=radio]::-p-text(480p)')
  await press('[role=dialog] button:last-child::-p-text(Exportieren)')
  await page.locator('text/Video exportiert!').setTimeout(200_000).wait()
  const bytes = new Uint8Array(ffmpeg('-i', film, '-ac', '1', '-ar', '48000', '-f', 'f32le', '-'))
  const loudness = new Float32Array(bytes.buffer).map(Math.abs)
  const peak = loudness.reduce((best, value, i) => (value > loudness[best]! ? i : best), 0)
  expect(Math.abs(peak / 48_000 - 4.31)).toBeLessThan(0.02)
  await page.keyboard.press('Escape')
})
