import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import type { Composition, TimelineTrack } from '@/common/project'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { type RunningApp, startApp } from './app'
import { click, ffmpeg, prepareTests, pressKeys, testFolder } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('multicam')
let app: RunningApp
let page: Page

/** A recording of one colour, with a clap in soft noise. */
function record(name: string, colour: string, seconds: number, clapAt: number) {
  const path = join(folder, name)
  const noise = `anoisesrc=d=${seconds}:a=0.02:seed=${seconds}:r=48000`
  const clap = `aevalsrc='if(between(t,${clapAt},${clapAt + 0.05}),sin(2*PI*900*(t-${clapAt}))*exp(-60*(t-${clapAt})),0)':d=${seconds}:s=48000`
  ffmpeg(
    ...['-f', 'lavfi', '-i', `color=${colour}:s=320x180:r=30:d=${seconds}`, '-f', 'lavfi', '-i', noise],
    ...[
      '-f',
      'lavfi',
      '-i',
      clap,
      '-filter_complex',
      '[1][2]amix=normalize=0[a]',
      '-map',
      '0:v',
      '-map',
      '[a]',
    ],
    ...['-pix_fmt', 'yuv420p', ...SCREEN_COLOURS, '-shortest', path],
  )
  return path
}

/** What is saved of the sequence's tracks, from above, as soon as it is as it should be. */
async function expectSaved<T>(read: (tracks: TimelineTrack[]) => T, expected: T) {
  const file = join(app.projectsRoot, 'Testfilm/timeline/timeline_v1.json')
  await expect
    .poll(
      async () => {
        await pressKeys(page, 'Control+KeyS')
        const { editorExtensions } = JSON.parse(readFileSync(file, 'utf8'))
        const compositions: Composition[] = editorExtensions?.compositions ?? []
        return read(compositions.find(({ isMulticam }) => isMulticam)?.tracks ?? [])
      },
      { timeout: PATIENCE, interval: 1000 },
    )
    .toEqual(expected)
}

prepareTests(async () => {
  const films = [record('Links.mp4', 'red', 9, 4), record('Rechts.mp4', 'blue', 7, 2)]
  app = await startApp({ devPage: 'editor-window', isSeen: true })
  page = app.page
  await page.setViewport({ width: 1366, height: 768 })
  await page.waitForSelector('text/Noch keine Medien')
  app.chooseFiles(films)
  await click(page, 'button[title="Medien importieren"]')
  await page.waitForFunction(() => document.querySelectorAll('[data-media-id] img').length === 2)
  for (const card of await page.$$('[data-media-id] button:first-of-type')) await card.click()
})

async function selectBoth() {
  const inTimeline = '[data-clip-id]:not([data-preview-container] *)'
  await page.waitForFunction((clips) => document.querySelectorAll(clips).length >= 2, {}, inTimeline)
  // A clip that is still being laid out may move away under the pointer.
  await expect
    .poll(
      async () => {
        const [first, second] = await page.$$(inTimeline)
        await first!.click()
        await page.keyboard.down('Control')
        await second!.click()
        await page.keyboard.up('Control')
        return page.evaluate(() => document.body.textContent.includes('2 sel'))
      },
      { timeout: PATIENCE, interval: 500 },
    )
    .toBe(true)
}

/** Waits until the playhead has come so far, in seconds. */
const playedTo = (seconds: number) =>
  page.waitForFunction(
    (seconds) => {
      const text = document.querySelector('section[aria-label=Multicam] .font-mono')?.textContent ?? ''
      const [, minutes, second] = text.split(':').map(Number)
      return minutes! * 60 + second! >= seconds
    },
    {},
    seconds,
  )

test('cameras that nothing aligns leave whoever names their sequence there', async () => {
  await selectBoth()
  await click(page, 'button[title="Einstellungen"]')
  await page.locator('::-p-text(Multicam-Sequenz)').click()
  await page.locator('[role=dialog] button[aria-label="Sync-Methode"]').click()
  await page.locator('[role^=menuitem]::-p-text(Marker)').click()
  await page.focus('[role=dialog] input[aria-label=Name]')
  await page.keyboard.press('Enter')
  await page.waitForSelector('::-p-text(Sync fehlgeschlagen)')
  await page.keyboard.press('Escape')
  const focused = () => page.evaluate(() => document.activeElement?.ariaLabel)
  await expect.poll(focused, { timeout: PATIENCE }).toBe('Name')
  await page.keyboard.press('Escape')
})

test('two cameras that heard one clap are in step, and keys cut between them', async () => {
  await selectBoth()
  await click(page, 'button[title="Einstellungen"]')
  await page.locator('::-p-text(Multicam-Sequenz)').click()
  await page.locator('[role=dialog] button::-p-text(Sequenz erstellen)').click()
  await page.waitForSelector('section[aria-label=Multicam] video')
  await expectSaved((tracks) => tracks.map(({ clips }) => clips[0]?.start), [0, 2])

  // Pulled as wide as they get, the cameras leave the right panel free.
  const { x, y } = (await (await page.$('[aria-label="Breite der Kameras"]'))!.boundingBox())!
  await page.mouse.move(x + 3, y + 99)
  await page.mouse.down()
  await page.mouse.move(0, y + 99)
  await page.mouse.up()
  const edge = (selector: string, side: 'left' | 'right') =>
    page.$eval(selector, (element, side) => element.getBoundingClientRect()[side], side)
  const panel = await edge('[aria-label="Breite des rechten Panels"]', 'left')
  expect(await edge('section[aria-label=Multicam]', 'right')).toBeLessThanOrEqual(panel)

  await page.locator('section[aria-label=Multicam] button::-p-text(REC)').click()
  await page.locator('button[title^="Play (Leertaste)"]').click()
  await pressKeys(page, 'Digit1')
  await playedTo(3)
  await pressKeys(page, 'Digit2')
  await playedTo(5)
  await pressKeys(page, 'Digit1')
  // While everything moves, a busy machine finds no quiet moment for the pointer.
  const stop = await page.waitForSelector('section[aria-label=Multicam] button::-p-text(STOP)')
  await stop!.evaluate((button) => (button as HTMLButtonElement).click())
  /** What each piece shows, and how much later than the sequence its recording began. */
  const piecesOf = ([cut]: TimelineTrack[]) =>
    cut?.clips.map(({ title, start, inPoint }) => [title, Math.round((start - inPoint!) * 30) / 30])
  await expectSaved(piecesOf, [
    ['Links.mp4', 0],
    ['Rechts.mp4', 2],
    ['Links.mp4', 0],
  ])

  // No video plays backwards by itself: this once took the cameras away.
  await pressKeys(page, 'KeyJ')
  await page.waitForFunction(() =>
    document.querySelector('section[aria-label=Multicam] .font-mono')?.textContent?.startsWith('00:00:01'),
  )
})
