import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { button, ffmpeg, ffprobe, makeFilm, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('export')
const source = join(folder, 'Strand.mp4')
const opened = join(folder, 'opened.txt')
let app: RunningApp
let page: Page

const probe = (file: string, entries: string) => ffprobe(file, entries, '-count_frames').split('\n')
/**
 * The one locator serves both for clicking and for waiting until an export is done, which is why
 * it may take 200 seconds.
 */
const inDialog = (text: string) => page.locator(`[role=dialog] ::-p-text(${text})`).setTimeout(200_000)
/** Presses the dialog's button and gives the film a name in the test's folder. */
const startExport = async (name: string) => {
  const film = join(folder, name)
  // The answer is laid ready before the click, because the click is what asks for a file. The
  // function returns while the export still runs, so callers wait for a text of the dialog before
  // they read the film.
  app.chooseFiles([film])
  await page.locator('[role=dialog] button:last-child::-p-text(Exportieren)').click()
  return film
}

/** A film of ten seconds with a title in its first three. */
async function makeProject(film: string) {
  // This function runs inside the page, so it can use its argument and the page's globals but no
  // constant of this module.
  const path = localStorage.getItem('dev_editor_project')!
  const asset = await desktopApi!.assetAPI.import(path, film, 'copy')
  if (!asset.success) throw new Error(asset.error)
  const clip = { id: 'c1', type: 'video', title: 'Strand', mediaId: asset.uuid, start: 0, duration: 10 }
  // Code may look at the timeline that it lies in.
  const contentExpression = 'comp("comp-main").numLayers === 2 ? "Am Meer" : ""'
  // The expression gives the same words as the text only if it counts two layers, and an empty
  // string otherwise. The captions test would then miss "Am Meer".
  const props = { text: 'Am Meer', fontSize: 120, contentExpression }
  const title = { id: 'c2', type: 'text', start: 0, duration: 3, props }
  // The track listed first lies in front, so the title has to come before the film.
  const tracks = [
    { id: 't2', name: 'Text', type: 'text', clips: [title] },
    { id: 't1', name: 'Main Track', type: 'video', clips: [clip] },
  ]
  await desktopApi!.timelineAPI.save(path, { tracks, projectDuration: 10 } as never)
}

prepareTests(async () => {
  const recorded = join(folder, 'recorded.mp4')
  makeFilm(recorded, 10, { size: '1280x720', hasSound: true })
  // Cameras write down what their clock says.
  ffmpeg('-i', recorded, '-c', 'copy', '-timecode', '14:22:10:00', source)
  // The desktop's way to open a file writes down what it was asked for.
  mkdirSync(join(folder, 'bin'))
  // The script appends its first argument as a line of its own, so two openings leave two lines.
  // It needs the mode 755 to be found as a command.
  writeFileSync(join(folder, 'bin/xdg-open'), `#!/bin/sh\necho "$1" >> '${opened}'\n`, { mode: 0o755 })
  app = await startApp({
    devPage: 'editor-window',
    env: { PATH: join(folder, 'bin') + delimiter + process.env.PATH },
  })
  page = app.page
  await page.waitForSelector('text/Noch keine Medien')
  await page.evaluate(makeProject, source)
  // The timeline was saved behind the back of the page that is already open; only a fresh load
  // reads it.
  await page.reload()
  await page.waitForSelector('text/×1')
})

test('who gives up the choice of a file is back at the button that asked for it', async () => {
  await pressKeys(page, 'Control+KeyE')
  await page.locator('[role=dialog] button:last-child::-p-text(Exportieren)').click()
  // No file was laid ready here, so a real choice opens in a frame of its own.
  const choice = await page.waitForFrame((frame) => frame.url().includes('dialog.html'))
  // Escape goes to whatever has the focus. Pressed before the input has it, the key could close
  // the export dialog instead.
  await choice.waitForSelector('input:focus')
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role=dialog] button:focus::-p-text(Exportieren)')
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role=dialog]', { hidden: true })
})

test('a film for somebody who takes 25 pictures a second is still one when its export is opened again', async () => {
  // The first round finds 30 and picks 25, the second finds 25 and picks 30 again. That proves the
  // memory and also restores the rate on which later tests rely: 10 seconds at 30 are the 300
  // frames they expect.
  for (const [rate, next] of [
    ['30 fps', '25 fps'],
    ['25 fps', '30 fps'],
  ]) {
    await pressKeys(page, 'Control+KeyE')
    await page.waitForSelector(`[role=dialog] [aria-checked=true]::-p-text(${rate})`)
    await page.click(`[role=dialog] ${button(next!)}`)
    // The dialog is left without an export, so the choice itself must have been kept.
    await page.keyboard.press('Escape')
    await page.waitForSelector('[role=dialog]', { hidden: true })
  }
})

test('a film leaves the editor with the chosen size and rate, its captions beside it', async () => {
  await pressKeys(page, 'Control+KeyE')
  await inDialog('Untertitel als SRT-Datei').click()
  const film = await startExport('Film.mp4')
  await inDialog('Video exportiert').wait()
  expect(await page.$('::-p-text(bitte prüfen)')).toBeNull()
  // The first line is the video stream. The source has 1280 × 720, so this size can not simply
  // have been taken over from the footage.
  expect(probe(film, 'stream=codec_name,width,height,nb_read_frames')[0]).toBe('h264,1920,1080,300')
  expect(probe(film, 'stream=codec_name,sample_rate')).toContain('aac,48000')
  expect(readFileSync(join(folder, 'Film.srt'), 'utf8')).toBe('1\n00:00:00,000 --> 00:00:03,000\nAm Meer\n\n')
  await inDialog('Datei öffnen').click()
  await inDialog('Ordner öffnen').click()
  // The opener runs as a process of its own, so its file may come late or hold one line at first.
  // Sorting makes the order of the two openings irrelevant; the folder is the beginning of the
  // film's path and therefore comes first.
  await expect
    .poll(() => existsSync(opened) && readFileSync(opened, 'utf8').trim().split('\n').sort())
    .toEqual([folder, film])
  await pressKeys(page, 'Control+KeyA')
  // All of the dialog is marked, and nothing behind it.
  const markedAround = () => {
    // The common ancestor is the smallest node around the whole selection, and querySelector looks
    // only below it. So the first answer says that the dialog is inside, the second that no clip
    // of the timeline is.
    const { commonAncestorContainer: part } = getSelection()!.getRangeAt(0)
    return ['[role=dialog]', '[data-clip-id]'].map((inner) => (part as Element).querySelector(inner) !== null)
  }
  expect(await page.evaluate(markedAround)).toEqual([true, false])
  await inDialog('Schließen').click()
})

test('a GIF, a film, captions, a template and a timeline, one after another, are what the dialog said', async () => {
  const choose = (label: string) => page.locator(`[role=dialog] ${button(label)}`).click()
  const chosen = () =>
    page.$$eval('[role=dialog] [role=radio][aria-checked=true]', (all) =>
      all.map(({ textContent }) => textContent).join(' '),
    )
  const exportAs = async (name: string, ...labels: string[]) => {
    await pressKeys(page, 'Control+KeyE')
    for (const label of labels) await choose(label)
    // The choices are read before the export starts, as the form gives way to the progress and the
    // details.
    const said = await chosen()
    const file = await startExport(name)
    await inDialog('Export-Details').wait()
    await inDialog('Schließen').click()
    return [said, file] as const
  }
  const [small, gif] = await exportAs('Nach.gif', 'Animiertes GIF')
  expect(small).toContain('640 × 360')
  expect(probe(gif, 'stream=width,height')[0]).toBe('640,360')

  const [large, film] = await exportAs('Nach.mp4', 'MP4')
  expect(large).toContain('1920 × 1080')
  expect(probe(film, 'stream=width,height,nb_read_frames')[0]).toBe('1920,1080,300')

  // Nobody is asked about television.
  const [, spoken] = await exportAs('Untertitel.mp4', 'Untertitel im Video, zum Einschalten')
  // Only the captions are chosen here; the format is still the MP4 of the export before. Moving
  // this step behind another format would break it.
  expect(probe(spoken, 'stream=codec_name')).toContain('mov_text')

  const [, template] = await exportAs('Vorlage.mogrt', 'MOGRT')
  // A template is a zip archive, and those begin with the letters PK.
  expect(readFileSync(template).subarray(0, 2).toString()).toBe('PK')

  const [, timeline] = await exportAs('Schnitt.fcpxml', 'Social vertikal', 'FCP XML')
  // The upright preset was clicked just before, yet a timeline keeps the 1920 × 1080 of the
  // project.
  expect(readFileSync(timeline, 'utf8')).toContain('frameDuration="1/30s" width="1920" height="1080"')
})

test('a list for other editing programs names the pictures by the clock of their camera', async () => {
  await pressKeys(page, 'Control+KeyE')
  await page.locator(`[role=dialog] ${button('EDL')}`).click()
  const list = await startExport('Schnitt.edl')
  // The source runs from 14:22:10:00 to ten seconds later, followed by its place in the film,
  // which counts from 00. Until the file exists the poll yields false, which does not match and is
  // tried again.
  await expect
    .poll(() => existsSync(list) && readFileSync(list, 'utf8'))
    .toMatch(/14:22:10:00 14:22:20:00 00:/)
  await inDialog('Schließen').click()
})

test('a picture of the timeline has its titles', async () => {
  const picture = join(folder, 'Bild.png')
  app.chooseFiles([picture])
  await pressKeys(page, 'Shift+KeyE')
  const told = await page.waitForSelector('text/Einzelbild')
  expect(await told!.evaluate((toast) => toast.textContent)).toContain('gespeichert')
  expect(probe(picture, 'stream=codec_name,width,height')).toEqual(['png,1920,1080'])
  // A crop without a position takes the middle, here 600 × 100 = 60,000 pixels of three bytes
  // each. That is why the search below steps by 3, and a sum above 750 of at most 765 is nearly
  // pure white.
  const middle = ['-vf', 'crop=600:100', '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-']
  const pixels = ffmpeg('-i', picture, ...middle)
  const isWhite = (at: number) => pixels[at]! + pixels[at + 1]! + pixels[at + 2]! > 750
  expect(Array.from({ length: 60_000 }, (_, i) => i * 3).some(isWhite)).toBe(true)
})

test('a stopped export leads back to the form, and leaves no film', async () => {
  await pressKeys(page, 'Control+KeyE')
  const film = join(folder, 'Halb.mp4')
  app.chooseFiles([film])
  // Enter starts it from the name's field, but not while it only takes a composed word.
  const name = (await page.waitForSelector('[role=dialog] input'))!
  await name.focus()
  // The made-up key press says that a word is still being composed. A started export would disable
  // the field, and the 100 ms give it time to do so.
  const isFormLeft = await name.evaluate(async (field) => {
    const key = { key: 'Enter', bubbles: true, cancelable: true, isComposing: true }
    field.dispatchEvent(new KeyboardEvent('keydown', key))
    await new Promise((resolve) => setTimeout(resolve, 100))
    return field.disabled
  })
  expect(isFormLeft).toBe(false)
  await page.keyboard.press('Enter')
  // Stopping only after pictures are being taken makes sure that there is work under way to undo.
  await inDialog('Bilder werden aufgenommen').wait()
  await inDialog('Export abbrechen').click()
  await page.waitForSelector('[role=dialog] button:last-child:not([disabled])::-p-text(Exportieren)')
  // Stopping is a wish and not a failure, so no alert may appear.
  expect(await page.$('[role=alert]')).toBeNull()
  expect(existsSync(film)).toBe(false)
})

test('a saved project is exported without its window, as a film or as sound alone', async () => {
  const film = join(folder, 'Vorschau.mp4')
  const sound = join(folder, 'Ton.wav')
  const answers = await page.evaluate(
    async (film, sound) => [
      await desktopApi!.exportAPI.preview(null, film),
      await desktopApi!.exportAPI.audio(null, sound),
    ],
    film,
    sound,
  )
  expect(answers).toMatchObject([{ success: true }, { success: true }])
  expect(probe(film, 'stream=codec_name,width,height,nb_read_frames')[0]).toBe('h264,1280,720,300')
  expect(probe(sound, 'stream=codec_name,duration')).toEqual(['pcm_s24le,10.000000'])
})

test('a film that can not be whole is no success', async () => {
  const projectPath = await page.evaluate(() => localStorage.getItem('dev_editor_project')!)
  // The import copied the footage into the project, so it is these copies that must go. Nothing
  // that needs them can run afterwards.
  for (const file of readdirSync(projectPath, { recursive: true, encoding: 'utf8' }))
    if (file.endsWith('.mp4')) rmSync(join(projectPath, file))
  // The stopped export has left its dialog open.
  if (!(await page.$('[role=dialog]'))) await pressKeys(page, 'Control+KeyE')
  const film = await startExport('Leer.mp4')
  await inDialog('Export fehlgeschlagen').wait()
  expect(await page.$('::-p-text(Video exportiert!)')).toBeNull()
  expect(existsSync(film)).toBe(false)
})
