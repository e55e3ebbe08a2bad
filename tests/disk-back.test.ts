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
  await page.locator('[data-media-id] button').click()
  await page.waitForFunction(() => document.querySelectorAll('[data-clip-id]').length > 1)
  const project = join(app.projectsRoot, readdirSync(app.projectsRoot).find((name) => !name.startsWith('.'))!)
  const [here, away] = [join(project, 'assets/media'), join(project, 'assets/away')]
  const isFailed = () =>
    page.evaluate(() =>
      [...document.querySelectorAll('[data-preview-container] [data-clip-id]:not([data-standby])')].some(
        (layer) => layer.textContent.includes('Video konnte nicht geladen werden'),
      ),
    )
  renameSync(here, away)
  for (const key of ['End', 'Home', 'End']) {
    await pressKeys(page, key)
    await expect.poll(isFailed).toBe(true)
  }
  renameSync(away, here)
  await pressKeys(page, 'Home')
  await expect.poll(isFailed).toBe(false)
})
