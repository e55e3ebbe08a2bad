/*
 * Takes one project through mishaps and everyday work: a crash with unsaved edits, a film that was
 * moved, changed shortcuts, and exports onto files that exist. The setup imports a film and saves,
 * and the tests then build on each other's state in that project. Saving by itself is switched off
 * in the first test, so later steps save by key. Whenever the app is stopped or crashes, it is
 * started again on the same folders, and what was kept on disk is checked through the new window
 * or in the project's files.
 */
import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import {
  button,
  click,
  foldersIn,
  importFilm,
  makeFilm,
  prepareTests,
  pressKeys,
  reloadSaved,
  testFolder,
  timelineFileIn,
} from './helpers'

const folder = testFolder('care')
const folders = foldersIn(folder)
const project = join(folders.projectsRoot, 'Testfilm')
let app: RunningApp
let page: Page

/**
 * Replaces both shared variables. The page of a stopped app is of no more use, so helpers read the
 * variable when they are called and elements found before a restart mustn't be used after it.
 */
const start = async () => {
  app = await startApp({ ...folders, devPage: 'editor-window' })
  page = app.page
}
const photograph = async (name: string) => {
  if (process.env.PICTURES)
    await page.screenshot({ path: join(process.env.PICTURES, `${name}.png`) as `${string}.png` })
}
const openFromMenu = async (label: string) => {
  await click(page, 'button[title="Einstellungen"]')
  await click(page, `::-p-xpath(//*[@role="menuitem"][contains(., "${label}")])`)
  await page.waitForSelector('[role=dialog]')
}
const plays = () =>
  page.waitForFunction(() => {
    // A readyState of 2 means that the picture at the current position is decoded. This shows that
    // the file can be read, not that playback is running.
    const video = document.querySelector<HTMLVideoElement>('[data-preview-container] video')
    return video && video.readyState >= 2 && !video.error
  })

prepareTests(async () => {
  mkdirSync(folders.projectsRoot, { recursive: true })
  makeFilm(join(folder, 'Strand.mp4'), 6)
  await start()
  await (await importFilm(app, join(folder, 'Strand.mp4'))).click()
  await page.waitForSelector('[data-preview-container] video')
  await pressKeys(page, 'Control+KeyS')
  await vi.waitFor(() => expect(readFileSync(timelineFileIn(folder), 'utf8')).toContain('Strand'), 20_000)
})
// The app is undefined if the setup failed before it started, and an error while stopping must not
// fail tests that are already done.
afterAll(() => app?.stop().catch(() => {}))

const openTab = (label: string) => click(page, `nav[aria-label="Medienquellen"] ::-p-text(${label})`)
const SPOKEN = 'textarea[aria-label="Text"]'

test('ten edits that a kill left unsaved are offered and there again, and so is a text that was being written', async () => {
  // Without this the edits could be saved before the crash, and nothing would be left to offer.
  // The reload lets the editor read the setting.
  await page.evaluate(() =>
    localStorage.setItem('editor_settings', JSON.stringify({ general: { autoSave: false } })),
  )
  await reloadSaved(page)
  await plays()
  // What is chosen would get the marks.
  await pressKeys(page, 'Control+Shift+KeyA')
  // The step to the right gives each mark a place of its own. Twenty keys are pressed, but ten
  // entries are expected below: moving doesn't count as an edit.
  for (let i = 0; i < 10; i++) {
    await page.keyboard.press('ArrowRight')
    await page.keyboard.press('KeyM')
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  await openTab('Stimmen')
  await click(page, SPOKEN)
  await page.keyboard.type('Anna: Hallo')
  const unsaved = () =>
    JSON.parse(readFileSync(join(project, 'timeline/unsaved.json'), 'utf8')).entries.length
  // The crash has to wait until the tenth entry is on disk. Reading may fail before the file
  // exists, and poll then simply tries again.
  await expect.poll(unsaved).toBe(10)
  await app.crash()

  await start()
  const prompt = (await page.waitForSelector('::-p-text(Nicht gespeicherte Schritte)'))!
  // textContent joins the term and its value without a space, so “Schritte” and 10 read as one
  // word.
  expect(await prompt.evaluate((element) => element.closest('dl')!.textContent)).toContain('Schritte10')
  await photograph('recovery')
  // Enter goes to whatever has the focus, so it is pressed once the button for restoring has it.
  await page.waitForFunction(() => document.activeElement?.textContent === 'Wiederherstellen')
  await page.keyboard.press('Enter')
  // No save key is pressed after the restart, so ten markers in the timeline file show that
  // restoring also saves.
  const saved = () => JSON.parse(readFileSync(timelineFileIn(folder), 'utf8')).markers?.length
  await expect.poll(saved).toBe(10)
  await page.waitForFunction(() => !document.querySelector('[role=dialog]'))
  await openTab('Stimmen')
  const spoken = (await page.waitForSelector(SPOKEN))!
  expect(await spoken.evaluate((field) => (field as HTMLTextAreaElement).value)).toBe('Anna: Hallo')
  await openTab('Medien')
})

test('a film that was moved away is found, linked again, and plays after the next start', async () => {
  const index = () => JSON.parse(readFileSync(join(project, 'assets/index.json'), 'utf8')).assets
  const [record] = Object.values<{ local_path: string }>(index())
  const elsewhere = join(folder, 'Neuer Ort.mp4')
  // One move does two things: the path in the index leads nowhere, and the same film now lies
  // outside the project as its replacement.
  renameSync(join(project, record!.local_path), elsewhere)
  await reloadSaved(page)
  await page.waitForSelector('::-p-text(Die Datei „Strand.mp4“ fehlt)')
  await page.waitForSelector('[data-clip-id][data-missing]')
  await click(page, button('Neu verknüpfen'))
  await page.waitForSelector('[role=dialog] li::-p-text(Strand.mp4)')
  await photograph('relink')
  // The answer to the file dialog is laid ready before the click that asks for it.
  app.chooseFiles([elsewhere])
  await click(page, '[role=dialog] button[title="Ersatzdatei suchen"]')
  await click(page, '::-p-text(Alle verknüpfen (1))')
  // “external” means that the film is used from where it lies and wasn't copied back into the
  // project.
  await expect.poll(() => Object.values<{ storage: string }>(index())[0]!.storage).toBe('external')
  await page.waitForFunction(() => !document.querySelector('[data-clip-id][data-missing]'))
  // Nothing saves by itself here, and what is learned of the film after a save needs another one.
  const isSaved = async () => {
    if (await page.$('[role=status][title^="Gespeichert um"]')) return true
    await pressKeys(page, 'Control+KeyS')
    return false
  }
  // A round without the saved status presses the key again and returns false, which makes poll go
  // on. The interval leaves half a second for a save to show.
  await expect.poll(isSaved, { interval: 500 }).toBe(true)
  // Playing after a restart shows that the new link was stored and didn't just hold in the open
  // window.
  await app.stop()
  await start()
  await plays()

  // Who takes another file for one that is there is not told that it is missing.
  await page.click('[data-media-id]', { button: 'right' })
  await click(page, '[role^=menuitem]::-p-text(Medien neu verknüpfen)')
  await page.waitForSelector('[role=dialog] li::-p-text(Strand.mp4)')
  expect(await page.$('[role=dialog] li .text-error')).toBeNull()
  await page.keyboard.press('Escape')

  await openFromMenu('Projekt-Manager')
  await page.waitForSelector('::-p-text(Externe Dateien)')
  await photograph('manager')
  await click(page, button('Medien zusammenführen'))
  await page.waitForSelector('::-p-text(1 Datei zusammengeführt.)')
  // Deleting the outside file must wait for the message that it was merged, as it is the film in
  // use until then. If the film still plays after the restart, the project has a copy of its own.
  rmSync(elsewhere)
  await app.stop()
  await start()
  await plays()
})

test('markers, notes and keys are where people look for them', async () => {
  await click(page, '[role=tab][title=Projekt]')
  await pressKeys(page, 'KeyM')
  await click(page, 'button[aria-label^="Name der Marke"]')
  // The name is typed in two halves around a save. “Torte” comes out in one piece if saving leaves
  // the focus and the cursor in the field.
  await page.keyboard.type('Tor')
  // Whoever saves goes on writing.
  await pressKeys(page, 'Control+KeyS')
  await page.keyboard.type('te')
  await page.keyboard.press('Enter')
  await page.waitForSelector('[aria-label="Name der Marke: Torte"]')
  await page.type('textarea[placeholder^="Notizen zum Projekt"]', 'Zwei Wörter')
  await page.waitForSelector('::-p-text(2 Wörter)')
  await photograph('project')
  await openFromMenu('Tastatur-Shortcuts')
  await photograph('shortcuts')
  // Each category begins at its top, however far the last one was scrolled.
  await click(page, `[role=dialog] button::-p-text(Timeline)`)
  // Scrolled to its end first, or a position of 0 in the next list would prove nothing.
  await page.$eval('ul[aria-label="Timeline"]', (list) => list.scrollTo(0, list.scrollHeight))
  await click(page, `[role=dialog] button::-p-text(Wiedergabe)`)
  expect(await page.$eval('ul[aria-label="Wiedergabe"]', ({ scrollTop }) => scrollTop)).toBe(0)
  // A key of the drawn keyboard leads to its command, whatever was searched before.
  await page.type('[role=dialog] input[placeholder^="Tastenkürzel"]', 'Schnitt')
  await click(page, button('Tastatur'))
  await click(page, `[role=dialog] button::-p-text(Wiedergabe / Pause)`)
  await page.waitForSelector('ul[aria-label="Wiedergabe"]')
  await click(page, `[role=dialog] button::-p-text(Datei)`)
  // Saving gets another key, which is taken already.
  await click(page, '[aria-label="Speichern: Strg+S"]')
  await pressKeys(page, 'Control+KeyE')
  await click(page, button('Bestätigen'))
  await page.waitForSelector('::-p-text(Zugewiesen an: Exportieren…)')
  // Replacing takes the key from the export, which is then left with none: its title in the header
  // loses the bracket. Saving now listens to Ctrl+E, so a later test here can't count on Ctrl+S.
  await click(page, button('Ersetzen'))
  await page.waitForSelector('[aria-label="Exportieren…: keine Taste"]')
  await click(page, '[role=dialog] [aria-label="Schließen"]')
  await page.waitForSelector('header [title="Speichern (Strg+E)"]')
  await page.waitForSelector('header [title="Exportieren"]')
  await openFromMenu('Suchen & Ersetzen')
  await photograph('find')
  // This point lies beside the dialog. With nothing filled in, a press there closes it.
  await page.mouse.click(5, 400)
  await page.waitForSelector('[role=dialog]', { hidden: true })
  // A press beside it doesn't cost what was filled in.
  await openFromMenu('Suchen & Ersetzen')
  await page.type('[role=dialog] [type=text]', 'Kaffee')
  await page.mouse.click(5, 400)
  // That nothing happens can't be waited for, so the dialog gets 300 ms in which it could have
  // closed.
  await new Promise((done) => setTimeout(done, 300))
  expect(await page.$('[role=dialog]')).not.toBeNull()
  await page.type('[role=dialog] [type=search]', 'Strand')
  await page.waitForSelector('[role=dialog] li ::-p-text([title] Strand.mp4)')
  await click(page, button('Alle ersetzen (1)'))
  await page.waitForSelector('[role=dialog] [role=status] ::-p-text(Ersetzt in: 1 Clip)')
  await page.keyboard.press('Escape')
  await pressKeys(page, 'Control+KeyZ')
})

test('the question whether a file may be replaced goes with another choice', async () => {
  const lists = ['Anna.csv', 'Ben.csv'].map((name) => join(folder, name))
  // The old content serves as a mark: a file that no longer reads “alt” was replaced.
  for (const path of lists) writeFileSync(path, 'alt')
  await pressKeys(page, 'KeyM')
  await click(page, '[role=tab][title=Projekt]')
  await click(page, button('Als CSV exportieren'))
  // The file dialog is a frame of its own. Its elements are found through the frame, while the
  // keyboard belongs to the page and types wherever the focus is.
  const dialog = await page.waitForFrame((frame) => frame.url().includes('dialog.html'))
  // Three clicks select the whole name, so typing replaces it instead of adding to it.
  await dialog.locator('input[aria-label="Dateiname"]').click({ count: 3 })
  await page.keyboard.type(lists[0]!)
  await page.keyboard.press('Enter')
  await dialog.waitForSelector('[role=alert] ::-p-text(Anna.csv)')
  await dialog.locator('::-p-text(Ben.csv)').click()
  await dialog.waitForSelector('[role=alert]', { hidden: true })
  // A slash in the name leads nowhere, and the corrected one is meant here.
  const name = (text: string) =>
    dialog
      .locator('input[aria-label="Dateiname"]')
      .click({ count: 3 })
      .then(() => page.keyboard.type(text))
  // The slash turns the name into a path to “2” in a folder “Ben 1”, which doesn't exist.
  await name('Ben 1/2')
  await page.keyboard.press('Enter')
  await dialog.waitForSelector('::-p-text(Der Ordner kann nicht gelesen werden)')
  // Typed without an ending, the name still raises the question about Anna.csv, so the ending is
  // added before the dialog looks for the file.
  await name('Anna')
  await dialog.locator(button('Speichern')).click()
  await dialog.waitForSelector('[role=alert] ::-p-text(Anna.csv)')
  // Whoever refuses writes another name at once.
  await page.keyboard.press('Enter')
  await page.keyboard.type('Ben')
  await page.keyboard.press('Enter')
  await dialog.waitForSelector('[role=alert] ::-p-text(Ben.csv)')
  await dialog.locator(button('Ersetzen')).click()
  // Anna.csv was asked about three times and never confirmed, so it keeps its content, while
  // Ben.csv has a new one. The file is written after the click, hence the poll.
  await expect.poll(() => lists.map((path) => readFileSync(path, 'utf8') === 'alt')).toEqual([true, false])
})
