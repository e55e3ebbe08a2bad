import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { type RunningApp, startApp } from './app'
import { ffmpeg, foldersIn, importFilm, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('mixer')
let app: RunningApp

prepareTests(async () => {
  // 1 kHz at -12 dBFS under a grey picture.
  const film = join(folder, 'Ton.mp4')
  const tone = 'aevalsrc=0.25*sin(2*PI*1000*t)|0.25*sin(2*PI*1000*t):s=48000:d=60'
  const picture = 'color=gray:s=320x180:r=10:d=60'
  ffmpeg('-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', tone, ...SCREEN_COLOURS, film)
  app = await startApp({ devPage: 'editor-window', ...foldersIn(folder) })
  await (await importFilm(app, film)).click()
  await app.page.locator('[data-track-type=video] [data-clip-id]').click()
  await app.page.locator('[role=tab][title=Mixer]').click()
  await app.page.waitForSelector('text/Audiospur-Mixer')
})

const master = () =>
  app.page.$eval('section[aria-label=Master] [data-level]', (meter) =>
    Number((meter as HTMLElement).dataset.level),
  )
const reading = (label: string) =>
  app.page.$$eval(
    'section[aria-label=Lautheit] b',
    (names, label) => {
      const name = names.find((element) => element.textContent === label)
      return Number.parseFloat(name!.nextElementSibling!.textContent!)
    },
    label,
  )

test('the mixer shows and changes how loud the film is, in steps that can be undone', async () => {
  const { page } = app
  await page.keyboard.press('Home')
  await page.keyboard.press('Space')
  // A sine of -12 dBFS on both sides measures -12 LUFS.
  await vi.waitFor(async () => expect(await reading('S')).toBeCloseTo(-12, 0))
  await vi.waitFor(async () => expect(await master()).toBeGreaterThan(-12))

  const fader = await page.$('[role=slider][aria-label="Lautstärke von Master"]')
  const { x, y, width, height } = (await fader!.boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 3)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + (height * 2) / 3, { steps: 6 })
  await page.mouse.up()
  await vi.waitFor(async () => expect(await reading('M')).toBeCloseTo(-18, 0))
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect(await reading('M')).toBeCloseTo(-12, 0))

  await page.click('[aria-label="Main Track: Stumm"]')
  await vi.waitFor(async () => expect(await reading('M')).toBeNaN())
  await page.keyboard.press('Space')
})
