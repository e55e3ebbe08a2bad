/*
 * Looks at what the app leaves on the disk: imported files, a project whose host dies while
 * saving, and remains of a deletion. Each test has a folder of its own, and `start` always opens
 * the app on it, so a second start finds what the first one left there.
 */
import { createHash } from 'node:crypto'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'
import { foldersIn } from './helpers'

let folder: string
let app: RunningApp
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'zq-storage-'))
})
// The app goes first, since it may still write into the folder.
afterEach(async () => {
  await app.stop()
  rmSync(folder, { recursive: true, force: true })
})

const start = async () => {
  app = await startApp(foldersIn(folder))
}
const readJson = (...path: string[]) => JSON.parse(readFileSync(join(...path), 'utf8'))

test('a dropped pile of files is in the project, each with its own checksum', async () => {
  await start()
  // Each file contains its own path, so no two have the same checksum, and a mixed-up record would
  // show.
  const files = Array.from({ length: 40 }, (_, n) => join(folder, `bild-${n}.svg`))
  for (const file of files)
    writeFileSync(
      file,
      `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><text>${file}</text></svg>`,
    )
  const project = await app.page.evaluate(async (paths) => {
    const created = await desktopApi!.projectAPI.create('Urlaub')
    if (!created.success) throw new Error(created.error)
    // All 40 at once, on the same index. An entry lost between two writers would be missing below.
    const answers = await Promise.all(
      paths.map((path) => desktopApi!.assetAPI.import(created.projectPath, path, 'copy')),
    )
    const failed = answers.find((answer) => !answer.success)
    if (failed) throw new Error(JSON.stringify(failed))
    return created.projectPath
  }, files)
  const records: { original_path: string; checksum: string }[] = Object.values(
    readJson(project, 'assets/index.json').assets,
  )
  const sums = new Map(records.map((record) => [record.original_path, record.checksum]))
  for (const file of files)
    expect(sums.get(file)).toBe(createHash('sha256').update(readFileSync(file)).digest('hex'))
})

test('when the host dies while saving, the last or last but one state is there', async () => {
  await start()
  await app.page.evaluate(() => desktopApi!.projectAPI.create('Film'))
  const project = join(folder, 'projects', 'Film')
  for (let round = 1; round <= 3; round++) {
    const saved: number[] = []
    await app.page.exposeFunction('saved', (n: number) => saved.push(n))
    await app.page.evaluate(async (path) => {
      await desktopApi!.projectAPI.open(path)
      const clips = Array.from({ length: 500 }, (_, n) => ({
        id: `c${n}`,
        type: 'video',
        start: n,
        duration: 1,
      }))
      const tracks = [{ id: 't1', name: 'V', type: 'video', clips }]
      // Not awaited, so the page answers while the loop goes on saving. It ends with the first
      // save that fails, which the crash brings about.
      void (async () => {
        for (let n = 1; ; n++) {
          const state = { projectName: String(n), tracks } as never
          const answer = await desktopApi!.projectAPI.save(state).catch(() => null)
          if (!answer?.success) return
          ;(globalThis as unknown as { saved(n: number): void }).saved(n)
        }
      })()
    }, project)
    await expect.poll(() => saved.length, { interval: 7 }).toBeGreaterThan(round * 5)
    await app.crash()

    const timeline = readJson(project, 'timeline/timeline_v1.json')
    // If 12 was the last save confirmed, 12 or a later one may be on the disk, but not 11.
    expect(Number(timeline.projectName)).toBeGreaterThanOrEqual(saved.at(-1)!)
    expect(timeline.tracks[0].clips).toHaveLength(500)
    expect(readJson(project, 'project.json')).toMatchObject({ name: 'Film' })
    expect(readJson(project, 'assets/index.json')).toMatchObject({ assets: {} })
    await app.stop()
    // The next round opens the project as the crash left it, so this is tried three times in a
    // row.
    await start()
  }
  const opened = await app.page.evaluate((path) => desktopApi!.projectAPI.open(path), project)
  expect(opened).toMatchObject({ success: true, integrityIssues: [] })
  expect(readdirSync(join(project, 'timeline')).filter((name) => name.includes('.tmp.'))).toEqual([])
})

test('what a deletion left behind is gone after the next start', async () => {
  mkdirSync(join(folder, 'projects', 'Film.__pending_delete_17', 'assets'), { recursive: true })
  await start()
  // The window may be there before the cleaning is done, so the folder is looked at repeatedly.
  await expect.poll(() => readdirSync(join(folder, 'projects'))).toEqual([])
})
