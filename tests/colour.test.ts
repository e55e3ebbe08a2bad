/*
 * Checks the editor's colour tools by what can be seen: the preview is photographed and the colour
 * in its middle compared with an expected one. A film in pure red is imported once, and the tests
 * then work one after another in the same project. The earlier ones undo their edits so that the
 * next finds red again. The restart test leaves the colour table applied and saved, and the tests
 * after it look at the shown colour first or replace the clip.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { ElementHandle, Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import { type RunningApp, startApp, untilAtRest } from './app'
import { click, ffmpeg, foldersIn, importFilm, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('colour')
const folders = foldersIn(folder)
const lut = join(folder, 'Kippen.cube')
let app: RunningApp
let page: Page

const RED = [255, 0, 0]
const CYAN = [0, 255, 255]

/**
 * Without a position crop takes the centre, here 2 by 2 pixels. That gives 12 numbers, three for
 * each pixel, of which the callers keep the first three.
 */
const middleOf = (picture: string) => [
  ...ffmpeg('-i', picture, '-vf', 'crop=2:2', '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'),
]
async function shownColour() {
  const path = join(folder, 'shown.png')
  await (await page.$('[data-preview-container]'))!.screenshot({ path: path as `${string}.png` })
  return middleOf(path).slice(0, 3)
}
/**
 * Makes one matcher for each channel, so that toEqual can compare a whole colour with a tolerance
 * of 6. An expected 230 accepts 224 to 236.
 */
const close = (colour: number[]) => colour.map((code) => expect.toSatisfy((own) => Math.abs(own - code) <= 6))
/**
 * The preview follows an edit with some delay, so each attempt takes a new screenshot.
 */
const untilShown = (colour: number[]) =>
  vi.waitFor(async () => expect(await shownColour()).toEqual(close(colour)))
const CLIPS = '[data-track-type=video] [data-clip-id]'
const EXPOSURE = 'aside input[aria-label=Belichtung]'
const openStyles = async () => {
  await click(page, CLIPS)
  await page.locator('aside ::-p-text(Styles)').click()
}
/**
 * Sets app and page together. After a restart the old page is dead, so the helpers read these
 * variables anew at each call.
 */
const open = async () => {
  app = await startApp({ devPage: 'editor-window', ...folders })
  page = app.page
}

prepareTests(async () => {
  // Turns every colour into its opposite.
  const entries = Array.from({ length: 8 }, (_, i) =>
    [1 - (i & 1), 1 - ((i >> 1) & 1), 1 - (i >> 2)].join(' '),
  )
  writeFileSync(lut, ['LUT_3D_SIZE 2', ...entries].join('\n'))
  const film = join(folder, 'Rot.mp4')
  const bt709 = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709']
  // The pixels are converted with the BT.709 matrix and the file is labelled the same way, so that
  // decoding gives pure red again.
  const red = 'color=red:s=1280x720:r=30:d=40,format=rgb24,scale=out_color_matrix=bt709,format=yuv420p'
  ffmpeg('-f', 'lavfi', '-i', red, ...bt709, film)
  await open()
  await (await importFilm(app, film)).click()
  await untilShown(RED)
})

test('a wheel pulls the picture’s colours, and the whole drag is one step back', async () => {
  await openStyles()
  const wheel = (await page.waitForSelector('[role=slider][aria-label=Mitten]'))!
  await wheel.scrollIntoView()
  // The mouse works in window coordinates, so the box is measured only after scrolling.
  const { x, y, width } = (await wheel.boundingBox())!
  await page.mouse.move(x + width / 2, y + width / 2)
  await page.mouse.down()
  // Beyond its edge a wheel has no more to give.
  await page.mouse.move(x - 20, y + width / 2, { steps: 8 })
  await page.mouse.up()
  await untilShown([230, 0, 0])
  // As light, the same share is less of a code.
  await click(page, '[aria-label="Effekte in linearem Licht"]')
  // 230 is about nine tenths of 255. Nine tenths of the light come to about 244 on the sRGB curve.
  // The two lie 14 apart, which a tolerance of 6 can tell.
  await untilShown([244, 0, 0])
  // The first undo takes back only the switch to linear light. The second has to take back all
  // eight moves of the drag at once.
  await pressKeys(page, 'Control+KeyZ')
  await untilShown([230, 0, 0])
  await pressKeys(page, 'Control+KeyZ')
  await untilShown(RED)
})

test('a press sets a point of a colour curve, and a double click takes it away', async () => {
  await openStyles()
  const graph = (await page.waitForSelector('svg[aria-label^="Kurve "]'))!
  await graph.scrollIntoView()
  const { x, y, width } = (await graph.boundingBox())!
  const points = () => graph.$$eval('[data-point]', (all) => all.length)
  await page.mouse.click(x + width / 3, y + width / 3)
  expect(await points()).toBe(1)
  // The double click falls on the point just set, so the count must go from one to none.
  await page.mouse.click(x + width / 3, y + width / 3, { count: 2 })
  expect(await points()).toBe(0)
  // Setting the point and removing it are two steps, hence two undos.
  await pressKeys(page, 'Control+KeyZ')
  await pressKeys(page, 'Control+KeyZ')
  await untilShown(RED)
})

test('a clip may be cut while its colours are being dragged', async () => {
  await openStyles()
  const failures: unknown[] = []
  // An error thrown inside the page does not fail a test by itself, so errors are collected here
  // and checked after the drag.
  page.on('pageerror', (error) => failures.push(error))
  await pressKeys(page, 'Shift+ArrowRight')
  const slider = (await page.waitForSelector('input[aria-label=Verblassen]'))!
  await slider.scrollIntoView()
  const { x, y, width, height } = (await slider.boundingBox())!
  await page.mouse.move(x + 10, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 3, y + height / 2, { steps: 4 })
  await pressKeys(page, 'Control+KeyK')
  // The function runs in the page, where CLIPS does not exist, so the selector is handed over as
  // an argument.
  await page.waitForFunction((clips) => document.querySelectorAll(clips).length === 2, {}, CLIPS)
  // The drag goes on although the clip it began on has been split in the meantime.
  await page.mouse.move(x + width / 2, y + height / 2, { steps: 4 })
  await page.mouse.up()
  expect(failures).toEqual([])
  // Whoever cuts meanwhile does so within the same step, however soon that is taken back.
  await pressKeys(page, 'Control+KeyZ')
  await page.waitForFunction((clips) => document.querySelectorAll(clips).length === 1, {}, CLIPS)
  await untilShown(RED)
})

test('a darkened clip gets the light of its reference back', async () => {
  await openStyles()
  // The reference has to be taken while the picture is still red, before the clip is darkened.
  await page.locator('aside button::-p-text(Referenzbild setzen)').click()
  await page.waitForSelector('text/Referenz gesetzt')
  await page.focus(EXPOSURE)
  // One press, since a busy machine keeps many apart as steps of their own.
  await page.keyboard.press('PageDown')
  // The match may start only once the dark picture is shown, otherwise there would be no
  // difference to make up for.
  await untilShown([214, 0, 0])
  await page.locator('aside button::-p-text(Abgleich anwenden)').click()
  await untilShown(RED)
  const found = 'aside dl ::-p-text(Belichtung)'
  await page.waitForSelector(found)
  // The match is a step of its own: the first undo removes its result and brings the dark picture
  // back, the second removes the darkening.
  await pressKeys(page, 'Control+KeyZ')
  await page.waitForSelector(found, { hidden: true })
  await untilShown([214, 0, 0])
  await pressKeys(page, 'Control+KeyZ')
  await untilShown(RED)
})

test('a press on a slider that moves nothing is no step of its own', async () => {
  await openStyles()
  const slider = (await page.waitForSelector(EXPOSURE))!
  // Where it was darkened before, that is taken back first; the slider may come back later than the picture.
  const isAtZero = (input: Element) => (input as HTMLInputElement).value === '0'
  const isReset = page.waitForFunction(isAtZero, { timeout: 5000 }, slider)
  // If the slider is not back at zero within five seconds, a darkening is still in place and one
  // undo takes it back.
  await isReset.catch(() => pressKeys(page, 'Control+KeyZ'))
  await untilShown(RED)
  await slider.focus()
  await page.keyboard.press('PageDown')
  await untilShown([214, 0, 0])
  await slider.scrollIntoView()
  // The click below goes to fixed coordinates, so a slider that still moved would be missed.
  await untilAtRest(slider)
  const { x, y, width, height } = (await slider.boundingBox())!
  // Aims four tenths along the slider, leaving out 8 pixels at each end: with a width of 216 that
  // is 88 pixels from the left. The thumb already stands there, so the value stays. If the press
  // counted as a step, the one undo below would be spent on it and the picture would stay at 214.
  await page.mouse.click(x + 8 + (width - 16) * 0.4, y + height / 2, { delay: 100 })
  await pressKeys(page, 'Control+KeyZ')
  await untilShown(RED)
})

/** Gives the clip the table that turns its colours. */
async function takeTable() {
  await openStyles()
  const input = await page.waitForSelector('input[aria-label="LUT-Datei"]')
  await (input as ElementHandle<HTMLInputElement>).uploadFile(lut)
  // This wait means something only if the picture was not cyan before, so callers make sure that
  // red is shown.
  await untilShown(CYAN)
}

/** Where the vectorscope counts most pixels. */
async function measured() {
  await page.locator('section[aria-label=Scopes] ::-p-text(Vektorskop)').click()
  return page.$eval('canvas[aria-label=Vektorskop]', (canvas) => {
    const { width, height } = canvas as HTMLCanvasElement
    const { data } = (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(0, 0, width, height)
    // Green minus red is zero for greys, so grey lines in the drawing do not count. The largest
    // difference marks the spot.
    const greens = Array.from({ length: width * height }, (_, i) => data[i * 4 + 1]! - data[i * 4]!)
    const at = greens.indexOf(Math.max(...greens))
    // Turns the index back into column and row. In a canvas 280 wide, index 10746 gives column 106
    // and row 38. An empty canvas gives 0 and 0, which none of the callers accept.
    return [at % width, Math.floor(at / width)]
  })
}

test('the scopes measure what is seen, not the clip below it', async () => {
  await click(page, '[data-track-type=video] [data-clip-id]')
  await pressKeys(page, 'Control+KeyC')
  await pressKeys(page, 'Control+KeyV')
  await page.waitForFunction(
    () => document.querySelectorAll('[data-track-type=video] [data-clip-id]').length === 2,
  )
  // Only the upper clip turns cyan. The red one below would pull the measured spot to the other
  // side of the middle.
  await takeTable()
  await click(page, '[title^="Scopes einblenden"]')
  // Cyan lies opposite to red, to the lower right of the middle.
  const isOpposite = expect.toSatisfy((place) => place > 160)
  await vi.waitFor(async () => expect(await measured()).toEqual([isOpposite, isOpposite]))
  // Where nothing is seen it is black, and no longer what was there.
  for (const keys of ['Control+KeyA', 'Delete']) await pressKeys(page, keys)
  const isMiddle = expect.toSatisfy((place) => Math.abs(place - 140) <= 4)
  await vi.waitFor(async () => expect(await measured()).toEqual([isMiddle, isMiddle]))
  await click(page, '[title^="Scopes ausblenden"]')
  // Takes the steps back in reverse order. Showing and hiding the scopes does not count as a step.
  for (const _ of ['deleted', 'table', 'copy']) await pressKeys(page, 'Control+KeyZ')
  await untilShown(RED)
})

test('an imported table turns the preview and the film, also after a restart', async () => {
  await takeTable()
  // Playing pictures come another way than still ones.
  await page.evaluate(() => (document.activeElement as HTMLElement | null)?.blur())
  // Space would operate a control that has the focus, which is why the focus was taken away first.
  await page.keyboard.press('Space')
  await page.waitForFunction(
    () => !document.querySelector<HTMLVideoElement>('[data-preview-container] video')!.paused,
  )
  await untilShown(CYAN)
  await page.keyboard.press('Space')
  await page.keyboard.press('Home')

  const picture = join(folder, 'Bild.png')
  // The answer to the file dialog has to be ready before the keys that open it.
  app.chooseFiles([picture])
  await pressKeys(page, 'Shift+KeyE')
  await page.waitForSelector('text/Einzelbild')
  expect(middleOf(picture).slice(0, 3)).toEqual(close(CYAN))

  await pressKeys(page, 'Control+KeyS')
  // The application may stop only after the save is confirmed, since the restart reads the project
  // from disk.
  await page.waitForSelector('[role=status][title^="Gespeichert um"]')
  await app.stop()
  await open()
  await untilShown(CYAN)
})

test('whoever compares colour looks comes back to the one from a file', async () => {
  // The red channel is 255 for red and 0 for cyan, so above 128 the table is not applied yet. This
  // lets the test start from either state.
  if ((await shownColour())[0]! > 128) await takeTable()
  await openStyles()
  for (const [look, colour] of [
    ['Keine', RED],
    ['Kippen.cube', CYAN],
  ] as const) {
    // No look comes first, so the table has to return from the menu without a second upload.
    await click(page, 'aside button[aria-label=LUT]')
    await click(page, `[role=menuitemradio][data-label="${look}"]`)
    await untilShown(colour)
  }
})

test('the eyedropper takes a colour as the table leaves it, for all chosen clips and in one step', async () => {
  if ((await shownColour())[0]! > 128) await takeTable()
  await openStyles()
  await pressKeys(page, 'Control+KeyD')
  await page.waitForFunction((clips) => document.querySelectorAll(clips).length === 2, {}, CLIPS)
  await pressKeys(page, 'Control+KeyA')
  // Behind the film there is nothing to take.
  await page.keyboard.press('End')
  await click(page, 'aside [aria-label=Pipette]')
  // The playhead stood behind the film, so picking has to bring a picture back first.
  await untilShown(CYAN)
  await click(page, '[aria-label="Farbe im Bild aufnehmen"]')
  const hue = () =>
    page.$$eval('aside input[aria-label=Farbton]', (inputs) => (inputs.at(-1) as HTMLInputElement).value)
  // The film's red has hue 0 and the table's cyan 180, so 180 shows that the colour was taken
  // after the table.
  await vi.waitFor(async () => expect(await hue()).toBe('180'))
  // The second clip is chosen alone to show that it received the colour too.
  await (await page.$$(CLIPS))[1]!.click()
  await vi.waitFor(async () => expect(await hue()).toBe('180'))
  await click(page, 'aside [aria-label=Pipette]')
  await pressKeys(page, 'Control+KeyZ')
  // One undo has taken the colour back while the effect is still there, now with hue 0. The effect
  // and the copy need an undo each.
  await vi.waitFor(async () => expect(await hue()).toBe('0'))
  for (const _step of ['the effect', 'the copy']) await pressKeys(page, 'Control+KeyZ')
  await page.waitForFunction((clips) => document.querySelectorAll(clips).length === 1, {}, CLIPS)
})

test('a surface in one colour is one point in its box of the vectorscope', async () => {
  await click(page, '[data-track-type=video] [data-clip-id]')
  await pressKeys(page, 'Delete')
  await click(page, '[title^="Farbfläche"]')
  const color = (await page.waitForSelector('[role=dialog] input[aria-label=Farbwert]'))!
  // Three clicks select the old value, so that typing replaces it.
  await color.click({ count: 3 })
  await page.keyboard.type('#bf0000')
  await page.keyboard.press('Enter')
  await page.locator('[role=dialog] ::-p-text(Erstellen)').click()
  await untilShown([191, 0, 0])
  await click(page, '[title^="Scopes einblenden"]')
  // u −0.25 and v 0.75 from the middle of 280 pixels.
  const inBox = [106, 38].map((place) => expect.toSatisfy((own) => Math.abs(own - place) <= 4))
  await vi.waitFor(async () => expect(await measured()).toEqual(inBox))
})
