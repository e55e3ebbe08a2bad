import { cpSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, expect, test, vi } from 'vitest'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, importFilm, makeFilm, prepareTests, pressKeys, testFolder } from './helpers'
import { PATIENCE } from './patience'

const folder = testFolder('collaboration')
const apps: RunningApp[] = []
prepareTests(() => {
  apps.length = 0
})
afterAll(async () => {
  for (const app of apps) await app.stop()
})

const start = async (name: string) => {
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

test('two people work on one film: a cut of one is there for the other, each undoes the own', async () => {
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 8)
  const ada = await start('ada')
  await (await importFilm(ada, film)).click()
  await ada.page.waitForSelector('[data-preview-container] video')
  await pressKeys(ada.page, 'Control+KeyS')
  await ada.page.waitForSelector('[role=status][title^="Gespeichert um"]')

  const ben = await start('ben')
  const copy = join(ben.projectsRoot, 'Von Ada')
  // Ada's application still works in this folder: what is there only for a moment may go while it is copied.
  await vi.waitFor(() =>
    cpSync(join(ada.projectsRoot, 'Testfilm'), copy, {
      recursive: true,
      filter: (path) => !/lock|unsaved|\.tmp/.test(path),
    }),
  )
  await ben.page.waitForSelector('text/Noch keine Medien')
  await ben.page.evaluate((path) => localStorage.setItem('dev_editor_project', path), copy)
  await ben.page.reload()
  await ben.page.waitForSelector('[data-track-type=video] [data-clip-id]')

  await openDialog(ada.page, 'Ada')
  await click(ada.page, inDialog('Sitzung für dieses Projekt starten'))
  await ada.page.locator('[role=dialog] ::-p-text(Zum Bearbeiten)').wait()
  await ada.page.bringToFront()
  await ada.page.locator('::-p-xpath(//*[@role="dialog"]//button[normalize-space(.)="Kopieren"])').click()
  const address = await ada.page.evaluate(() => navigator.clipboard.readText())
  expect(address).toMatch(/^ws:\/\/[\d.]+:\d+\/\S+$/)

  await openDialog(ben.page, 'Ben')
  await ben.page.locator('[role=dialog] input[placeholder="ws://…"]').fill(address)
  await click(ben.page, inDialog('Beitreten'))
  await ben.page.locator('[role=dialog] ::-p-text(Ada)').wait()
  await ada.page.locator('[role=dialog] ::-p-text(Ben)').wait()
  for (const { page } of apps) await page.keyboard.press('Escape')
  await ada.page.waitForSelector('[role=dialog]', { hidden: true })

  await ada.page.locator('button[title^="Timecode"]').click({ count: 2 })
  await ada.page.waitForSelector('input[title^="Type timecode"]')
  await ada.page.keyboard.type('3')
  await ada.page.keyboard.press('Enter')
  await pressKeys(ada.page, 'Control+KeyK')
  await expect.poll(() => clipCount(ben.page), { timeout: PATIENCE, interval: 10 }).toBe(2)

  await pressKeys(ben.page, 'Control+KeyZ')
  expect(await clipCount(ada.page)).toBe(2)
  await pressKeys(ada.page, 'Control+KeyZ')
  await expect.poll(() => clipCount(ben.page), { timeout: PATIENCE }).toBe(1)
})
