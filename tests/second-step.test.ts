/*
 * Takes one project through the second steps of editing: laying several photos, enlarging and
 * turning them in wide and upright formats, exporting, and splitting a recording into its sounds.
 * The tests share one app and run in order; the photos laid by the first are changed by the next
 * ones, and each format change is taken back before the following test. Pictures are judged by
 * saving the frame under the playhead and reading the colour of single points.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import { button, click, ffmpeg, foldersIn, prepareChain, pressKeys, testFolder } from './helpers'

const folder = testFolder('second-step')
let app: RunningApp
let page: Page

/** The sea, with a child at its lower left; a second photo, and a song. */
prepareChain(async () => {
  // The box is a third of the width and a third of the height: the lower left ninth, in green on
  // blue. Its place in a saved picture shows how the photo was scaled and moved.
  const sea = 'color=blue:s=3840x2160,drawbox=x=0:y=1440:w=1280:h=720:color=lime:t=fill'
  const files = ['Strand.png', 'Wald.png', 'Lied.wav'].map((name) => join(folder, name))
  ffmpeg('-f', 'lavfi', '-i', sea, '-frames:v', '1', files[0]!)
  ffmpeg('-f', 'lavfi', '-i', 'color=red:s=3840x2160', '-frames:v', '1', files[1]!)
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=20', files[2]!)
  app = await startApp({ devPage: 'editor-window', isSeen: true, ...foldersIn(folder) })
  page = app.page
  await page.waitForSelector('text/Noch keine Medien')
  app.chooseFiles(files)
  await click(page, 'button[title="Medien importieren"]')
  // Two cards for three files: the song is listed apart, under Audio.
  await vi.waitFor(async () => expect(await page.$$('[data-media-id]')).toHaveLength(2), 60_000)
})

/**
 * Handles in the order of the page. They are fetched anew at each call, so a wait sees clips that
 * came later.
 */
const clips = (type: string) => page.$$(`[data-clip-id][data-type="${type}"]`)

test('photos that are chosen with Ctrl are laid without the song that was only clicked', async () => {
  // The song gets a plain click first. The photos chosen with Ctrl afterwards must not be joined
  // by it, though it is out of sight by then.
  await click(page, `[aria-label="Art der Medien"] ${button('Audio')}`)
  await click(page, '[data-media-id]')
  await click(page, `[aria-label="Art der Medien"] ${button('Bilder')}`)
  await vi.waitFor(async () => expect(await page.$$('[data-media-id] button[draggable]')).toHaveLength(2))
  await page.keyboard.down('Control')
  for (const card of await page.$$('[data-media-id] button[draggable]')) await card.click()
  // Released before the right click, which is meant to open the menu for the choice as it stands.
  await page.keyboard.up('Control')
  await click(page, '[data-media-id] button[draggable]', { button: 'right' })
  await click(page, '[role=menu] ::-p-text(Automatisch in Sequenz…)')
  await page.waitForSelector('[role=dialog] ::-p-text(2 clips)')
  await click(page, `[role=dialog] ${button('OK')}`)
  await vi.waitFor(async () => expect(await clips('image')).toHaveLength(2))
  expect(await clips('audio')).toHaveLength(0)
  // They are chosen together, and last longer together.
  await pressKeys(page, 'Control+KeyR')
  await page.waitForSelector('[role=dialog] ::-p-text(Gilt für alle 2 ausgewählten Clips.)')
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role=dialog]', { hidden: true })
})

/** The colours of the film's picture at places, in percent of it. */
async function coloursAt(name: string, ...places: [x: number, y: number][]) {
  // The file is chosen before the keys ask where to save. Each call needs a name of its own: the
  // wait below looks for the name on the page, where one used before could still stand while the
  // new picture isn't written.
  const picture = join(folder, name)
  app.chooseFiles([picture])
  await pressKeys(page, 'Shift+KeyE')
  await page.waitForSelector(`text/${name}`)
  return places.map(([x, y]) => {
    // At 50 and 80 in a picture of 1920 × 1080 this cuts 2 × 2 pixels at 960, 864. The first three
    // bytes are the first of these pixels.
    const one = `crop=2:2:iw*${x / 100}:ih*${y / 100}`
    const [r, g, b] = ffmpeg('-i', picture, '-vf', one, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-')
    // Asked first, since white has a high red value as well and would pass for red.
    if (Math.min(r!, g!, b!) > 200) return 'white'
    return r! > 200 ? 'red' : g! > 200 ? 'green' : b! > 200 ? 'blue' : 'black'
  })
}

async function become(ratio: string) {
  await click(page, '[title="Bildformat des Projekts"]')
  await click(page, `[role=menu] ::-p-text(${ratio})`)
}

test('a detail that was enlarged is seen in an upright film, and as before in the wide one', async () => {
  // In a frame of 1920 × 1080 the photo at 300 % measures 5760 × 3240 and reaches from -1920,
  // -1080 to 3840, 2160. Moved by 1920 to the right and 1080 up, it starts at 0, -2160, so its
  // lower left ninth, the child, fills the frame exactly.
  await (await clips('image'))[0]!.click()
  for (const [label, value] of [
    ['Skalierung: Wert', '300'],
    ['Position X', '1920'],
    ['Position Y', '-1080'],
  ]) {
    await click(page, `aside [aria-label="${label}"]`)
    await page.keyboard.type(value!)
    await page.keyboard.press('Enter')
  }
  // The picture is taken at the playhead, so it has to stand on the first photo.
  await page.keyboard.press('Home')
  // Near two opposite corners and in the middle: a detail that is too small or has slipped shows
  // blue or black at one of them.
  const corners: [number, number][] = [
    [3, 5],
    [50, 50],
    [97, 95],
  ]
  expect(await coloursAt('breit.png', ...corners)).toEqual(['green', 'green', 'green'])
  await become('9:16')
  // The upright frame shows sea above the child, so just the lowest of the three points is green.
  expect(await coloursAt('hoch.png', ...corners)).toEqual(['blue', 'blue', 'green'])
  await become('16:9')
  // Back in the wide format nothing may be lost or rounded into view: the same three points as at
  // first.
  expect(await coloursAt('zurück.png', ...corners)).toEqual(['green', 'green', 'green'])
})

test('a mark shows the same place in each format, and a photo on its side is whole', async () => {
  // It lies on the child, which fills the wide film.
  await page.locator('[title="Form einfügen"]').click()
  await page.locator('[role^=menuitem]::-p-text(Rechteck)').click()
  await vi.waitFor(async () => expect(await clips('shape')).toHaveLength(1))
  // As long as its photo.
  await page.keyboard.press('Home')
  // Goes to the end of the first photo, where the trim then cuts the shape.
  await page.keyboard.press('ArrowDown')
  await click(page, '[title^="Trim Right"]')
  await page.keyboard.press('Home')
  expect(await coloursAt('markiert.png', [50, 50], [50, 80])).toEqual(['white', 'green'])
  await become('9:16')
  // The mark keeps to its place on the photo and not to the middle of the frame: at 50 % of the
  // height in the wide film, at 83 % in the upright one. The child still shows below it.
  expect(await coloursAt('markiert, hoch.png', [50, 83], [50, 50], [50, 97])).toEqual([
    'white',
    'blue',
    'green',
  ])
  await become('16:9')
  await (await clips('image'))[1]!.click()
  await click(page, 'aside [aria-label="Rotation: Wert"]')
  await page.keyboard.type('90')
  await page.keyboard.press('Enter')
  const size = () => page.$eval('aside [aria-label="Skalierung: Wert"]', (field) => field.textContent)
  // On its side the photo is as high as it was wide. To fit 1920 into 1080 it is scaled by 1080 /
  // 1920 = 0.5625, hence the 56.
  await vi.waitFor(async () => expect(await size()).toMatch(/^56/))
  // The end lies behind the last frame; one step back the second photo is in the picture.
  await page.keyboard.press('End')
  await page.keyboard.press('ArrowLeft')
  // Scaled to 56.25 %, the turned photo is about 608 wide in a frame of 1920 and covers 34 to 66 %
  // of it. So 30 % lies beside it and is black, while top and bottom are reached. In the upright
  // film it has the shape of the frame and fills it.
  const places: [number, number][] = [
    [50, 2],
    [50, 98],
    [30, 50],
  ]
  expect(await coloursAt('gedreht.png', ...places)).toEqual(['red', 'red', 'black'])
  await become('9:16')
  expect(await coloursAt('gedreht, hoch.png', ...places)).toEqual(['red', 'red', 'red'])
  await become('16:9')
})

test('a number that was only looked at stays with its photo, and a double click asks whether that may go', async () => {
  // Both are chosen together, with the rotations 0 and 90. A field that was merely entered and
  // left by Enter or Tab must not write one number to both.
  const [first, second] = await clips('image')
  await first!.click()
  await page.keyboard.down('Control')
  await second!.click()
  await page.keyboard.up('Control')
  await click(page, 'aside [aria-label="Skalierung: Wert"]')
  for (const key of ['Enter', 'Tab'] as const) {
    await click(page, 'aside [aria-label="Rotation: Wert"]')
    await page.keyboard.press(key)
  }
  // Chosen alone, the second photo tells its own number again.
  await second!.click()
  await page.waitForSelector('aside [aria-label="Rotation: Wert"]::-p-text(90)')
  await page.hover('[data-media-id]')
  // The first click asks about a photo that is in use; the second one must not answer that
  // question.
  await click(page, '[data-media-id] [title="Löschen"]', { count: 2 })
  await page.waitForSelector('[role=dialog] ::-p-text(verwendet)')
  // Called off, so the photo stays.
  await click(page, `[role=dialog] ${button('Abbrechen')}`)
})

test('the export dialog opens as it was left', async () => {
  const open = async () => {
    await pressKeys(page, 'Control+KeyE')
    await page.waitForSelector('[role=dialog] ::-p-text(Video exportieren)')
  }
  // The texts of the chosen options in one string, so two states of the dialog compare at once.
  const chosen = () =>
    page.$$eval('[role=dialog] [aria-checked=true]', (all) =>
      all.map(({ textContent }) => textContent).join(),
    )
  await open()
  // Whether this turns the option on or off doesn't matter: the dialog is compared with how it was
  // left, not with a fixed state.
  await click(page, '[role=dialog] ::-p-text(Ton auf das Lautheitsziel bringen)')
  await click(page, '[role=dialog] ::-p-text(1280 × 720)')
  const left = await chosen()
  expect(left).toContain('1280 × 720')
  await page.keyboard.press('Escape')
  // Without this wait the old dialog could be taken for the one opened next.
  await page.waitForSelector('[role=dialog]', { hidden: true })
  await open()
  expect(await chosen()).toBe(left)
})

test('a recording of a screen tells of its sounds, and lays each beside its picture', async () => {
  const stream = join(folder, 'Spielabend.mkv')
  const sounds = [300, 500, 800].flatMap((pitch) => ['-f', 'lavfi', '-i', `sine=f=${pitch}:d=4`])
  // Input 0 is the picture, so sound `i` comes from input `i + 1`, while its title counts sounds
  // from 0: for 1 that is `-map 2` and the title Mikrofon at `s:a:1`.
  const titles = ['Spiel', 'Mikrofon', 'Discord'].flatMap((title, i) => [
    ...['-map', `${i + 1}`, `-metadata:s:a:${i}`, `title=${title}`],
  ])
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=640x360:r=30:d=4', ...sounds, '-map', '0', ...titles, stream)
  // The export dialog is still open from the test before.
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role=dialog]', { hidden: true })
  app.chooseFiles([stream])
  await click(page, 'button[title="Medien importieren"]')
  await page.waitForSelector('::-p-text(3 Tonspuren: „Spiel“, „Mikrofon“ und „Discord“)')
  await click(page, '[data-media-id] button[draggable]')
  await vi.waitFor(async () => expect(await clips('video')).toHaveLength(1))
  const extract = async () => {
    await click(page, '[data-clip-id][data-type="video"]', { button: 'right' })
    await click(page, '[role=menuitem] ::-p-text(Extract Audio)')
  }
  await extract()
  const named = () =>
    page.$$eval('[data-clip-id][data-type="audio"]', (all) => all.map((clip) => clip.getAttribute('title')))
  await vi.waitFor(async () => expect(await named()).toHaveLength(3))
  // The titles become one string, in which the three names have to follow in the order of the
  // recording. The `s` flag lets a title hold line breaks.
  expect(String(await named())).toMatch(/Spiel.*Mikrofon.*Discord/s)
  // Done anew, they are known as the sounds of this recording, and not written once more.
  const written = () => readdirSync(folder, { recursive: true }).filter((file) => /\.m4a$/.test(`${file}`))
  const before = written()
  // Three steps back and two forward leave one step undone, the extracting: the recording stays on
  // the timeline and its sounds are gone.
  for (const keys of ['KeyZ', 'KeyZ', 'KeyZ', 'Shift+KeyZ', 'Shift+KeyZ'])
    await pressKeys(page, `Control+${keys}`)
  await vi.waitFor(async () => expect(await named()).toHaveLength(0))
  await extract()
  await vi.waitFor(async () => expect(await named()).toHaveLength(3))
  // The same list of files as before, although the three clips were made a second time.
  expect(written()).toEqual(before)
})
