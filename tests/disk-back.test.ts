import { readdirSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { RunningApp } from './app'
import { prepareTests, pressKeys, startWithFilm, testFolder } from './helpers'

const folder = testFolder('disk-back')
let app: RunningApp
prepareTests(async () => {
  app = await startWithFilm(folder)
})

test('films show again as soon as their disk is back', async () => {
  const { page } = app
  const project = join(app.projectsRoot, readdirSync(app.projectsRoot).find((name) => !name.startsWith('.'))!)
  const [here, away] = [join(project, 'assets/media'), join(project, 'assets/away')]
  const seen = () =>
    page.evaluate(() => {
      const layer = document.querySelector('[data-preview-container] [data-clip-id]:not([data-standby])')
      if (layer?.textContent.includes('Video konnte nicht geladen werden')) return 'failed'
      return layer?.querySelector('video')?.readyState === 4 ? 'film' : null
    })
  // A player that has read all of a small film needs no disk any more, so the second clip comes when it is gone.
  renameSync(here, away)
  await page.locator('[data-media-id] button').click()
  await page.waitForFunction(() => document.querySelectorAll('[data-clip-id]').length > 1)
  for (const key of ['End', 'Home', 'End']) await pressKeys(page, key)
  await expect.poll(seen).toBe('failed')
  renameSync(away, here)
  for (const key of ['Home', 'End']) {
    await pressKeys(page, key)
    await expect.poll(seen).toBe('film')
  }
})
