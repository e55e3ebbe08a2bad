/*
 * Chooses looks in the style picker by typing and Enter, then switches the model to automatic and
 * checks what the panel says. It is one long run in a single window, where each step starts from
 * what the one before has chosen.
 */
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { click, foldersIn, prepareTests, testFolder } from './helpers'

const folder = testFolder('styles')
let app: RunningApp

prepareTests(async () => {
  app = await startApp({ ...foldersIn(folder), devPage: 'generation' })
  await app.page.setViewport({ width: 1366, height: 768 })
  await app.page.waitForSelector('body[data-generation]')
  await click(app.page, 'nav[aria-label="Medienquellen"] ::-p-text(KI-Video)')
})

test('a look is chosen from pictures, and the panel says which model comes of it', async () => {
  const { page } = app
  const picker = 'button[title^="Wie das Video AUSSIEHT"]'
  await page.waitForSelector('::-p-text(LTX 2.5 (lokal): ComfyUI läuft nicht)')
  await click(page, picker)
  await page.waitForFunction(() => document.querySelectorAll('[data-style]').length === 54)
  // A picture that is still loading or has failed has a naturalWidth of 0 and isn't counted.
  const loaded = () =>
    page.$$eval('[data-style] img', (found) => found.filter((image) => image.naturalWidth > 0).length)
  await expect.poll(loaded).toBeGreaterThan(5)
  expect(await page.$('[data-style] svg')).toBeNull()
  // The function runs in the page, so the selector and the name have to be handed over as
  // arguments.
  const showsChosen = (style: string) =>
    page.waitForFunction(
      (button, name) => document.querySelector(button)?.textContent?.includes(name),
      {},
      picker,
      style,
    )
  // The word isn't part of the name "Film noir", so the search must cover more than names. Enter
  // has to wait until one look is left, or it could take another.
  await page.keyboard.type('laternen')
  await page.waitForFunction(() => document.querySelectorAll('[data-style]').length === 1)
  await page.keyboard.press('Enter')
  await showsChosen('Film noir')
  // The comics before it are drawn in ink, too.
  await click(page, picker)
  await page.keyboard.type('Tusche')
  await page.waitForFunction(() => document.querySelectorAll('[data-style]').length < 9)
  await page.keyboard.press('Enter')
  await showsChosen('Tusche')
  // A look doesn't take the chosen model away.
  expect(await page.$eval('button[title=Modell]', (button) => button.textContent)).toContain('LTX 2.5')
  await click(page, 'button[title=Modell]')
  await click(page, '[role^=menuitem] ::-p-text(Automatisch)')
  await page.waitForSelector('::-p-text(Kein Modell ist bereit: lokaler Server nicht erreichbar)')
  await page.type('textarea[aria-label="KI-Video"]', 'Ein Wal')
  // Words alone don't enable sending while no model is ready.
  expect(await page.$('[aria-label="Senden"]:disabled')).not.toBeNull()
  await click(page, '[title="Ohne Stil"]')
  await page.waitForSelector('[title="Ohne Stil"]', { hidden: true })
})
