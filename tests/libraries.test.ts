/*
 * Tries the editor's sources of sounds, films, pictures, music, stickers and captions against a
 * stock server started for the tests. App and page are shared, and the tests build on each other:
 * the clips one leaves behind decide where the next ones land. Most steps press something in the
 * page, then save and look for the clip in the timeline file. Where the file can't tell, the page
 * itself, the exported film or a still picture is examined.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import type { TimelineClip, TimelineFile } from '@/common/project'
import { type StockServer, startStock } from '@/platform/standins/stock'
import { type RunningApp, startApp } from './app'
import {
  button,
  ffmpeg,
  foldersIn,
  importFilm,
  makeFilm,
  prepareChain,
  pressKeys,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('libraries')
const files = {
  'film.mp4': join(folder, 'film.mp4'),
  'picture.jpg': join(folder, 'picture.jpg'),
  'sound.mp3': join(folder, 'sound.mp3'),
  'moving.gif': join(folder, 'moving.gif'),
}
const KEY = 'stock-key-4711'
let stock: StockServer
let app: RunningApp
let page: Page

// The files have to exist before the server is started with them, and the server before the app,
// which gets its environment from it.
prepareChain(async () => {
  makeFilm(files['film.mp4'], 2)
  const colours = ['-f', 'lavfi', '-i', 'testsrc2=s=120x90:r=5:d=1']
  ffmpeg(...colours, '-frames:v', '1', files['picture.jpg'])
  ffmpeg(...colours, files['moving.gif'])
  ffmpeg('-f', 'lavfi', '-i', 'sine=frequency=300:duration=2', files['sound.mp3'])
  makeFilm(join(folder, 'Strand.mp4'), 6)
  // Searches for this one word are answered two seconds late, so that a newer search can overtake
  // them.
  stock = await startStock({ files, key: KEY, slow: { query: 'langsam', ms: 2000 } })
  app = await startApp({ devPage: 'editor-window', ...foldersIn(folder), env: stock.env })
  page = app.page
  // The click lays the six seconds of film on the timeline, where the clips of later tests follow.
  await (await importFilm(app, join(folder, 'Strand.mp4'))).click()
  await page.waitForSelector('[data-preview-container] video')
})

const press = (selector: string) => page.locator(selector).click()
const openTab = (name: string) =>
  press(`::-p-xpath(//nav[@aria-label="Medienquellen"]//button[span[normalize-space(.)="${name}"]])`)
/**
 * A double click turns the timecode into a field. A bare number counts as seconds: "4" leads to a
 * clip that starts at 4.
 */
const seek = async (time: string) => {
  await page.locator('button[title^="Timecode"]').click({ count: 2 })
  await page.waitForSelector('input[title^="Type timecode"]')
  await page.keyboard.type(time)
  await page.keyboard.press('Enter')
}
/**
 * Reads the file right after the keys, which may be before a change has got into it. Whoever waits
 * for a change has to ask repeatedly.
 */
const saved = async (): Promise<TimelineFile> => {
  await pressKeys(page, 'Control+KeyS')
  return JSON.parse(readFileSync(timelineFileIn(folder), 'utf8'))
}
/** The saved clips that fit, once there are any. */
async function clipsOnceSaved(fits: (clip: TimelineClip) => unknown): Promise<TimelineClip[]> {
  // Kept outside the poll, which only knows the number, so that the clips of its last round can be
  // returned.
  let found: TimelineClip[] = []
  await expect
    .poll(
      async () => {
        // Saves again in every round. Any truthy answer fits, so a test can simply name a field
        // such as sfxId.
        found = (await saved()).tracks.flatMap(({ clips }) => clips).filter(fits)
        return found.length
      },
      { interval: 500 },
    )
    .toBeGreaterThan(0)
  return found
}

test("one of the editor's own sounds begins at the playhead and is loudest where it should be in the film", async () => {
  await openTab('Sounds')
  await seek('4')
  await press('[aria-label="Whoosh zur Timeline hinzufügen"]')
  const [clip] = await clipsOnceSaved(({ sfxId }) => sfxId)
  expect(clip).toMatchObject({ start: 4, sfxId: 'whoosh' })
  expect(clip!.path).toMatch(/Testfilm\/assets\/media\/audio\/sfx_whoosh\.wav$/)

  const film = join(folder, 'Fertig.mp4')
  app.chooseFiles([film])
  await pressKeys(page, 'Control+KeyE')
  await press('[role=dialog] [role=radio]::-p-text(480p)')
  await press('[role=dialog] button:last-child::-p-text(Exportieren)')
  await page.locator('text/Video exportiert!').setTimeout(200_000).wait()
  // One channel of raw 32-bit floats at 48,000 a second, so that an index divided by 48,000 is a
  // time. The copy into a new array matters: its buffer holds just these bytes from offset 0,
  // while that of a Node Buffer can be larger.
  const bytes = new Uint8Array(ffmpeg('-i', film, '-ac', '1', '-ar', '48000', '-f', 'f32le', '-'))
  const loudness = new Float32Array(bytes.buffer).map(Math.abs)
  // The index of the loudest sample, the first one if several are equal.
  const peak = loudness.reduce((best, value, i) => (value > loudness[best]! ? i : best), 0)
  // The sound starts at 4 and is loudest 0.31 seconds later, near sample 206,880. Up to 20
  // milliseconds beside it are accepted.
  expect(Math.abs(peak / 48_000 - 4.31)).toBeLessThan(0.02)
  await page.keyboard.press('Escape')

  // Its file is there already, so that nothing holds up a second click.
  await page.locator('[aria-label="Whoosh zur Timeline hinzufügen"]').click({ count: 2 })
  const sounds = async () => (await saved()).tracks.flatMap(({ clips }) => clips.filter(({ sfxId }) => sfxId))
  await expect.poll(async () => (await sounds()).length, { interval: 500 }).toBeGreaterThan(1)
  // One sound from before and one from the double click, which must not add two.
  expect(await sounds()).toHaveLength(2)
  // It is chosen, not what was before.
  await page.keyboard.press('Delete')
  await expect.poll(async () => (await sounds()).length, { interval: 500 }).toBe(1)
  // Undoes the deletion and then the adding, which leaves the first sound alone.
  for (const _ of ['deleted', 'added']) await pressKeys(page, 'Control+KeyZ')
})

const tile = (title: string) => `button[title^="${title}"]`

test('a tab whose part can not be fetched says so, and shows it when it is tried again', async () => {
  const network = await page.createCDPSession()
  await network.send('Network.enable')
  // Makes the part of the tab that is loaded on demand fail.
  await network.send('Network.setBlockedURLs', { urls: ['*/VoicesTab*'] })
  await openTab('Stimmen')
  await page.waitForSelector(button('Nochmal versuchen'))
  // The blocking belongs to this session and ends with it, so the second try gets through.
  await network.detach()
  await press(button('Nochmal versuchen'))
  await page.waitForSelector('text/Text sprechen lassen')
})

test('stock films wait for a key, then the newest search counts, however late an older one answers', async () => {
  await openTab('Stock-Videos')
  await page.waitForSelector('text/Konfiguriere deinen Pexels oder Pixabay API-Schlüssel')
  await page.evaluate(async (key) => {
    const services = ['pexels', 'jamendo', 'freesound']
    for (const service of services) await globalThis.desktopApi!.apiProxy.setKey(service, key)
  }, KEY)
  // The keys were set past the open tab, so it is left and opened anew.
  await openTab('Stock-Bilder')
  await openTab('Stock-Videos')
  await page.waitForSelector(tile('beliebt 1'))

  // A key that was mistyped is put right in the settings, with the hits in view.
  const enter = async (key: string) => {
    await press('button[title="Einstellungen"]')
    await press('[role=menuitem] ::-p-xpath(.//*[normalize-space(.)="Einstellungen"])')
    await press('nav[aria-label="Kategorien"] ::-p-text(Stock Medien)')
    await page.locator('input[aria-label=Pexels]').fill(key)
    await page.keyboard.press('Enter')
    await page.waitForSelector('text/Gespeichert')
    await press('[aria-labelledby=settings-title] button[title="Schließen"]')
  }
  const refusal = 'text/nimmt den Schlüssel nicht an'
  await enter('vertippt-4711')
  // Searches with the wrong key, which the service refuses.
  await press('::-p-xpath(//button[.="Natur"])')
  await page.waitForSelector(refusal)
  await enter(KEY)
  // Nothing was pressed in the tab since the refusal: the right key alone must repeat the search.
  await page.waitForSelector(tile('nature'))
  await press('::-p-xpath(//button[.="Angesagt"])')
  await page.waitForSelector(tile('beliebt 1'))
  const field = page.locator('input[aria-label="Videos suchen..."]')
  await field.fill('langsam')
  // Waits until the slow search has reached the server. Typing on earlier could replace the text
  // before it was ever sent.
  await expect.poll(() => stock.searches.at(-1)).toContain('langsam')
  // What was found before is no answer to it.
  expect(await page.$(tile('beliebt 1'))).toBeNull()
  await field.fill('wald')
  await page.waitForSelector(tile('wald 1'))
  // Only once the late answer is out does it mean something that its hits are not shown.
  await expect.poll(() => stock.answered).toContain('langsam')
  expect(await page.$(tile('langsam'))).toBeNull()
  expect(await page.$$eval('ul[aria-label="Stock-Videos"] li', (tiles) => tiles.length)).toBeGreaterThan(0)

  await press(tile('wald 1'))
  const [clip] = await clipsOnceSaved(({ title }) => title === 'wald 1')
  // The clip begins at 6, where the film of six seconds ends.
  expect(clip).toMatchObject({ type: 'video', start: 6 })
  const medium = (await saved()).media.find(({ id }) => id === clip!.mediaId)
  expect(medium).toMatchObject({ source: 'pexels', attribution: { user: 'Ada' } })
  // The tab is left and opened again, and has to come back with its search and hits.
  await openTab('Medien')
  await openTab('Stock-Videos')
  await page.waitForSelector(tile('wald 1'))
  await page.locator('[title="Suche löschen"]').click()
  await page.waitForSelector(tile('beliebt 1'))

  await field.fill('wald')
  await page.waitForSelector(tile('wald 1'))
  const before = stock.searches.length
  await press('::-p-xpath(//button[.="Natur"])')
  // As long as a text rests before it is searched for.
  await sleep(1000)
  // Exactly one search since the press: the text that was in the field must not be searched for
  // once more.
  expect(stock.searches.slice(before)).toEqual([expect.stringContaining('nature')])
})

test('music lands behind each other on a track of its own, tones at the playhead, pictures as clips of three seconds', async () => {
  await openTab('Musik')
  for (const name of ['beliebt 1', 'beliebt 2']) {
    const card = `//ul[@aria-label="Musikstücke"]/li[contains(., "${name}")]`
    await press(`::-p-xpath(${card}//button[normalize-space(.)="Timeline"])`)
    // Waits for each piece before the next is pressed, so that their order on the track is
    // certain.
    await clipsOnceSaved(({ title }) => title === `${name} - Ada`)
  }
  const music = (await saved()).tracks.find(({ clips }) =>
    clips.some(({ title }) => title?.endsWith('- Ada')),
  )!
  expect(music).toMatchObject({ type: 'audio', name: 'Audio 3' })
  const [first, second] = music.clips
  // The second piece starts where the first one ends.
  expect(second!.start).toBeCloseTo(first!.start + first!.duration)
  await seek('3')
  await press('::-p-text(Tongenerator)')
  await press('::-p-text(Zur Timeline hinzufügen)')
  expect((await clipsOnceSaved((clip) => clip.isToneGenerator))[0]).toMatchObject({ start: 3 })

  await openTab('Stock-Bilder')
  await press(tile('beliebt 3'))
  expect((await clipsOnceSaved(({ title }) => title === 'beliebt 3'))[0]).toMatchObject({ duration: 3 })
  // It is chosen, not the tone.
  await page.keyboard.press('Delete')
  await page.waitForSelector('.timeline-clip::-p-text(beliebt 3)', { hidden: true })
  // Takes back the deletion, so the picture stays for the tests that follow.
  await pressKeys(page, 'Control+KeyZ')
})

test('the key for GIFs is asked for once; stickers, emoji and GIFs lie over the film at the playhead', async () => {
  await seek('0')
  await openTab('GIFs')
  const key = page.locator('input[aria-label="GIPHY API Key"]')
  // A wrong key first: it must be refused, and the field must stay for the right one.
  await key.fill('wrong-key-0000')
  await press('::-p-text(API Key speichern)')
  await page.waitForSelector('text/Ungültiger API Key')
  await key.fill(KEY)
  await press('::-p-text(API Key speichern)')
  await press(tile('beliebt 2'))
  const [gif] = await clipsOnceSaved(({ props }) => props?.isGiphy)
  expect(gif).toMatchObject({ type: 'sticker', start: 0, duration: 3 })
  await page.waitForSelector('[data-preview-container] canvas[aria-label="beliebt 2"]')

  await openTab('Sticker')
  await press(tile('Herz'))
  await press('::-p-text(Zuletzt)')
  // Joined titles equal to one name mean that this sticker is the only one used so far.
  await page.waitForFunction(() => {
    const stickers = document.querySelectorAll<HTMLElement>('ul[aria-label="Sticker"] button[draggable]')
    return [...stickers].map(({ title }) => title).join() === 'Herz'
  })
  await openTab('Emoji')
  // Searched for with the variation selector U+FE0F, while the label of the button has none: both
  // spellings must find it.
  await page.locator('input[placeholder="Emoji suchen..."]').fill('❤\ufe0f')
  await press('button[aria-label="❤"]')
  await clipsOnceSaved(({ props }) => props?.emoji)
  const tracks = (await saved()).tracks.filter(({ type }) => type === 'sticker')
  // All three start at 0 and overlap, so each has a track of its own, with the highest number
  // first.
  expect(tracks.map(({ name, clips }) => [name, ...clips.map(({ start }) => start)])).toEqual([
    ['Sticker 3', 0],
    ['Sticker 2', 0],
    ['Sticker 1', 0],
  ])

  // Those that were used last stay where they are while one is taken from there.
  await page.locator('input[placeholder="Emoji suchen..."]').fill('⭐')
  await press('button[aria-label="⭐"]')
  await press('::-p-text(Zuletzt)')
  const used = () => page.$$eval('ul[aria-label=Emoji] img', (pictures) => pictures.map(({ src }) => src))
  await expect.poll(used).toHaveLength(2)
  const before = await used()
  // The heart was used before the star. Moving it to the front now would shift the pictures under
  // the pointer, so the order has to stay.
  await press('button[aria-label="❤"]')
  await saved()
  expect(await used()).toEqual(before)
})

test('captions from a file light up the spoken word, and the look of the film keeps them', async () => {
  const captions = join(folder, 'Rede.srt')
  writeFileSync(captions, '1\n00:00:00,500 --> 00:00:04,500\nAlles beginnt hier\n')
  await openTab('Medien')
  app.chooseFiles([captions])
  await press('button[title="Medien importieren"]')
  // Throws as long as no caption is there, which the poll below turns into an empty text.
  const shown = () => page.$eval('[data-caption]', (row) => row.textContent?.trim())
  await seek('1')
  await expect.poll(() => shown().catch(() => '')).toBe('Alles beginnt hier')
  const [caption] = await clipsOnceSaved(({ captionData }) => captionData)
  await press(`[data-track-type] [data-clip-id="${caption!.id}"]`)
  await press('::-p-xpath(//aside//*[text()="Gesprochenes Wort hervorheben"])')
  // The word that is lit is told by its bold weight.
  const lit = () =>
    page.$$eval('[data-caption] span span', (words) =>
      words.filter((word) => getComputedStyle(word).fontWeight === '700').map((word) => word.textContent),
    )
  const places = () =>
    page.$$eval('[data-word]', (words) => words.map((word) => Math.round(word.getBoundingClientRect().left)))
  await expect.poll(lit).toEqual(['Alles'])
  const before = await places()
  // The caption runs from 0.5 to 4.5 seconds: second 1 is half a second after its start, with the
  // first word lit, and second 4 half a second before its end, with the last.
  await seek('4')
  await expect.poll(lit).toEqual(['hier'])
  // Bold letters are wider, yet the other words stay where they are.
  const moved = (await places()).map((left, i) => Math.abs(left - before[i]!))
  expect(Math.max(...moved)).toBeLessThan(2)

  const still = join(folder, 'Bild.png')
  app.chooseFiles([still])
  await pressKeys(page, 'Shift+KeyE')
  const notice = 'text/Einzelbild gespeichert'
  await page.waitForSelector(notice)
  // Counts the gold pixels in the middle half of the picture's lowest fifth, where the caption
  // stands.
  const goldIn = (picture: string) => {
    const lower = ['-vf', 'crop=iw/2:ih/5:iw/4:ih*4/5', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
    const pixels = ffmpeg('-i', picture, ...lower)
    // There are three bytes to a pixel, and only indices divisible by three are red ones. A pixel
    // near 255, 215, 0 is thus kept once, and the length is a number of pixels.
    const isGold = (red: number, i: number) =>
      i % 3 === 0 && red > 250 && Math.abs(pixels[i + 1]! - 215) < 5 && pixels[i + 2]! < 5
    return pixels.filter(isGold).length
  }
  // The lit word is in the saved picture, too, not only in the page.
  expect(goldIn(still)).toBeGreaterThan(100)
  // It lies over the inspector.
  await page.waitForSelector(notice, { hidden: true })
})

test('a transition brings its sound to the cut, and takes it away again', async () => {
  // A transition needs a clip before it, so the second one on the film's track is taken.
  const second = (await saved()).tracks.find(({ id }) => id === 't1')!.clips[1]!
  await press(`[data-track-type] [data-clip-id="${second.id}"]`)
  await press('::-p-xpath(//aside//button[normalize-space(.)="Animation"])')
  await press('aside [role=tab][title="Übergang"]')
  await press('aside [title="Reißschwenk"]')
  const [sound] = await clipsOnceSaved(({ sfxForClipId }) => sfxForClipId)
  expect(sound).toMatchObject({ id: `sfx_${second.id}`, props: { volume: 50.1 } })
  // The sound starts 0.31 seconds early, so that its loudest moment falls on the cut: for a cut at
  // 6 it starts at 5.69.
  expect(sound!.start + 0.31).toBeCloseTo(second.start)
  await press('aside [title="Keiner"]')
  // Searches all tracks as text, so a sound left on any of them would be found.
  await expect.poll(async () => JSON.stringify((await saved()).tracks).includes('sfxForClipId')).toBe(false)
})
