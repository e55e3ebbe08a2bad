/*
 * Follows one new user from registration to an exported film, then measures that film with ffmpeg
 * instead of trusting the page. The tests share one app, one page and one project, and each starts
 * where the one before it stopped, so their order is fixed. Source clips of known colour, length
 * and sound make the result predictable: red for 2 s, blue for 3 s, red for 2 s. Console messages
 * gather in one list along the way, and the last test stops the app to see what it leaves behind.
 */
import { existsSync, mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { ElementHandle, Page } from 'puppeteer-core'
import { afterAll, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { ffmpeg, ffprobe, prepareChain, pressKeys, testFolder } from './helpers'

const folder = testFolder('road')
const footage = join(folder, 'Urlaub')
const film = join(folder, 'Mein Film.mp4')
/**
 * Handed to the app as its TMPDIR, so that the last test can tell its leftovers from those of
 * other programs.
 */
const scratch = join(folder, 't')
const complaints: string[] = []
let app: RunningApp
let page: Page

prepareChain(async () => {
  // Emptied in place, because the listeners below and the last test hold this same array.
  complaints.length = 0
  for (const path of [footage, scratch]) mkdirSync(path)
  /** Moves, in shades of one colour. */
  const colour = (channels: string, seconds: number) => [
    ...['-f', 'lavfi', '-i', `testsrc2=s=640x360:r=30:d=${seconds},lutrgb=${channels}`],
  ]
  // lutrgb puts out RGB, which x264 would otherwise keep without chroma subsampling, a form many
  // players cannot decode.
  const fast = ['-preset', 'ultrafast', '-pix_fmt', 'yuv420p']
  // ffmpeg's sine has an amplitude of 1/8. Four times that is 1/2, a root mean square of about
  // 0.35, well above the 0.1 demanded of the export; unamplified it would be about 0.09 and fail.
  const tone = ['-f', 'lavfi', '-i', 'sine=frequency=440:duration=4', '-af', 'volume=4']
  // Red runs from 127 to 254 while green and blue stay 0. This clip lasts 4 s and has the tone;
  // the blue one lasts 3 s and has no sound track, which makes the silence in the middle of the
  // film.
  ffmpeg(...colour('r=val/2+127:g=0:b=0', 4), ...tone, ...fast, join(footage, 'Rot.mp4'))
  ffmpeg(...colour('r=0:g=0:b=val/2+127', 3), ...fast, join(footage, 'Stilles Blau.mp4'))
  app = await startApp({ env: { TMPDIR: scratch } })
  page = app.page
  page.on('console', (message) => {
    if (['error', 'warn'].includes(message.type())) complaints.push(message.text())
  })
  page.on('pageerror', (error) => complaints.push((error as Error).stack ?? String(error)))
})
afterAll(async () => {
  // The app is undefined if its start failed, and the last test has normally stopped it already;
  // neither may turn into an error here.
  await app?.stop().catch(() => {})
})

const press = (combination: string) => pressKeys(page, combination)
const button = (text: string) => `::-p-xpath(//button[contains(normalize-space(.), "${text}")])`
const click = (selector: string) => page.locator(selector).click()
/** Waits for the file dialog to be ready, and writes into its field. */
async function writeInFileDialog(field: string, text: string) {
  const dialog = await page.waitForFrame((frame) => frame.url().includes('dialog.html'))
  // Three clicks select what the field holds, so typing replaces it instead of adding to it.
  await dialog.locator(`input[aria-label^="${field}"]`).click({ count: 3 })
  await page.keyboard.type(text)
  await press('Enter')
  return dialog
}
const videoClips = () => page.$$('[data-track-type=video] [data-clip-id]')
const waitForClips = (count: number) =>
  page.waitForFunction(
    (wanted) => document.querySelectorAll('[data-track-type=video] [data-clip-id]').length === wanted,
    {},
    count,
  )
/**
 * Throws when the element is missing or not laid out, so a test ends here rather than clicking at
 * a wrong place.
 */
const boxOf = async (element: ElementHandle | null) => (await element!.boundingBox())!
/** Titles of the main track's clips, as they follow each other. */
const order = () =>
  page.$$eval('[data-track-type=video] [data-clip-id]', (clips) =>
    clips
      .sort((a, b) => a.getBoundingClientRect().left - b.getBoundingClientRect().left)
      .map((clip) => clip.getAttribute('title')!.replace('.mp4', '')),
  )
const openProject = async () => {
  await page.waitForSelector('[data-project]')
  await page.click('[data-project] > button', { count: 2 })
}

test('a person who is new here registers and signs in', async () => {
  await click(button('Create account'))
  await page.locator('#register-email').fill('nora.müller@example.com')
  await page.type('#register-name', 'Nora')
  await page.type('#register-password', 'Geheim123')
  await page.type('#register-confirm', 'Geheim123')
  await press('Enter')
  const shown = await page.waitForSelector('[data-code]')
  // The code stands in an attribute of the page itself, so no mail has to be read.
  await page.keyboard.type((await shown!.evaluate((element) => element.getAttribute('data-code')))!)
  // Typing goes to the focused element, so the password must wait until its field has the focus.
  await page.waitForSelector('#login-password:focus')
  await page.keyboard.type('Geheim123')
  await press('Enter')
  await page.waitForSelector('text/Keine Projekte')
})

test('she takes her footage into a project', async () => {
  await click('[title="Leeres Projekt anlegen"]')
  await page.waitForSelector('[role=dialog] input:focus')
  await page.keyboard.type('Mein Film')
  await press('Enter')
  await click(button('Medien importieren'))
  const dialog = await writeInFileDialog('Suchen', footage)
  await dialog.waitForSelector('text/Stilles Blau.mp4')
  await press('Control+a')
  // Another order keeps what is chosen, and the keys with it.
  await dialog.locator('::-p-text(Geändert)').click()
  await press('Enter')
  // An image for both files shows that they were imported and that their previews exist.
  await page.waitForFunction(() => document.querySelectorAll('[data-media-id] img').length === 2)
})

test('she cuts, arranges and writes a title', async () => {
  await click('[aria-label^="Rot.mp4 zur Timeline"]')
  await waitForClips(1)
  await click('[aria-label^="Stilles Blau.mp4 zur Timeline"]')
  await waitForClips(2)

  const [first] = await videoClips()
  const red = await boxOf(first!)
  const ruler = await boxOf(await page.$('[data-testid=timeline-ruler]'))
  // Half the width of the 4 s clip puts the playhead at 2 s, where the next key cuts it into two
  // equal parts.
  await page.mouse.click(red.x + red.width / 2, ruler.y + 20)
  await press('Control+k')
  await waitForClips(3)
  expect(await order()).toEqual(['Rot', 'Rot', 'Stilles Blau'])

  const y = red.y + red.height / 2
  // The box still measures the uncut clip, so its width stands for 4 s. Grabbing at 0.75 is 3 s,
  // inside the second red part; letting go at 1.8 is 7.2 s, beyond the blue clip, which runs from
  // 4 s to 7 s.
  await page.mouse.move(red.x + red.width * 0.75, y)
  await page.mouse.down()
  await page.mouse.move(red.x + red.width * 1.8, y, { steps: 12 })
  await page.mouse.up()
  await expect.poll(order).toEqual(['Rot', 'Stilles Blau', 'Rot'])

  // Back to the start first, so that the title begins there: the export must show it at 1 s and no
  // longer at 6 s.
  await press('Home')
  await press('t')
  const picture = await boxOf(await page.$('[data-preview-container]'))
  await page.mouse.click(picture.x + picture.width / 2, picture.y + picture.height / 2)
  await page.waitForSelector('[data-preview-container] [contenteditable]:focus')
  await page.keyboard.type('Am See')
  await press('Enter')
  await page.waitForSelector('[data-track-type=text] [data-clip-id]')
})

test('her work is there when she opens it again', async () => {
  await press('Control+s')
  await page.waitForSelector('[role=status][title^="Gespeichert um"]')
  await click('[title="Zurück zum Dashboard"]')
  await openProject()
  await waitForClips(3)
  expect(await order()).toEqual(['Rot', 'Stilles Blau', 'Rot'])
  await page.waitForSelector('::-p-text(Am See)')
})

/** Means of the red, green and blue of a picture's middle. */
function colourAt(time: number): number[] {
  // The strip begins an eighth down and is an eighth high, rows 60 to 120 of 480, so the title in
  // the centre does not lighten the colour. Scaling it to one pixel leaves three bytes.
  const middle = ['-frames:v', '1', '-vf', 'crop=iw/2:ih/8:iw/4:ih/8,scale=1:1', '-pix_fmt', 'rgb24']
  return [...ffmpeg('-ss', `${time}`, '-i', film, ...middle, '-f', 'rawvideo', '-')]
}
/** Only the title is white. */
function hasTitleAt(time: number): boolean {
  // Without a position, crop takes the centre, where the title was placed.
  const middle = ['-frames:v', '1', '-vf', 'crop=iw/4:ih/8', '-pix_fmt', 'rgb24', '-f', 'rawvideo', '-']
  const pixels = ffmpeg('-ss', `${time}`, '-i', film, ...middle)
  // Every third byte begins a pixel. The smallest of its three channels must exceed 200, which
  // bright red (254, 0, 0) fails with 0.
  return pixels.some((red, i) => i % 3 === 0 && Math.min(red, pixels[i + 1]!, pixels[i + 2]!) > 200)
}
function loudness(from: number, seconds: number): number {
  const part = ['-ss', `${from}`, '-t', `${seconds}`, '-i', film, '-ac', '1']
  const bytes = ffmpeg(...part, '-f', 'f32le', '-')
  // The copy gives the samples a buffer of their own that starts at 0; a Node Buffer may be a view
  // into a larger one, at an offset that Float32Array would not see.
  const samples = new Float32Array(new Uint8Array(bytes).buffer)
  // The root mean square. If no samples came, 0/0 is NaN, which fails the tests for loud and for
  // silent alike.
  return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length)
}

test('her film has what she made', async () => {
  await press('Control+e')
  await page.waitForSelector('[role=dialog] input:focus')
  await page.locator('[role=dialog] [role=radio]::-p-text(480p)').click()
  await page.locator('[role=dialog] button:last-child::-p-text(Exportieren)').click()
  await writeInFileDialog('Dateiname', film)
  await page.waitForSelector('text/Video exportiert!')

  const streams = ffprobe(film, 'stream=codec_name,width,height,nb_read_frames', '-count_frames')
  // 210 frames at 30 per second are the 7 s of all three clips, so nothing was lost or doubled by
  // cutting and moving.
  expect(streams).toMatch(/^h264,854,480,210\naac,/)
  // Each time is the middle of a clip: red until 2 s, blue until 5 s, red until 7 s.
  const [red, blue, redAgain] = [1, 3.5, 6].map(colourAt)
  for (const [r, g, b] of [red!, redAgain!]) expect([r! > 120, g! < 60, b! < 60]).toEqual([true, true, true])
  expect([blue![0]! < 60, blue![2]! > 120]).toEqual([true, true])
  expect([1, 6].map(hasTitleAt)).toEqual([true, false])
  // Each stretch stays half a second away from the cuts, so sound from a neighbour cannot reach
  // into it.
  expect([loudness(0.5, 1) > 0.1, loudness(2.5, 2) < 0.001, loudness(5.5, 1) > 0.1]).toEqual([
    true,
    true,
    true,
  ])
})

test('nothing complained on the way, and nothing stays behind', async () => {
  expect(complaints).toEqual([])
  await app.stop()
  expect(readdirSync(scratch)).toEqual([])
  // Shared memory exists as a folder on Linux only. The process id in the name keeps other
  // programs' entries out of the count.
  const inMemory = existsSync('/dev/shm') ? readdirSync('/dev/shm') : []
  expect(inMemory.filter((name) => name.includes(`-${app.host.pid}-`))).toEqual([])
})
