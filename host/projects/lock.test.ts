/*
 * Checks who may open, write into and free a project. The tests write `.lock` files by hand, call
 * the real functions and read back whose pid the file holds. A child process plays the other
 * living owner, and `process.pid` stands for this one. The session is shared between tests, so
 * those that set a current project also clear it.
 */
import { spawn } from 'node:child_process'
import { readFile, rm, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import type { ProjectLock } from '@/common/project'
import { createProject } from './createProject'
import { keepLockFresh, releaseLock, stopRenewing } from './lock'
import { openProject } from './openProject'
import { processStart } from './processStart'
import { refusalToWrite, setCurrentProject } from './session'
import { givenProjectsRoot } from './testProjects'

givenProjectsRoot()

/**
 * The empty interval keeps the child alive, so its pid belongs to a running process until
 * `afterAll`.
 */
const other = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
afterAll(() => void other.kill())

/**
 * Releases the project right after creating it, so the lock a test meets is the one it wrote with
 * `hold`.
 */
async function newProject() {
  const project = await createProject('Film')
  if (!project.success) throw new Error(project.error)
  await releaseLock(project.projectPath)
  const lock = join(project.projectPath, '.lock')
  return {
    path: project.projectPath,
    // Dates the lock back: 59 minutes are 3,540,000 ms, just under an hour. `more` is spread last
    // and so replaces any field.
    hold: (minutesAgo: number, more: Partial<ProjectLock> = {}) =>
      writeFile(
        lock,
        JSON.stringify({
          user: 'eva',
          hostname: hostname(),
          pid: other.pid,
          openedAt: new Date(Date.now() - minutesAgo * 60_000).toISOString(),
          ...more,
        }),
      ),
    // Rejects with ENOENT once the lock file is gone, which the test about the next project relies
    // on.
    holder: async () => JSON.parse(await readFile(lock, 'utf8')).pid,
  }
}

test('a project that another process holds opens only by force or for reading', async () => {
  const { path, hold, holder } = await newProject()
  await hold(59)
  expect(await openProject(path)).toMatchObject({ success: false, locked: true, lockInfo: { user: 'eva' } })
  // Reading succeeds beside the other process and leaves its pid in the lock; force puts ours
  // there.
  expect(await openProject(path, { readOnly: true })).toMatchObject({ success: true, readOnly: true })
  expect(await holder()).toBe(other.pid)
  expect(await openProject(path, { force: true })).toMatchObject({ success: true })
  expect(await holder()).toBe(process.pid)
})

// Each row has one reason to expire. 61 minutes are past the hour; 2 ** 22 + 1 is above the
// highest pid Linux gives out; 'earlier' can't be the start of the living child; and for another
// computer 16 minutes are already enough.
test.each<[string, number, Partial<ProjectLock>]>([
  ['older than an hour', 61, {}],
  ['of an ended process', 1, { pid: 2 ** 22 + 1 }],
  ['of an ended process whose number another one has now', 1, { started: 'earlier' }],
  ['that another computer does not renew any more', 16, { hostname: 'studio' }],
])('a lock %s does not hold', async (_, minutes, lock) => {
  const { path, hold, holder } = await newProject()
  await hold(minutes, lock)
  expect(await openProject(path)).toMatchObject({ success: true })
  expect(await holder()).toBe(process.pid)
})

// A pid means something only on its own computer. The second row's number runs nowhere here and
// the third row's is our own, yet both locks must hold at 9 minutes.
test.each<[string, Partial<ProjectLock>]>([
  ['another process', { started: (await processStart(other.pid!)) ?? undefined }],
  ['another computer', { hostname: 'studio', pid: 2 ** 22 + 1 }],
  ['another computer under our number', { hostname: 'studio', pid: process.pid }],
])('a project that %s has open stays closed here', async (_, lock) => {
  const { path, hold } = await newProject()
  await hold(9, lock)
  expect(await refusalToWrite(path)).toMatch(/anderen Programm/)
  expect(await openProject(path)).toMatchObject({ success: false, locked: true })
})

test('reading a project that another process edits neither frees it nor writes into it', async () => {
  const { path, hold, holder } = await newProject()
  await hold(1)
  await setCurrentProject(path, { readOnly: true })
  expect(await refusalToWrite(path)).toMatch(/nur zum Lesen/)
  // Closing must not remove a lock that was never ours. Afterwards the refusal names the other
  // program, no longer the read-only session.
  await setCurrentProject(null)
  expect(await holder()).toBe(other.pid)
  expect(await refusalToWrite(path)).toMatch(/anderen Programm/)
})

test('opening the next project gives the former one free', async () => {
  const { path, holder } = await newProject()
  await openProject(path)
  await setCurrentProject(path)
  expect(await refusalToWrite(path)).toBeNull()
  // This folder was never created; switching to another path is enough to free the former project.
  await setCurrentProject(join(path, '..', 'Anderer'))
  await expect(holder()).rejects.toThrow('ENOENT')
  await setCurrentProject(null)
})

test('the lock of an open project stays young, and a lost one is not taken back', async () => {
  const { path, hold, holder } = await newProject()
  const openedAt = async () => JSON.parse(await readFile(join(path, '.lock'), 'utf8')).openedAt
  // Starts with our own lock at 50 minutes, so an age below one minute can only come from a
  // renewal.
  await hold(50, { pid: process.pid })
  keepLockFresh(path, 150)
  await vi.waitFor(async () => expect(Date.now() - Date.parse(await openedAt())).toBeLessThan(60_000))
  await hold(0)
  // Two periods of 150 ms, time enough for the timer to overwrite the other's lock if it did not
  // look at the pid first.
  await new Promise((wait) => setTimeout(wait, 300))
  expect(await holder()).toBe(other.pid)
  stopRenewing(path)
})

test('a gone project is told from a damaged one', async () => {
  const { path } = await newProject()
  // One folder is missing and another is replaced by a file, which gives the two different
  // messages below.
  await rm(join(path, 'logs'), { recursive: true })
  await rm(join(path, 'cache'), { recursive: true })
  await writeFile(join(path, 'cache'), '')
  expect(await openProject(path)).toMatchObject({
    integrityIssues: ['cache ist kein Ordner', 'Fehlender Ordner: logs'],
  })
  // Without its manifest the project fails with the read error alone; `notFound` is kept for a
  // folder that does not exist.
  await rm(join(path, 'project.json'))
  expect(await openProject(path)).toEqual({ success: false, error: expect.stringContaining('ENOENT') })
  expect(await openProject(join(path, 'x'))).toMatchObject({ success: false, notFound: true })
})
