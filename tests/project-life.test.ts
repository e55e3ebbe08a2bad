/*
 * Follows projects through menu, renaming, copying, a failed save and the dialog for a new one.
 * The tests form a chain on one page: the third needs the copy that the first leaves open, and
 * each has to close its menus and dialogs for the next. Names are checked in the page, through the
 * app's project list and in the saved timeline file.
 */
import { existsSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'puppeteer-core'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { prepareChain } from './helpers'
import { signIn } from './signIn'

let app: RunningApp
let page: Page

prepareChain(async () => {
  app = await startApp()
  page = app.page
  await signIn(page)
})

const choose = async (menu: string, entry: string) => {
  // Compares only the start of an entry's text, so a shortcut shown behind it does no harm. The
  // role around it keeps the bar and the opened menu apart.
  const pick = (within: string, text: string) =>
    page
      .locator(
        `::-p-xpath(//*[@role="${within}"]//*[starts-with(@role,"menuitem")][starts-with(normalize-space(.),"${text}")])`,
      )
      .click()
  await pick('menubar', menu)
  await pick('menu', entry)
}
const rename = async (name: string) => {
  await page.locator('button[title="Projektname bearbeiten"]').click()
  // The keys go to whatever has the focus, so the input has to be there first.
  await page.waitForSelector('input[aria-label="Projektname"]')
  await page.keyboard.type(name)
  await page.keyboard.press('Enter')
}

test('a new project from the menu keeps its name and its copy is a project of its own', async () => {
  await choose('Datei', 'Neues Projekt')
  await page.waitForSelector('[role=dialog] input:focus')
  // Takes the suggested name as it is.
  await page.keyboard.press('Enter')
  await rename('Urlaub')
  // The second name gives undo something to take back: it has to lead to Urlaub, not to the
  // suggested name.
  await rename('Ferien')
  await page.locator('[aria-label^="Rückgängig"], [title^="Rückgängig"]').click()
  await page.waitForSelector('::-p-xpath(//button[@title="Projektname bearbeiten"][.="Urlaub"])')
  await choose('Datei', 'Speichern unter')
  // The save dialog is a frame with a page of its own, so its text is awaited there and not in the
  // main page.
  const dialog = await page.waitForFrame((frame) => frame.url().includes('dialog.html'))
  await dialog.waitForSelector('text/Projekt mit allen Medien speichern unter')
  // Accepts the name that the dialog suggests, which makes the copy Urlaub Kopie.
  await page.keyboard.press('Enter')
  await page.waitForSelector('text/Editor — Urlaub Kopie')
  const names = await page.evaluate(async () =>
    (await desktopApi!.projectAPI.listAll()).projects.map(({ name }) => name).sort(),
  )
  expect(names).toEqual(['Urlaub', 'Urlaub Kopie'])
})

test('in an open menu the arrow keys go on to the next one', async () => {
  await page.click('[role=menubar] ::-p-text(Datei)')
  await page.waitForSelector('[role=menu] ::-p-text(Projekt öffnen)')
  // Down goes into the open menu, right then leaves it for its neighbour, whose entries include
  // Ausschneiden.
  for (const key of ['ArrowDown', 'ArrowRight'] as const) await page.keyboard.press(key)
  await page.waitForSelector('[role=menu] ::-p-text(Ausschneiden)')
  await page.keyboard.press('Escape')
})

test('work that can not be saved keeps the editor open, and is saved once its disk is back', async () => {
  // The copy is the project that is open now. Its folder moves within the same root, which is a
  // plain rename and easily taken back.
  const [here, away] = [join(app.projectsRoot, 'Urlaub Kopie'), join(app.projectsRoot, '.weg')]
  // If the folder is already away, the step is left out instead of throwing.
  if (existsSync(here)) renameSync(here, away)
  // Makes a change while there is no folder to save it to.
  await rename('Reise')
  await page.click('[title="Zurück zum Dashboard"]')
  await page.waitForSelector('text/können die letzten Änderungen verloren gehen')
  // Declines to leave, so the editor stays open with its unsaved work.
  await page.keyboard.press('Escape')
  await page.waitForSelector('[role=dialog]', { hidden: true })
  await page.locator('[role=status] button ::-p-text(Nicht gespeichert)').click()
  await page.waitForSelector('[role=dialog] ::-p-text(Speichern fehlgeschlagen)')
  renameSync(away, here)
  // Nothing is typed or clicked after the folder is back: the saving has to come by itself.
  await page.waitForSelector('[title^="Gespeichert um"]')
  expect(JSON.parse(readFileSync(join(here, 'timeline/timeline_v1.json'), 'utf8')).projectName).toBe('Reise')
})

test('what is typed takes the place of the suggested name, also of one with a number', async () => {
  const field = '[role=dialog] [placeholder="Mein Projekt"]'
  const named = () => page.$eval(field, (input) => (input as HTMLInputElement).value)
  await choose('Datei', 'Neues Projekt')
  await page.waitForSelector(`${field}:focus`)
  // This project takes the plain suggestion, so that the next one needs a number, such as (2).
  await page.keyboard.press('Enter')
  await page.waitForSelector(field, { hidden: true })
  await choose('Datei', 'Neues Projekt')
  await page.waitForSelector(field)
  // Polled, because the dialog may open before the numbered name is in its field.
  await expect.poll(named).toMatch(/\(\d\)$/)
  await page.keyboard.type('Reel')
  // An exact match shows that the suggestion was replaced as a whole, number included.
  expect(await named()).toBe('Reel')
  await page.keyboard.press('Escape')
  await page.waitForSelector(field, { hidden: true })
})
