import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { type RunningApp, startApp } from './app'
import {
  button,
  click,
  ffmpeg,
  foldersIn,
  importFilm,
  prepareTests,
  pressKeys,
  saveProject,
  testFolder,
} from './helpers'

const folder = testFolder('mixer')
let app: RunningApp

prepareTests(async () => {
  // 1 kHz at -12 dBFS under a grey picture, 20 dB less in the second half.
  const film = join(folder, 'Ton.mp4')
  const wave = "'0.25*sin(2*PI*1000*t)*(1-0.9*gte(t,30))'"
  const tone = `aevalsrc=${wave}|${wave}:s=48000:d=60`
  const picture = 'color=gray:s=320x180:r=10:d=60'
  ffmpeg('-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', tone, ...SCREEN_COLOURS, film)
  app = await startApp({ devPage: 'editor-window', ...foldersIn(folder) })
  await (await importFilm(app, film)).click()
  await app.page.locator('[data-track-type=video] [data-clip-id]').click()
  await app.page.locator('[role=tab][title=Mixer]').click()
  await app.page.waitForSelector('text/Audiospur-Mixer')
})

async function typeInto(page: Page, field: string, text: string) {
  await click(page, field, { count: 3 })
  await page.keyboard.type(text)
}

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
  const drag = async (end: () => Promise<void>) => {
    await page.mouse.move(x + width / 2, y + height / 3)
    await page.mouse.down()
    await page.mouse.move(x + width / 2, y + (height * 2) / 3, { steps: 6 })
    await end()
  }
  await drag(() => page.keyboard.press('Escape'))
  expect(await fader!.evaluate((slider) => slider.ariaValueNow)).toBe('100')
  await page.mouse.up()
  await drag(() => page.mouse.up())
  await vi.waitFor(async () => expect(await reading('M')).toBeCloseTo(-18, 0))
  await pressKeys(page, 'Control+KeyZ')
  await vi.waitFor(async () => expect(await reading('M')).toBeCloseTo(-12, 0))

  await page.click('[aria-label="Main Track: Stumm"]')
  await vi.waitFor(async () => expect(await reading('M')).toBeNaN())
  await page.keyboard.press('Space')
})

test('pieces of one recording get one gain, whatever volume each has, and never two on top of each other', async () => {
  const { page } = app
  const setGain = async (mode: string, value: string) => {
    await page.keyboard.press('KeyG')
    await click(page, `[role=dialog] label ::-p-text(${mode})`)
    await typeInto(page, `input[aria-label="${mode}"]`, value)
    await click(page, button('OK'))
    await page.waitForSelector('[role=dialog]', { hidden: true })
  }
  const gains = async () => {
    const { tracks } = await saveProject(page, folder)
    const levels = tracks.flatMap(({ clips }) =>
      clips.flatMap(({ audio }) => audio?.effects?.autoLevel ?? []),
    )
    return levels.map((level) => Number((level as { offsetDb: number }).offsetDb))
  }
  // Where the playhead has come to.
  await pressKeys(page, 'Control+KeyK')
  await page.waitForFunction(
    () => document.querySelectorAll('[data-track-type=video] [data-clip-id]').length > 1,
  )
  const [, second] = await page.$$('[data-track-type=video] [data-clip-id]')
  await second!.click()
  await setGain('Set Gain to', '-6')
  await pressKeys(page, 'Control+KeyA')
  // Who only looks changes neither.
  await page.keyboard.press('KeyG')
  await click(page, button('OK'))
  await page.waitForSelector('[role=dialog]', { hidden: true })
  await click(page, 'aside [role=tab][title=Eigenschaften]')
  await click(page, '[role=tablist][aria-label=Kategorie] ::-p-text(Audio)')
  await click(page, button('Lautheit angleichen'))
  await page.waitForSelector('aside ::-p-text(Gemessen)')
  expect(await gains()).toEqual([expect.closeTo(-2, 0), expect.closeTo(4, 0)])
  await setGain('Normalize Average to', '-20')
  expect(await gains()).toEqual([expect.closeTo(-8, 0), expect.closeTo(-2, 0)])
  // No number yet: what the field offered holds.
  await setGain('Normalize Average to', '-')
  expect(await gains()).toEqual([expect.closeTo(-2, 0), expect.closeTo(4, 0)])
}, 90_000)
