import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, resolve } from 'node:path'
import type { KeyInput, Page } from 'puppeteer-core'
import { afterAll, afterEach, beforeEach, expect } from 'vitest'
import type { TimelineFile } from '@/common/project'
import { SCREEN_COLOURS } from '@/platform/standins/screenColours'
import { closeServers } from '@/platform/standins/server'
import { click, type RunningApp, startApp, stopAll } from './app'
import { ffmpeg } from './fixtures/keptMedia'

const folders: string[] = []
const remove = (folder: string) => rmSync(folder, { recursive: true, force: true, maxRetries: 5 })

/** A folder for one file of tests; it goes when all of them and their hooks are done. */
export function testFolder(name: string): string {
  const folder = mkdtempSync(join(tmpdir(), `zerquill-${name}-`))
  folders.push(folder)
  afterAll(() => {
    folders.splice(folders.indexOf(folder), 1)
    remove(folder)
  })
  return folder
}

/**
 * Like `beforeAll`, and once more before the attempt after a failed one, which finds neither the applications
 * and servers nor the files of that. They also end with the tests.
 */
export const prepareTests = (prepare: () => unknown = () => {}) => prepareAnew(prepare, false)

/** The same for tests that go on from what the ones before them did: that stays as soon as one has passed. */
export const prepareChain = (prepare: () => unknown = () => {}) => prepareAnew(prepare, true)

function prepareAnew(prepare: () => unknown, isChain: boolean) {
  let isReady = false
  let hasPassed = false
  beforeEach(async () => {
    if (isReady) return
    await stopAll().catch(() => {})
    await closeServers()
    for (const folder of folders) {
      remove(folder)
      mkdirSync(folder)
    }
    await prepare()
    isReady = true
  })
  afterEach(({ task }) => {
    if (task.result?.state === 'pass') hasPassed = true
    else if (!isChain || !hasPassed) isReady = false
  })
  afterAll(() => stopAll().finally(closeServers))
}

/** What several starts of the application share when they are given the same folder. */
export const foldersIn = (folder: string) => ({
  userData: join(folder, 'user-data'),
  projectsRoot: join(folder, 'projects'),
})

/** Free voices that speak through eSpeak NG and are set up at once. */
export const VOICE_ENV = {
  ZQ_VOICE_ENGINE_DIR: resolve('platform/standins/voices'),
  ZQ_VOICES_PYTHON: '/usr/bin/python3',
  VOICE_STUDIO_DIR: '/nowhere',
  VOICE_STUDIO_URL: 'http://127.0.0.1:9',
}

/** The timeline of the project that the editor's development page opens. */
export const timelineFileIn = (folder: string) =>
  join(foldersIn(folder).projectsRoot, 'Testfilm/timeline/timeline_v1.json')

/**
 * Saves that project, all of it: until nothing unsaved lies beside the timeline, a start after a crash would
 * offer that.
 */
export async function saveProject(page: Page, folder: string): Promise<TimelineFile & { saved_at: string }> {
  const file = timelineFileIn(folder)
  const saved = () => JSON.parse(readFileSync(file, 'utf8'))
  const before = saved().saved_at
  await pressKeys(page, 'Control+KeyS')
  await expect.poll(() => saved().saved_at).not.toBe(before)
  await expect.poll(() => existsSync(join(dirname(file), 'unsaved.json'))).toBe(false)
  return saved()
}

export { click, ffmpeg }

/** What a film says of itself, a line for each of its streams: `ffprobe(film, 'stream=width,height')`. */
export const ffprobe = (path: string, entries: string, ...options: string[]) =>
  execFileSync('ffprobe', ['-v', 'error', ...options, '-show_entries', entries, '-of', 'csv=p=0', path], {
    encoding: 'utf8',
  }).trim()

export function makeFilm(path: string, seconds: number, { size = '320x180', hasSound = false } = {}) {
  const sound = hasSound ? ['-f', 'lavfi', '-i', `sine=frequency=440:duration=${seconds}`] : []
  const picture = `testsrc2=size=${size}:rate=30:duration=${seconds}`
  ffmpeg('-f', 'lavfi', '-i', picture, ...sound, '-preset', 'ultrafast', ...SCREEN_COLOURS, path)
}

/** Presses keys together: "Control+KeyS". */
export async function pressKeys(page: Page, combination: string) {
  const keys = combination.split('+') as KeyInput[]
  const last = keys.pop()!
  for (const key of keys) await page.keyboard.down(key)
  await page.keyboard.press(last)
  for (const key of keys.toReversed()) await page.keyboard.up(key)
}

/** Loads the editor's page anew once it lets go: what is learned of a film after a save holds it back until the next one. */
export async function reloadSaved(page: Page) {
  const mayLeave = async () => {
    if (await page.evaluate(() => dispatchEvent(new Event('beforeunload', { cancelable: true })))) return true
    await pressKeys(page, 'Control+KeyS')
    return false
  }
  await expect.poll(mayLeave, { interval: 500 }).toBe(true)
  await page.reload()
}

export const button = (text: string) => `::-p-xpath(//button[normalize-space(.)="${text}"])`

/** Imports a film in the editor; answers the part of its card that puts it into the timeline. */
export async function importFilm(app: RunningApp, path: string) {
  await app.page.waitForSelector('text/Noch keine Medien')
  app.chooseFiles([path])
  await click(app.page, 'button[title="Medien importieren"]')
  await app.page.waitForSelector('[data-media-id] img')
  return (await app.page.waitForSelector('[data-media-id] button'))!
}

/** The editor's development page with one film of six seconds on its timeline. */
export async function startWithFilm(folder: string, env?: NodeJS.ProcessEnv): Promise<RunningApp> {
  const film = join(folder, 'Strand.mp4')
  makeFilm(film, 6)
  const app = await startApp({ devPage: 'editor-window', isSeen: true, env, ...foldersIn(folder) })
  await (await importFilm(app, film)).click()
  await app.page.waitForSelector('[data-preview-container] video')
  return app
}

/** A place on the preview's picture in percent, on the screen. */
export async function onPicture(page: Page, x: number, y: number): Promise<[number, number]> {
  const box = (await (await page.$('[data-preview-container]'))!.boundingBox())!
  return [box.x + (box.width * x) / 100, box.y + (box.height * y) / 100]
}
