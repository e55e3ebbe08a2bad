import { readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { importFilm, makeFilm, prepareTests, testFolder } from './helpers'

const folder = testFolder('disk-back')
let app: RunningApp
prepareTests(async () => {
  app = await startApp({ devPage: 'editor-window', isSeen: true })
})

test('a film shows again as soon as its disk is back, without a touch', async () => {
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 6)
  const medium = await importFilm(app, film)
  const project = join(app.projectsRoot, readdirSync(app.projectsRoot).find((name) => !name.startsWith('.'))!)
  const [here, away] = [join(project, 'assets/media'), join(project, 'assets/away')]
  const seen = () =>
    app.page.evaluate(() => {
      const layer = document.querySelector('[data-preview-container] [data-clip-id]')
      if (layer?.textContent.includes('Video konnte nicht geladen werden')) return 'failed'
      return layer?.querySelector('video')?.readyState === 4 ? 'film' : null
    })
  renameSync(here, away)
  await medium.click()
  await expect.poll(seen).toBe('failed')
  await app.page.evaluate(() => void dispatchEvent(new Event('focus')))
  await app.page.waitForSelector('::-p-text(Die Datei „Strand.mp4“ fehlt)')
  renameSync(away, here)
  await expect.poll(seen).toBe('film')
  const isFramed = () =>
    app.page.evaluate(() => {
      const [frame, film] = ['polygon.cursor-move', '[data-preview-container] video'].map((shown) =>
        document.querySelector(shown)!.getBoundingClientRect(),
      )
      return Math.abs(frame!.width - film!.width) < 10
    })
  await expect.poll(isFramed).toBe(true)
})
