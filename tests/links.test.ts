import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { expect, test } from 'vitest'
import { ACCOUNT, APP, digestOf, startPlatforms } from '@/platform/standins/platforms'
import { frameNumber, startVideoSite } from '@/platform/standins/videosite'
import { type RunningApp, startApp } from './app'
import { foldersIn, prepareTests, testFolder } from './helpers'

const folder = testFolder('links')
let site: Awaited<ReturnType<typeof startVideoSite>>
let platforms: Awaited<ReturnType<typeof startPlatforms>>
let app: RunningApp

/**
 * Used for the first start and for the restart. Both get the same folders, so the second finds
 * what the first has stored. `site` and `platforms` must be running by then, as their `env` is
 * read here.
 */
const start = () =>
  startApp({
    devPage: 'runs',
    ...foldersIn(folder),
    env: {
      ...site.env,
      ...platforms.env,
      ZQ_SOCIAL_PORT: '19857',
      PATH: `${resolve('tests/fixtures/bin')}:${process.env.PATH}`,
    },
  })
prepareTests(async () => {
  ;[site, platforms] = await Promise.all([startVideoSite(), startPlatforms()])
  app = await start()
})

test('a stretch of a linked video lies on this computer, and after a restart its link is still known', async () => {
  const link = `${site.url}/watch?v=harbour00001`
  const loaded = await app.page.evaluate(async (url) => {
    const told: string[] = []
    // Registered before the download begins, so that no early report is missed.
    desktopApi!.link.onProgress(({ jobId, phase }) => void told.push(`${jobId} ${phase}`))
    const section = { startS: 12, endS: 15 }
    return { ...(await desktopApi!.link.download(url, { jobId: 'job-1234', section })), told }
  }, link)
  // Shows the application's own reason instead of a failed comparison, and lets TypeScript know
  // that `path` is there from here on.
  if (!loaded.success) throw new Error(loaded.error)
  expect(await frameNumber(loaded.path, 1)).toBe(325)
  expect(loaded.told.at(-1)).toBe('job-1234 done')
  // After the restart nothing in memory can still know the link; it has to come from what was
  // stored.
  await app.stop()
  app = await start()
  const known = await app.page.evaluate((path) => desktopApi!.link.urlForPath(path), loaded.path)
  expect(known).toEqual({ success: true, url: link })
})

test('a film goes to the account that signed in by the browser, whole and private', async () => {
  const film = join(folder, 'projects/film.mp4')
  // Random bytes are no playable film, but a lost or swapped part cannot go unnoticed in the
  // digest.
  writeFileSync(film, randomBytes(9_000_000))
  const { page, userData } = app
  await page.evaluate((credentials) => desktopApi!.social.setCredentials('youtube', credentials), APP)
  // Not awaited here: the sign-in ends only after the opened address has been visited, which the
  // `fetch` below does in place of a person.
  const connecting = page.evaluate(() => desktopApi!.social.connect('youtube'))
  const opened = join(userData, 'opened')
  await expect.poll(() => existsSync(opened)).toBe(true)
  expect(await (await fetch(readFileSync(opened, 'utf8').trim())).text()).toContain('Verbunden')
  expect(await connecting).toMatchObject({ success: true, platform: { account: { name: ACCOUNT } } })
  // No visibility is asked for, and yet the film must arrive as private.
  const posted = await page.evaluate(
    (filePath) => desktopApi!.social.post('youtube', { filePath, title: 'Am Meer' }, '1'),
    film,
  )
  expect(posted).toMatchObject({ success: true, result: { visibility: 'private' } })
  const [upload] = platforms.uploads
  expect(upload).toMatchObject({ title: 'Am Meer', visibility: 'private' })
  expect(digestOf(upload!.bytes)).toBe(digestOf(readFileSync(film)))
})
