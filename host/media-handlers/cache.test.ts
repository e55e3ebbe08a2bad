/*
 * Runs cache:clear without a project on two projects with the same files, one of them locked, and
 * compares what is left on the disk.
 */
import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { runHandler, type Sender } from '@/host/handlers'
import { projectManager } from '@/host/projects'
import { registerCacheHandlers } from './cache'

test('clearing frees the disk of what no closed project has used today', async () => {
  const root = mkdtempSync(join(tmpdir(), 'zq-clear-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  // Both roots point into the temporary folder, where the two projects of this test lie.
  vi.stubEnv('ZRQ_USER_DATA', join(root, 'data'))
  vi.stubEnv('ZRQ_PROJECTS_ROOT', join(root, 'Projects'))
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const kept = ['Hochzeit', 'Konzert'].map((name) => {
    const project = join(root, 'Projects', name)
    mkdirSync(project, { recursive: true })
    writeFileSync(join(project, 'project.json'), JSON.stringify({ project_id: name, name }))
    // The second value is the age in days: 2 is past the limit of one day, 0 is within it.
    for (const [file, days] of [
      ['cache/thumbnails/a/frame_0000.jpg', 2],
      ['cache/thumbnails/a/frame_0001.jpg', 0],
      ['.cache/conformed/a.wav', 2],
    ] as const) {
      const path = join(project, file)
      mkdirSync(dirname(path), { recursive: true })
      writeFileSync(path, 'made')
      const at = new Date(Date.now() - days * 86_400_000)
      utimesSync(path, at, at)
    }
    // A function, so the folders are read after the clearing and not now.
    return () =>
      ['cache/thumbnails/a', '.cache/conformed'].map((folder) => readdirSync(join(project, folder)))
  })
  projectManager.setBasePath('')
  // The lock marks this project as open, so clearing must pass it by.
  await projectManager.acquireLock(join(root, 'Projects', 'Konzert'))
  registerCacheHandlers()
  // Only frame_0000.jpg of the first project is counted; the removed a.wav isn't part of the
  // number.
  expect(await runHandler({} as Sender, 'cache:clear', [])).toEqual({ success: true, deletedCount: 1 })
  expect(kept.map((files) => files())).toEqual([
    [['frame_0001.jpg'], []],
    [['frame_0000.jpg', 'frame_0001.jpg'], ['a.wav']],
  ])
})
