/*
 * Takes media and a whole project away from a running editor and brings them back, to see that the
 * app reports the loss and recovers. Renaming a folder plays the part of the disk that goes and
 * returns. The tests share one app and project, so each of them puts the folder back in its place
 * before it ends. What is checked is the page: the preview's failure text, the notice about the
 * missing file and the state of saving.
 */
import { readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { button, click, ffmpeg, importFilm, makeFilm, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('disk-back')
let app: RunningApp
prepareTests(async () => {
  app = await startApp({ devPage: 'editor-window', isSeen: true })
})

/**
 * Gives the media folder and a name beside it to move it to. The project is the first folder
 * without a leading dot, so this has to be called while the project is in its place.
 */
const places = () => {
  const project = readdirSync(app.projectsRoot).find((name) => !name.startsWith('.'))!
  return ['assets/media', 'assets/away'].map((place) => join(app.projectsRoot, project, place)) as [
    string,
    string,
  ]
}

test('a film shows again as soon as its disk is back, without a touch', async () => {
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 6)
  const medium = await importFilm(app, film)
  const [here, away] = places()
  const seen = () =>
    app.page.evaluate(() => {
      // The first layer that has a clip stands for the preview. It answers null while it shows
      // neither the failure nor a film that is ready, and the polls go on.
      const layer = document.querySelector('[data-preview-container] [data-clip-id]')
      if (layer?.textContent.includes('Video konnte nicht geladen werden')) return 'failed'
      // 4 is the highest state of a video element: enough is loaded to play on.
      return layer?.querySelector('video')?.readyState === 4 ? 'film' : null
    })
  renameSync(here, away)
  await medium.click()
  await expect.poll(seen).toBe('failed')
  // The app hears of the focus as if somebody had come back to the window, and then names the
  // missing file.
  await app.page.evaluate(() => void dispatchEvent(new Event('focus')))
  await app.page.waitForSelector('::-p-text(Die Datei „Strand.mp4“ fehlt)')
  renameSync(away, here)
  // No focus event and no click this time: the film has to come back by itself.
  await expect.poll(seen).toBe('film')
  const isFramed = () =>
    app.page.evaluate(() => {
      const [frame, film] = ['polygon.cursor-move', '[data-preview-container] video'].map((shown) =>
        document.querySelector(shown)!.getBoundingClientRect(),
      )
      // The frame for moving the film must fit the picture again, to within 10 pixels, and not a
      // size from the time without it.
      return Math.abs(frame!.width - film!.width) < 10
    })
  await expect.poll(isFramed).toBe(true)
})

test('a picture whose disk is away says so, and shows again for who brings that back', async () => {
  const picture = join(folder, 'Logo.png')
  ffmpeg('-f', 'lavfi', '-i', 'color=red:size=320x180', '-frames:v', '1', picture)
  const { page } = app
  app.chooseFiles([picture])
  await click(page, 'button[title="Medien importieren"]')
  await click(page, button('Bilder'))
  const medium = await page.waitForSelector('[data-media-id] button')
  const [here, away] = places()
  renameSync(here, away)
  // To the end, behind the film of the first test.
  await pressKeys(page, 'End')
  await medium!.click()
  const failure = '[data-preview-container] ::-p-text(Bild konnte nicht geladen werden)'
  await page.waitForSelector(failure)
  await page.evaluate(() => void dispatchEvent(new Event('focus')))
  await page.waitForSelector('::-p-text(Die Datei „Logo.png“ fehlt)')
  renameSync(away, here)
  // For the picture, coming back to the window is what brings it back, unlike for the film above.
  await page.evaluate(() => void dispatchEvent(new Event('focus')))
  await page.waitForSelector(failure, { hidden: true })
})

test('whoever tries in vain to save by the Enter key can press it again once the disk is back', async () => {
  const { page } = app
  await page.waitForSelector('[role=status][title^="Gespeichert"]')
  // Two levels above the media folder is the project itself, which now disappears as a whole. The
  // leading dot keeps the name used meanwhile from being taken for a project.
  const [here, away] = [join(places()[0], '../..'), join(app.projectsRoot, '.away')]
  renameSync(here, away)
  for (const keys of ['KeyM', 'Control+KeyS']) await pressKeys(page, keys)
  await page.waitForSelector('[role=alert] ::-p-text(Speichern fehlgeschlagen)')
  await click(page, '[role=status] button ::-p-text(Nicht gespeichert)')
  // The button has the focus as soon as the dialog is there, so Enter alone can try again.
  await page.waitForSelector('[role=dialog] button:focus')
  await page.keyboard.press('Enter')
  // What loses the focus does so with the next picture.
  await sleep(300)
  // The first Enter was in vain, as the folder is still away. The button must keep the focus, or
  // the second Enter would reach nothing.
  expect(await page.$('[role=dialog] button:focus')).not.toBeNull()
  renameSync(away, here)
  await page.keyboard.press('Enter')
  await page.waitForSelector('[title^="Gespeichert um"]')
})
