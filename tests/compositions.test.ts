/*
 * Checks in the editor window that compositions and the canvas background survive editing and
 * saving. The tests form a chain: the first writes a composition into the saved timeline and
 * leaves the app open, and the next two go on in that same window and project. Control runs
 * through the page by clicks and keys, while results are read from two places, the clips drawn in
 * the lanes and the timeline file on disk. What is read from disk is as old as the last save, so a
 * save has to come before each such look.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Composition, TimelineClip } from '@/common/project'
import { type RunningApp, startApp } from './app'
import {
  ffmpeg,
  foldersIn,
  importFilm,
  makeFilm,
  prepareChain,
  pressKeys,
  reloadSaved,
  saveProject,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('compositions')
const folders = foldersIn(folder)
const timelineFile = timelineFileIn(folder)
let app: RunningApp
prepareChain()

const open = async () => {
  app = await startApp({ devPage: 'editor-window', ...folders })
}
/**
 * Read anew at each call, so that the result follows what the app has written since.
 */
const saved = () => JSON.parse(readFileSync(timelineFile, 'utf8'))
const compositions = (): Composition[] => saved().editorExtensions.compositions ?? []
const save = () => saveProject(app.page, folder)
const openDialog = async (item: string) => {
  await app.page.locator('[title="Einstellungen"]').click()
  await app.page.locator(`[role^=menuitem]::-p-text(${item})`).click()
}
const lane = '.track-drop-target [data-clip-id]'
/**
 * Counts the clips drawn for the timeline that is open at the moment. The tests tell by this
 * number whether they are inside the composition or back on the main one.
 */
const clipCount = () => app.page.$$eval(lane, (clips) => clips.length)

test('a composition keeps its films, sounds, effects and masks when it is opened, changed and saved', async () => {
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 6, { hasSound: true })
  await open()
  await (await importFilm(app, film)).click()
  await vi.waitFor(async () => expect(await clipCount()).toBeGreaterThan(0))
  await save()
  // The app is stopped before its file is changed by hand, so that it can't write over the change,
  // and the next start reads it.
  await app.stop()

  const timeline = saved()
  const main = timeline.tracks.find(({ clips }: { clips: TimelineClip[] }) => clips.length)
  const clip: TimelineClip = main.clips[0]
  // Gives four points: 10/10, 10/90, 90/10 and 90/90.
  const vertices = [10, 90].flatMap((x) => [
    { x, y: 10 },
    { x, y: 90 },
  ])
  // Built on the clip that the app itself saved, so the medium, the source range and the id are
  // real ones. What is added are the parts that could get lost on the way: an effect, a mask, a
  // volume and a fade.
  const rich: TimelineClip = {
    ...clip,
    effectInstances: [
      {
        instanceId: 'e',
        effectId: 'gaussianBlur',
        name: 'Weich',
        enabled: true,
        params: { radius: 4 },
        keyframes: {},
      },
    ],
    bezierMasks: [{ id: 'm', name: 'Ausschnitt', vertices, closed: true, mode: 'add', feather: 12 }],
    audio: { ...clip.audio, volume: 70, fadeIn: 0.5 },
  }
  const track = { id: 'inner', name: 'Video', type: 'video', clips: [rich] }
  // The same clip once more as a sound, with an id of its own so that the checks at the end can
  // tell the two apart.
  const sounds = {
    id: 'inner-a',
    name: 'Ton',
    type: 'audio',
    clips: [{ ...rich, id: 'sound', type: 'audio' }],
  }
  const nested = {
    id: 'nested',
    type: 'precomp',
    title: 'Vorspann',
    start: 0,
    duration: 4,
    compositionId: 'comp-1',
  }
  // The nested clip takes the place of the film on the main timeline. Its compositionId has to
  // match the id of the entry below, which holds the film from now on.
  main.clips = [{ ...nested, props: {}, keyframes: {} }]
  timeline.editorExtensions.compositions = [
    {
      id: 'comp-1',
      name: 'Vorspann',
      tracks: [track, sounds],
      duration: 6,
      resolution: { width: 1920, height: 1080 },
      frameRate: 30,
      backgroundColor: 'transparent',
    },
  ]
  writeFileSync(timelineFile, JSON.stringify(timeline))

  await open()
  await app.page.waitForSelector(lane)
  await openDialog('Compositions verwalten')
  await app.page.locator('[role=dialog] li button::-p-text(Vorspann)').click()
  // Two are the film and its sound, so the inner timeline is open and no longer the main one with
  // its single clip.
  await vi.waitFor(async () => expect(await clipCount()).toBe(2))
  await app.page.locator(`${lane}`).click()
  await pressKeys(app.page, 'Control+KeyD')
  // A change inside the composition, so that it is written back from the edited state and not just
  // passed through.
  await vi.waitFor(async () => expect(await clipCount()).toBeGreaterThan(2))
  await app.page.locator('[title="Composition wechseln"]').click()
  await app.page.locator('[role^=menuitem]::-p-text(Main Composition)').click()
  // Back outside, the nested clip stands alone again: what was duplicated inside has not spilled
  // over.
  await vi.waitFor(async () => expect(await clipCount()).toBe(1))
  await save()
  // Saved, loaded and saved once more: a part that is lost in loading would be missing from the
  // second file.
  await reloadSaved(app.page)
  await vi.waitFor(async () => expect(await clipCount()).toBe(1))
  await save()
  // Each look inside is at the picture that is seen by then.
  for (const time of ['00:00:00:01', '00:00:00:02']) {
    // The playhead goes one frame further on each round, so the expected time is 1 frame and then
    // 2. This also needs the way back to the main timeline to leave the playhead where it was.
    await pressKeys(app.page, 'ArrowRight')
    await app.page.locator(lane).click({ count: 2 })
    await vi.waitFor(async () => expect(await clipCount()).toBeGreaterThan(2))
    expect(await app.page.$eval('[title*="Click to cycle"]', (shown) => shown.textContent)).toBe(time)
    await app.page.locator('[title="Composition wechseln"]').click()
    await app.page.locator('[role^=menuitem]::-p-text(Main Composition)').click()
    await vi.waitFor(async () => expect(await clipCount()).toBe(1))
  }

  // The project holds one composition at this point, and it is read from the file of the second
  // save.
  const [kept] = compositions()
  const clips = kept!.tracks.flatMap((inner) => inner.clips)
  expect(clips.length).toBeGreaterThan(2)
  // The duplicate has added to the clips, so the two originals are looked for by id among the
  // others. Both must still carry all that was put on them.
  expect(clips).toContainEqual(expect.objectContaining({ id: rich.id, ...pick(rich) }))
  expect(clips).toContainEqual(expect.objectContaining({ id: 'sound', type: 'audio', audio: rich.audio }))
})

/**
 * The parts of a clip that must come through unchanged. It is declared below its first use, which
 * works because the test body runs after the whole module has been evaluated.
 */
const pick = ({ effectInstances, bezierMasks, audio, mediaId }: Partial<TimelineClip>) => ({
  effectInstances,
  bezierMasks,
  audio,
  mediaId,
})

test('compositions are made, renamed, shown as a source, dissolved and deleted', async () => {
  const { page } = app
  await openDialog('Compositions verwalten')
  await page.locator('[placeholder="Neue Komposition…"]').fill('Abspann')
  await page.keyboard.press('Enter')
  const row = '[role=dialog] li button::-p-text(Abspann)'
  await page.locator(row).click({ count: 2 })
  await page.locator('[aria-label="Name der Komposition"]').fill('Ende')
  await page.keyboard.press('Enter')
  const names = () =>
    page.$$eval('[role=dialog] li button > span:nth-child(2)', (spans) => spans.map((s) => s.textContent))
  // The order counts as well: the main composition stands first and the new one last, so the third
  // entry below is "Ende".
  await vi.waitFor(async () => expect(await names()).toEqual(['Main Composition', 'Vorspann', 'Ende']))

  await page.hover('[role=dialog] li:nth-child(3)')
  await page.locator('[role=dialog] li:nth-child(3) [title="Komposition löschen"]').click()
  // Deletion takes effect at once, without a question in between.
  await vi.waitFor(async () => expect(await names()).toEqual(['Main Composition', 'Vorspann']))
  await page.hover('[role=dialog] li:nth-child(2)')
  await page.locator('[title="Als Quelle über der Timeline öffnen"]').click()
  await page.waitForSelector('[aria-label="Quelle: Vorspann"]')
  await page.locator('[title="In übergeordnete Timeline auflösen"]').click()
  // All is done already: nothing is lost by a press beside it.
  await page.mouse.click(5, 400)
  await page.waitForSelector('[role=dialog]', { hidden: true })
  await page.locator('[title="Quelle schließen"]').click()
  // The main timeline had a single nested clip before. More than one shows that the inner clips
  // have taken its place.
  await vi.waitFor(async () => expect(await clipCount()).toBeGreaterThan(1))
})

test('the frame has a picture behind the clips', async () => {
  const picture = join(folder, 'Himmel 1.png')
  // One frame of plain blue, 64 pixels wide: both the colour and the width are looked for further
  // down.
  ffmpeg('-f', 'lavfi', '-i', 'color=c=blue:s=64x36', '-frames:v', '1', picture)
  const { page } = app
  await openDialog('Canvas-Einstellungen')
  // The choice is laid ready before the click that asks for it.
  app.chooseFiles([picture])
  await page.locator('[title="Bild auswählen"]').click()
  await page.waitForSelector('[role=dialog] img[alt=Hintergrundbild]')
  await page.focus('[role=dialog] [aria-label=Unschärfe]')
  await page.keyboard.press('ArrowRight')
  // One step of the slider is enough for a blur style to appear on the picture.
  const blurred = await page.waitForSelector('[role=dialog] [style*=blur]')
  // How much wider the blurred picture is drawn than the box around it: 1.05 would be 5 percent
  // over. A slight blur may enlarge it just a little.
  const grown = await blurred!.evaluate(
    (image) => image.getBoundingClientRect().width / image.parentElement!.clientWidth,
  )
  expect(grown).toBeLessThan(1.05)
  // The End key takes the slider to its highest value, where the soft edge is widest.
  await page.keyboard.press('End')
  await page.waitForSelector('[role=dialog] [style*=blur]')
  const shown = join(folder, 'Vorschau.png')
  await (await page.$('[role=dialog] :has(> [style*=blur])'))!.screenshot({ path: shown as `${string}.png` })
  // Cuts one pixel out, in the middle of the width and two rows below the top, and puts it out as
  // three raw bytes for red, green and blue. Index 2 is therefore the blue one, which would be low
  // if the edge had faded there.
  const edge = ['-vf', 'crop=1:1:iw/2:2', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  // As in the film, most of its soft edge lies beside the frame.
  expect(ffmpeg('-i', shown, ...edge)[2]).toBeGreaterThan(200)
  await page.mouse.click(5, 400)
  await page.waitForSelector('[role=dialog]', { hidden: true })
  await save()
  // The pattern allows no space in the name, so "Himmel 1.png" can't have kept its own. The %2F
  // are the slashes of the path, encoded inside the address.
  expect(saved().canvasSettings).toMatchObject({
    // A copy of its own, which goes along wherever the project goes.
    backgroundImage: expect.stringMatching(/%2FTestfilm%2Fassets%2Fmedia%2Fimages%2F[\w-]+\.png$/),
    width: 1920,
  })
  // The natural width is 0 until a picture has loaded, so 64 proves that the copy can really be
  // read in the preview.
  await vi.waitFor(async () =>
    expect(
      await page.$eval(
        '[data-preview-container] img[alt="Das Hintergrundbild"]',
        (img) => (img as HTMLImageElement).naturalWidth,
      ),
    ).toBe(64),
  )
})
