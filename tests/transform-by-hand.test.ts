import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, expect, test, vi } from 'vitest'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import type { RunningApp } from './app'
import { onPicture, prepareChain, pressKeys, reloadSaved, startWithFilm, testFolder } from './helpers'

const folder = testFolder('transform')
let app: RunningApp
let page: Page

prepareChain(async () => {
  app = await startWithFilm(folder)
  page = app.page
})
afterAll(() => app?.stop())

const at = (x: number, y: number) => onPicture(page, x, y)
async function drag(from: [number, number], to: [number, number]) {
  await page.mouse.move(...from)
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 8 })
  await page.mouse.up()
}
const handle = (name: string) =>
  page.$eval(`[data-handle=${name}]`, (grip): [number, number] => {
    const { x, y, width, height } = grip.getBoundingClientRect()
    return [x + width / 2, y + height / 2]
  })
const shownValue = (label: string) =>
  page.$eval(`aside [aria-label="${label}"]`, (field) => field.textContent ?? '')
const place = async () => [await shownValue('Position X'), await shownValue('Position Y')]
const selected = () => page.$eval('aside h2, aside h3', (heading) => heading.textContent)

test('a title over a film is picked by a press, moved to the middle and put back in one step', async () => {
  await page.keyboard.press('t')
  await page.mouse.click(...(await at(30, 30)))
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  await page.keyboard.type('Titel')
  await page.keyboard.press('Enter')
  await page.keyboard.press('t')
  const before = await place()

  await page.mouse.click(...(await at(70, 70)))
  await vi.waitFor(async () => expect(await selected()).toBe('Video'))
  await page.mouse.click(...(await at(30, 30)))
  await vi.waitFor(async () => expect(await selected()).toBe('Text'))

  const [x, y] = await at(50, 50)
  await drag(await at(30, 30), [x + 2, y - 1])
  await vi.waitFor(async () => expect(await place()).toEqual(['0 px', '0 px']))
  await pressKeys(page, 'Control+z')
  await vi.waitFor(async () => expect(await place()).toEqual(before))
})

test('two quick presses open the title for writing', async () => {
  await page.mouse.click(...(await at(30, 30)), { count: 2, delay: 20 })
  await page.waitForSelector('[aria-label="Text auf dem Bild"]')
  await page.keyboard.press('Escape')
})

/** Lets the title cut out the film, or no longer. */
async function cutOut(matte: Pick<TimelineClip, 'trackMatteType'>) {
  const file = join(app.projectsRoot, 'Testfilm/timeline/timeline_v1.json')
  const read = () => JSON.parse(readFileSync(file, 'utf8'))
  const before = read().saved_at
  await pressKeys(page, 'Control+KeyS')
  await vi.waitFor(() => expect(read().saved_at).not.toBe(before))
  const timeline = read()
  const clips: TimelineClip[] = timeline.tracks.flatMap((track: TimelineTrack) => track.clips)
  const title = clips.find(({ type }) => type === 'text')!
  const cut = { trackMatteSource: matte.trackMatteType ? title.id : null, ...matte }
  for (const { tracks } of [timeline, ...(timeline.compositions ?? [])])
    for (const track of tracks as TimelineTrack[])
      track.clips = track.clips.map((clip) => (clip.type === 'video' ? { ...clip, ...cut } : clip))
  writeFileSync(file, JSON.stringify(timeline))
  await reloadSaved(page)
  await page.waitForSelector('[data-preview-container] video')
}

test('a film that a title cuts out is taken inside of the letters, and the title after a click on its clip', async () => {
  await cutOut({ trackMatteType: 'alpha' })
  await page.mouse.click(...(await at(70, 70)))
  await page.mouse.click(...(await at(30, 30)))
  await vi.waitFor(async () => expect(await selected()).toBe('Video'))
  await drag(await at(30, 30), await at(40, 30))
  await vi.waitFor(async () => expect(Number.parseInt((await place())[0]!, 10)).toBeGreaterThan(100))
  await pressKeys(page, 'Control+z')

  await page.locator('[data-clip-id][data-type="text"]').click()
  await vi.waitFor(async () => expect(await selected()).toBe('Text'))
  const [before] = await place()
  await drag(await at(30, 30), await at(40, 30))
  await vi.waitFor(async () => expect((await place())[0]).not.toBe(before))
  await pressKeys(page, 'Control+z')
  await cutOut({ trackMatteType: undefined })
})

test('a corner scales the film around its middle, the knob turns it', async () => {
  await page.mouse.click(...(await at(70, 70)))
  await vi.waitFor(async () => expect(await selected()).toBe('Video'))
  await drag(await handle('tl'), await at(25, 25))
  await vi.waitFor(async () => expect(await shownValue('Skalierung: Wert')).toMatch(/^(49|50)(\.\d)?%$/))
  const [x, y] = await handle('rotate')
  const [middleX, middleY] = await at(50, 50)
  await drag([x, y], [middleX + (middleY - y), middleY + 1])
  await vi.waitFor(async () => expect(await shownValue('Rotation: Wert')).toBe('90°'))
})
