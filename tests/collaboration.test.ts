/*
 * Drives two copies of the application, Ada's and Ben's, through their windows and checks that
 * what one does reaches the other. The first test saves a project in Ada's folder, copies it on
 * disk to Ben's and then joins both in a session. The second test goes on with the same two
 * running applications, which it finds in the shared list, so it depends on the first having run.
 * It kills both, starts them on the same folders and lets them meet again.
 */
import { cpSync, existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, importFilm, makeFilm, prepareChain, pressKeys, testFolder } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('collaboration')
/**
 * Filled by start in the order of the calls. The second test relies on Ada's application being
 * first and Ben's second.
 */
const apps: RunningApp[] = []
prepareChain(() => {
  apps.length = 0
})
afterAll(async () => {
  for (const app of apps) await app.stop()
})

const start = async (name: string) => {
  // The folders follow from the name alone, so starting a name again finds what its earlier run
  // saved.
  const app = await startApp({ devPage: 'editor-window', ...foldersIn(join(folder, name)) })
  apps.push(app)
  return app
}
const inDialog = (text: string) => `::-p-xpath(//*[@role="dialog"]//button[normalize-space(.)="${text}"])`
const openDialog = async (page: Page, name: string) => {
  await click(page, 'button[title="Einstellungen"]')
  await page.locator('[role=menu] ::-p-text(Gemeinsam bearbeiten)').click()
  await page.locator('[role=dialog] input').fill(name)
}
const clipCount = (page: Page) =>
  page.$$eval('[data-track-type=video] [data-clip-id]', (clips) => clips.length)
const cutAt = async (page: Page, time: string) => {
  await pressKeys(page, 'Control+Shift+KeyA')
  await page.locator('button[title^="Timecode"]').click({ count: 2 })
  await page.waitForSelector('input[title^="Type timecode"]')
  await page.keyboard.type(time)
  await page.keyboard.press('Enter')
  await pressKeys(page, 'Control+KeyK')
}

/** Ada begins a session, and Ben takes part in it. */
async function meet(ada: Page, ben: Page) {
  await openDialog(ada, 'Ada')
  await click(ada, inDialog('Sitzung für dieses Projekt starten'))
  await ada.locator('[role=dialog] ::-p-text(Zum Bearbeiten)').wait()
  // A page may read the clipboard only while it has the focus, so Ada's window comes to the front
  // before readText.
  await ada.bringToFront()
  await ada.locator('::-p-xpath(//*[@role="dialog"]//button[normalize-space(.)="Kopieren"])').click()
  const address = await ada.evaluate(() => navigator.clipboard.readText())
  expect(address).toMatch(/^ws:\/\/[\d.]+:\d+\/\S+$/)

  await openDialog(ben, 'Ben')
  await ben.locator('[role=dialog] input[placeholder="ws://…"]').fill(address)
  await click(ben, inDialog('Beitreten'))
  // Each side waits for the other's name, so no dialog closes before both know of each other.
  await ben.locator('[role=dialog] ::-p-text(Ada)').wait()
  await ada.locator('[role=dialog] ::-p-text(Ben)').wait()
  for (const page of [ada, ben]) await page.keyboard.press('Escape')
  await ada.waitForSelector('[role=dialog]', { hidden: true })
}

test('two people work on one film: a cut of one is there for the other, each undoes the own', async () => {
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 8)
  const ada = await start('ada')
  await (await importFilm(ada, film)).click()
  await ada.page.waitForSelector('[data-preview-container] video')
  // The copy for Ben is taken from disk, so the save has to be finished first.
  await pressKeys(ada.page, 'Control+KeyS')
  await ada.page.waitForSelector('[role=status][title^="Gespeichert um"]')

  const ben = await start('ben')
  const copy = join(ben.projectsRoot, 'Von Ada')
  // Ada's application still works in this folder: what is there only for a moment may go while it is copied.
  await vi.waitFor(() =>
    cpSync(join(ada.projectsRoot, 'Testfilm'), copy, {
      recursive: true,
      // The pattern is tested against the whole path, and a folder that matches is left out with
      // all it holds.
      filter: (path) => !/lock|unsaved|\.tmp/.test(path),
    }),
  )
  await ben.page.waitForSelector('text/Noch keine Medien')
  // The path is put into the page's storage before the reload, so that the page starts with the
  // copied project.
  await ben.page.evaluate((path) => localStorage.setItem('dev_editor_project', path), copy)
  await ben.page.reload()
  await ben.page.waitForSelector('[data-track-type=video] [data-clip-id]')

  await meet(ada.page, ben.page)
  await cutAt(ada.page, '3')
  await expect.poll(() => clipCount(ben.page), { timeout: PATIENCE, interval: 10 }).toBe(2)

  // Ben has made no change himself, so his undo must leave Ada's cut alone. Only her own undo
  // brings both back to one clip.
  await pressKeys(ben.page, 'Control+KeyZ')
  expect(await clipCount(ada.page)).toBe(2)
  await pressKeys(ada.page, 'Control+KeyZ')
  await expect.poll(() => clipCount(ben.page), { timeout: PATIENCE }).toBe(1)
})

test('one hears the sounds that the other adds, and what was cut while both had broken down comes along', async () => {
  const [ada, ben] = apps as [RunningApp, RunningApp]
  await click(ada.page, '::-p-xpath(//nav//button[span[normalize-space(.)="Sounds"]])')
  await click(ada.page, '[aria-label="Whoosh zur Timeline hinzufügen"]')
  const sound = join(ben.projectsRoot, 'Von Ada/assets/media/audio/sfx_whoosh.wav')
  // The sound file itself has to arrive in Ben's folder, not just its clip in the timeline.
  await expect.poll(() => existsSync(sound), { timeout: PATIENCE }).toBe(true)
  await pressKeys(ada.page, 'Control+KeyS')
  await ada.page.waitForSelector('[role=status][title^="Gespeichert um"]')

  await ada.crash()
  // Ben cuts only after he has noticed the loss, so this cut is made without a connection.
  await ben.page.locator('text/Die Verbindung ist weg').wait()
  await cutAt(ben.page, '5')
  expect(await clipCount(ben.page)).toBe(2)
  await pressKeys(ben.page, 'Control+KeyS')
  await ben.page.waitForSelector('[role=status][title^="Gespeichert um"]')
  await ben.crash()
  // Both have crashed and are dropped here, otherwise afterAll would try to stop them too.
  apps.length = 0
  const again = [await start('ada'), await start('ben')]
  for (const { page } of again) await page.waitForSelector('[data-track-type=video] [data-clip-id]')
  await meet(again[0]!.page, again[1]!.page)
  // Ada saved one clip and Ben two. Her count can only rise to two if his cut reaches her through
  // the new session.
  await expect.poll(() => clipCount(again[0]!.page), { timeout: PATIENCE }).toBe(2)
  expect(await clipCount(again[1]!.page)).toBe(2)
})
