import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { type RunningApp, startApp } from './app'
import {
  button,
  ffmpeg,
  foldersIn,
  importFilm,
  prepareTests,
  pressKeys,
  reloadSaved,
  saveProject,
  testFolder,
  timelineFileIn,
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

test('pieces of one recording keep their distance when they are made louder, whatever volume each has', async () => {
  const { page } = app
  const saved = await saveProject(page, folder)
  const track = saved.tracks.find(({ clips }) => clips.length > 0)!
  const [clip] = track.clips
  const piece = (id: string, start: number, from: number, volume: number) => ({
    ...clip!,
    id,
    start,
    duration: 10,
    inPoint: from,
    outPoint: from + 10,
    sourceIn: from,
    sourceOut: from + 10,
    audio: { volume },
  })
  track.clips = [piece('loud', 0, 0, 100), piece('quiet', 10, 40, 50)]
  writeFileSync(timelineFileIn(folder), JSON.stringify(saved))
  await reloadSaved(page)
  await page.locator('[data-clip-id=loud]').click()
  await pressKeys(page, 'Control+KeyA')
  await page.locator('aside [role=tab][title=Eigenschaften]').click()
  await page.locator('[role=tablist][aria-label=Kategorie] ::-p-text(Audio)').click()
  const gains = async () => {
    const { tracks } = await saveProject(page, folder)
    const clips = tracks.flatMap(({ clips }) => clips).filter(({ id }) => id === 'loud' || id === 'quiet')
    return clips.map(({ audio }) => Number(audio?.effects?.autoLevel?.offsetDb))
  }
  await page.locator(button('Lautheit angleichen')).click()
  await page.waitForSelector('aside ::-p-text(Gemessen)')
  expect(await gains()).toEqual([expect.closeTo(-2, 0), expect.closeTo(4, 0)])
  // By another way, in place of the first and not on top of it.
  await page.keyboard.press('KeyG')
  await page.locator('::-p-text(Normalize Average to)').click()
  await page.locator('input[aria-label="Normalize Average to"]').fill('-20')
  await page.locator(button('OK')).click()
  await page.waitForSelector('[role=dialog]', { hidden: true })
  expect(await gains()).toEqual([expect.closeTo(-8, 0), expect.closeTo(-2, 0)])
}, 90_000)
