/*
 * Imports media into a running editor window by file dialog, by key and by a dropped folder, then
 * follows what becomes of it: the notices, the cards, the index on disk, the preview's light copy
 * and an exported film. The tests share one app and one project and need their order, since later
 * ones count or use what earlier ones brought in. What the window shows is read through the page,
 * and what was really taken in from the project's index file. The first test also starts a
 * listener for notices, which others read until the page is reloaded.
 */
import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { AssetRecord } from '@/common/project'
import { type RunningApp, startApp } from './app'
import {
  button,
  click,
  ffmpeg,
  foldersIn,
  makeFilm,
  prepareChain,
  pressKeys,
  reloadSaved,
  saveProject,
  testFolder,
} from './helpers'
import { rgbOf } from './measure'

const folder = testFolder('import')
const folders = foldersIn(folder)
const file = (name: string) => join(folder, name)
let app: RunningApp

prepareChain(async () => {
  makeFilm(file('Lauf.mp4'), 4, { hasSound: true })
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=320x180', '-frames:v', '1', file('Scan.tif'))
  writeFileSync(file('Kaputt.jpg'), 'no picture')
  // Only the first 5000 bytes of a real film: it starts like one, but breaks off.
  writeFileSync(file('Abgebrochen.mp4'), readFileSync(file('Lauf.mp4')).subarray(0, 5000))
  writeFileSync(file('Untertitel.srt'), '1\n00:00:00,000 --> 00:00:01,000\nHallo\n')
  app = await startApp({ ...folders, devPage: 'editor-window' })
})

/**
 * Read from disk again at each call, so a poll sees the index change.
 */
const assets = (): AssetRecord[] =>
  Object.values(
    JSON.parse(readFileSync(join(folders.projectsRoot, 'Testfilm/assets/index.json'), 'utf8')).assets,
  )

/**
 * Before the first notice this is the text "undefined", which matches no expected notice, so a
 * poll simply goes on.
 */
const said = () => app.page.evaluate(() => String((globalThis as { said?: string }).said))

test('files that show nothing leave a word and no card', async () => {
  const { page } = app
  await page.waitForSelector('text/Noch keine Medien')
  // Notices go by themselves.
  await page.evaluate(() => {
    // Keeps each text that is ever added, so a notice that has already gone can still be asked
    // for. The set lives in the page and is lost on a reload.
    const heard = new Set<string>()
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes)
        for (const node of addedNodes) if (node.textContent) heard.add(node.textContent)
      Object.assign(globalThis, { said: [...heard].join('\n') })
    }).observe(document.body, { childList: true, subtree: true })
  })
  app.chooseFiles(['Kaputt.jpg', 'Abgebrochen.mp4', 'Untertitel.srt', 'Lauf.mp4'].map(file))
  await click(page, 'button[title="Medien importieren"]')
  // Each lookahead searches from the same place, so the notices may come in any order. The s flag
  // lets the dots cross the line breaks that join them.
  await expect
    .poll(said)
    .toEqual(
      expect.stringMatching(
        /(?=.*Kaputt\.jpg wurde nicht)(?=.*1 Untertitel eingefügt)(?=.*Abgebrochen\.mp4 wurde nicht)/s,
      ),
    )
  await page.waitForSelector('[data-media-id] img')
  expect(await page.$$('[data-media-id]')).toHaveLength(1)
  // The subtitles were put in but are no asset, so of four files only the film is listed.
  expect(assets().map(({ filename }) => filename)).toEqual(['Lauf.mp4'])
})

test('a scan comes in as a picture that pages can draw', async () => {
  app.chooseFiles([file('Scan.tif')])
  await click(app.page, 'button[title="Medien importieren"]')
  // Until the picture is listed this is undefined, which fails the match and lets the poll try
  // again.
  await expect.poll(() => assets().find(({ type }) => type === 'image')?.local_path).toMatch(/\.jpg$/)
})

test('a file that is there already is shown, not taken in again', async () => {
  const { page } = app
  app.chooseFiles([file('Lauf.mp4')])
  await click(page, 'button[title="Medien importieren"]')
  await page.waitForSelector('text/„Lauf.mp4“ ist schon im Projekt.')
  await page.waitForSelector('[data-media-id].ring-2 ::-p-text(Lauf.mp4)')
  // The film and the scan of the tests before; a second copy of the film would make three.
  expect(assets()).toHaveLength(2)
})

test('what the menu brings in is shown, whatever was looked at before', async () => {
  const { page } = app
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=160x90', '-frames:v', '1', file('Foto.png'))
  // This view is for sound, so the picture's card can only be found below if the import leaves it.
  await click(page, button('Audio'))
  app.chooseFiles([file('Foto.png'), file('Scan.tif')])
  await pressKeys(page, 'Control+KeyI')
  await page.waitForSelector('[data-media-id].ring-2 ::-p-text(Foto.png)')
  // Still heard by the listener of the first test, as nothing has reloaded the page since.
  expect(await said()).toContain('Datei 1 von 2 wird importiert…')
})

test('footage that is interpreted at half its rate takes twice the time everywhere', async () => {
  const { page } = app
  await click(page, button('Video'))
  await click(page, 'button[title="Listenansicht"]')
  const row = (await page.waitForSelector('[data-media-id]'))!
  await row.click({ button: 'right' })
  await click(page, '::-p-xpath(//*[@role="menuitem"][contains(., "Interpret Footage")])')
  const rate = (await page.waitForSelector('[role=dialog] input[inputmode=decimal]'))!
  // Three clicks select the old number, so that typing replaces it.
  await rate.click({ count: 3 })
  await page.keyboard.type('15')
  await click(page, `[role=dialog] ${button('Anwenden')}`)
  const film = () => assets().find(({ type }) => type === 'video')!
  await expect.poll(() => film().fps).toBe(15)
  // The film lasts 4 s, and at half its rate 4 × 2 = 8 s. With 0 digits the check allows less than
  // half a second of difference.
  expect(film().duration).toBeCloseTo(8, 0)
  await page.waitForSelector('[data-media-id]::-p-text(0:08)')
  await click(page, 'button[title="Rasteransicht"]')
})

/**
 * True once the preview has a frame to draw (readyState 2 or more) and its source is the light
 * copy, not the film itself.
 */
const shows = () =>
  app.page.waitForFunction(() => {
    const video = document.querySelector<HTMLVideoElement>('[data-preview-container] video')
    return video && video.readyState >= 2 && video.videoWidth > 0 && video.src.includes('proxies')
  })

test('a film that pages can’t play says what it waits for, and gets its light copy again when that is cleared up', async () => {
  const { page } = app
  const x265 = ['-c:v', 'libx265', '-preset', 'ultrafast', '-x265-params', 'log-level=none', '-tag:v', 'hvc1']
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=1280x720:r=30:d=20', ...x265, file('Kamera.mp4'))
  app.chooseFiles([file('Kamera.mp4')])
  await click(page, 'button[title="Medien importieren"]')
  await click(page, 'button[aria-label^="Kamera.mp4 zur Timeline"]')
  const heard = () => page.evaluate(() => String((globalThis as { said?: string }).said))
  await shows()
  expect(await heard()).toContain('Die Vorschau dieses Videos wird erstellt')

  const record = assets().find(({ filename }) => filename === 'Kamera.mp4')!
  const copy = join(folders.projectsRoot, 'Testfilm', record.proxy_path!)
  rmSync(copy)
  // The pointer was over another program's window.
  await page.evaluate(async () => {
    // The events bubble, so listeners above the body hear them too. The pointer leaves, stays away
    // for 1.2 s and comes back, after which the deleted copy has to be made again.
    const cross = (type: string) => document.body.dispatchEvent(new MouseEvent(type, { bubbles: true }))
    cross('mouseout')
    await new Promise((resolve) => setTimeout(resolve, 1200))
    cross('mouseover')
  })
  await expect.poll(() => existsSync(copy)).toBe(true)
  await shows()
})

test('a clip keeps its picture when the card of its film is removed, also after the next start and in its film', async () => {
  const { page } = app
  const remove = 'button[aria-label="Kamera.mp4 löschen"]'
  // Clicks from within the page, so the button needs neither to be in view nor under the pointer.
  await page.$eval(remove, (button) => (button as HTMLElement).click())
  await click(page, `[role=dialog] ${button('Entfernen')}`)
  await page.waitForSelector(remove, { hidden: true })
  await shows()
  await saveProject(page, folder)
  await reloadSaved(page)
  // Cards have to be there first, or the missing button would prove nothing about the removed one.
  await page.waitForSelector('[data-media-id]')
  await shows()
  expect(await page.$(remove)).toBeNull()

  const film = file('Fertig.mp4')
  const answer = await page.evaluate(
    (path, film) => desktopApi!.exportAPI.timeline(path, film, { resolution: '320x180' }),
    join(folders.projectsRoot, 'Testfilm'),
    film,
  )
  expect(answer).toMatchObject({ success: true })
  const picture = rgbOf('-i', film, '-frames:v', '1')
  // A black frame would average about 0, so this tells that the clip's picture got into the film.
  expect(picture.reduce((sum, value) => sum + value, 0) / picture.length).toBeGreaterThan(60)
})

test('a dropped folder brings in the media in it, and those below', async () => {
  const { page } = app
  const camera = join(folder, 'Karte', 'DCIM')
  mkdirSync(camera, { recursive: true })
  for (const name of ['Clip 10.mp4', 'Clip 2.mp4']) copyFileSync(file('Lauf.mp4'), join(camera, name))
  // One more byte makes this clip differ from the other. "Clip 10" stays an exact copy of
  // Lauf.mp4, and has to come in all the same under its own name.
  writeFileSync(join(camera, 'Clip 2.mp4'), 'x', { flag: 'a' })
  writeFileSync(join(folder, 'Karte', 'INDEX.BDM'), 'x')
  const zone = (await (await page.$('[aria-label="Medien des Projekts"]'))!.boundingBox())!
  const data = { items: [], files: [join(folder, 'Karte')], dragOperationsMask: 1 }
  const client = await page.createCDPSession()
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await client.send('Input.dispatchDragEvent', { type, x: zone.x + 80, y: zone.y + 200, data })
  // Sorted as text, so the order of arrival doesn't matter and "Clip 10" comes before "Clip 2".
  const names = () =>
    assets()
      .map(({ filename }) => filename)
      .filter((name) => name.startsWith('Clip'))
      .sort()
  await expect.poll(names).toEqual(['Clip 10.mp4', 'Clip 2.mp4'])
})
