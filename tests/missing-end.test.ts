import { statSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { ffmpeg, importFilm, makeFilm, prepareTests, pressKeys, testFolder } from './helpers'

const folder = testFolder('missing-end')
let app: RunningApp
prepareTests(async () => {
  app = await startApp({ devPage: 'editor-window', isSeen: true })
})

test('a film that lacks its end is seen again by who comes back from there', async () => {
  const [whole, film] = ['Ganz.mp4', 'Halb.mp4'].map((name) => join(folder, name)) as [string, string]
  makeFilm(whole, 6, { hasSound: true })
  ffmpeg('-i', whole, '-c', 'copy', '-movflags', '+faststart', film)
  truncateSync(film, statSync(film).size / 2)
  const { page } = app
  const medium = await importFilm(app, film)
  await page.waitForSelector('text/unvollständig')
  await medium.click()
  const video = '[data-preview-container] video'
  await page.waitForSelector(video)
  const seen = () =>
    page.$eval(video, (film) => [film.readyState, Math.floor(film.currentTime)]).catch(() => null)
  for (let again = 0; again < 2; again++) {
    await pressKeys(page, 'End')
    await page.waitForFunction(
      (video) => !document.querySelector<HTMLVideoElement>(video)?.readyState,
      {},
      video,
    )
    await pressKeys(page, 'Home')
    await expect.poll(seen).toEqual([4, 0])
  }
})
