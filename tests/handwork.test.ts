import { join } from 'node:path'
import { expect, test } from 'vitest'
import { sleep } from '@/common/basics'
import { type RunningApp, startApp } from './app'
import { ffmpeg, foldersIn, importFilm, onPicture, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('handwork')
let app: RunningApp

prepareTests(async () => {
  const film = join(folder, 'Kasten.mp4')
  const box = 'drawbox=x=680:y=520:w=40:h=40:color=white:t=fill'
  const source = ['-f', 'lavfi', '-i', 'color=gray:s=1920x1080:r=30:d=2', '-vf', box]
  ffmpeg(...source, '-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '14', '-pix_fmt', 'yuv420p', film)
  app = await startApp({ devPage: 'editor-window', ...foldersIn(folder) })
  await (await importFilm(app, film)).click()
  await app.page.waitForSelector('.track-drop-target [data-clip-id]')
})

async function takeUp(tool: string) {
  await app.page.locator('.track-drop-target [data-clip-id]').click({ button: 'right' })
  await app.page.locator(`[role^=menuitem]::-p-text(${tool})`).click()
}

/** The middle of all pixels of one kind in the picture, in percent, or nothing. */
async function middleOf(kind: 'white' | 'red') {
  const surface = await app.page.$('[data-preview-container] canvas[data-frame-ready]')
  return surface?.evaluate((element, kind) => {
    const { width, height } = element as HTMLCanvasElement
    const { data } = (element as HTMLCanvasElement).getContext('2d')!.getImageData(0, 0, width, height)
    const sum = { x: 0, y: 0, count: 0 }
    for (let i = 0; i < data.length; i += 4) {
      const isWhite = data[i]! > 220 && data[i + 1]! > 220
      const isRed = data[i]! > 200 && data[i + 1]! < 90
      if (!(kind === 'white' ? isWhite : isRed)) continue
      sum.x += (i / 4) % width
      sum.y += Math.floor(i / 4 / width)
      sum.count++
    }
    if (!sum.count) return null
    return { x: (100 * sum.x) / sum.count / width, y: (100 * sum.y) / sum.count / height }
  }, kind)
}

test('a pin takes its place of the picture along, and back again', async () => {
  const { mouse } = app.page
  await takeUp('Mit Nadeln verformen')
  await app.page.waitForSelector('[data-testid=puppet-tool]')
  for (const [x, y] of [
    [5, 5],
    [95, 5],
    [95, 75],
    [5, 75],
    [36.5, 50],
  ] as const)
    await mouse.click(...(await onPicture(app.page, x, y)))
  await expect.poll(async () => (await app.page.$$('[data-pin=deform]')).length).toBe(5)
  await expect.poll(async () => (await middleOf('white'))?.x).toBeCloseTo(36.5, 0)
  // A little beside its middle.
  await mouse.move(...(await onPicture(app.page, 38.5, 50)))
  await mouse.down()
  await mouse.move(...(await onPicture(app.page, 52, 45)), { steps: 4 })
  // Neither the pin that is held goes now, nor the whole clip.
  await pressKeys(app.page, 'Delete')
  await mouse.up()
  // The picture is bent around the pin, so the box has no longer quite its form.
  await expect.poll(async () => Math.abs(((await middleOf('white'))?.x ?? 0) - 50)).toBeLessThan(1.5)
  expect(Math.abs((await middleOf('white'))!.y - 45)).toBeLessThan(1.5)
  await pressKeys(app.page, 'Control+KeyZ')
  await expect.poll(async () => (await middleOf('white'))?.x).toBeCloseTo(36.5, 0)
  // A click beside it whose hand trembles only chooses it, and what was taken back can still be done again.
  const [x, y] = await onPicture(app.page, 38.5, 50)
  await mouse.move(x, y)
  await mouse.down()
  await mouse.move(x + 1, y + 1)
  await mouse.up()
  await pressKeys(app.page, 'Control+Shift+KeyZ')
  await expect.poll(async () => Math.abs(((await middleOf('white'))?.x ?? 0) - 50)).toBeLessThan(1.5)
  // Once more than there are pins to take away: the picture stays.
  for (const _ of [1, 2]) await pressKeys(app.page, 'Delete')
  await expect.poll(async () => (await app.page.$$('[data-pin=deform]')).length).toBe(4)
  await pressKeys(app.page, 'Escape')
  await app.page.waitForSelector('[data-testid=puppet-tool]', { hidden: true })
})

test('in a low window all settings of the brush are within reach', async () => {
  const { page } = app
  const usual = page.viewport()
  await page.setViewport({ width: 1280, height: 480 })
  await takeUp('Auf das Bild malen')
  await page.locator('[data-testid=paint-tool] button[title="Einstellungen"]').click()
  const size = await page.waitForSelector('[data-testid=paint-tool] input[aria-label="Größe"]')
  const { y } = (await size!.boundingBox())!
  expect(y).toBeGreaterThan((await (await page.$('[data-testid=paint-tool]'))!.boundingBox())!.y)
  await page.keyboard.press('Escape')
  await page.setViewport(usual)
})

test('a stroke of paint stays on the picture until it is taken back', async () => {
  const { mouse } = app.page
  await takeUp('Auf das Bild malen')
  await app.page.waitForSelector('[data-testid=paint-tool]')
  const paint = async (from: [number, number], to: [number, number]) => {
    await mouse.move(...(await onPicture(app.page, ...from)))
    await mouse.down()
    await mouse.move(...(await onPicture(app.page, ...to)), { steps: 4 })
    await mouse.up()
  }
  await paint([60, 20], [80, 30])
  await expect.poll(async () => (await middleOf('red'))?.x).toBeCloseTo(70, 0)
  // They would show through the tool's own bar.
  await app.page.waitForSelector('[aria-label=Programmmonitor] [title^=Abspielen]', { hidden: true })
  expect((await middleOf('red'))!.y).toBeCloseTo(25, 0)
  await pressKeys(app.page, 'Control+KeyZ')
  await expect.poll(() => middleOf('red')).toBeNull()
  // The place that is to be copied stays the chosen one while something else is painted and the film runs.
  await app.page.locator('[title^=Klonen]').click()
  await mouse.click(...(await onPicture(app.page, 36.5, 50)))
  await app.page.locator('[title^=Pinsel]').click()
  await paint([60, 20], [80, 30])
  await app.page.locator('[title^=Klonen]').click()
  const runFilm = async () => {
    await pressKeys(app.page, 'KeyL')
    await app.page.waitForSelector('[data-testid=paint-tool]', { hidden: true })
    await pressKeys(app.page, 'KeyK')
    await app.page.waitForSelector('[data-testid=paint-tool]')
  }
  await runFilm()
  await paint([36.5, 70], [36.6, 70])
  await expect.poll(async () => (await middleOf('white'))?.y).toBeGreaterThan(55)
  // Further strokes go on beside the first.
  await runFilm()
  const white = (await middleOf('white'))!
  await paint([60, 70], [60.1, 70])
  await sleep(500)
  expect((await middleOf('white'))!.x).toBeCloseTo(white.x, 0)
  // Nobody goes on painting in vain.
  await app.page.locator('[aria-label^="Lock: Main"]').click()
  await app.page.waitForSelector('[data-testid=paint-tool]', { hidden: true })
})
