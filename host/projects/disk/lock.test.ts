/*
 * Checks who may open and write a project, by putting lock files of a chosen age and owner into
 * its folder and then asking openProject and refusalToWrite. An idle child process lends its
 * number to locks of somebody else on this computer, while process.pid marks our own. Afterwards
 * the number in the lock file tells whether the project changed hands. The current project and the
 * renewal timers outlive a single call, so tests that set them also clear them again.
 */
import { spawn } from 'node:child_process'
import fs, { readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { hostname } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, onTestFinished, test, vi } from 'vitest'
import type { ProjectLock } from '@/common/project'
import { givenProjectsRoot } from '@/tests/fixtures/projectsRoot'
import { refusalToWrite, setCurrentProject } from '../opening/currentProject'
import { openProject } from '../opening/openProject'
import { createProject } from '../shelf/createProject'
import { keepLockFresh, releaseLock, stopRenewing } from './lock'
import { processStart } from './processStart'

givenProjectsRoot()

/**
 * Has to run throughout: once it ends, staleness finds its number not running, and locks that
 * should hold would be given up.
 */
const other = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
afterAll(() => void other.kill())

async function newProject() {
  const project = await createProject('Film')
  if (!project.success) throw new Error(project.error)
  // The tests start without a lock. If there is none, releaseLock answers with a failure instead
  // of throwing, and that answer is ignored here.
  await releaseLock(project.projectPath)
  const lock = join(project.projectPath, '.lock')
  return {
    path: project.projectPath,
    lock,
    // Sets the age twice, because the code judges by the file's modification time, not by
    // openedAt. utimes has to come last, since writing the file dates it to now.
    hold: async (minutesAgo: number, more: Partial<ProjectLock> = {}) => {
      const openedAt = new Date(Date.now() - minutesAgo * 60_000)
      const record = { user: 'eva', hostname: hostname(), pid: other.pid, openedAt: openedAt.toISOString() }
      await writeFile(lock, JSON.stringify({ ...record, ...more }))
      await utimes(lock, openedAt, openedAt)
    },
    holder: async () => JSON.parse(await readFile(lock, 'utf8')).pid,
  }
}

test('a project that another process holds opens only by force or for reading', async () => {
  const { path, hold, holder } = await newProject()
  // One minute below the hour after which a lock from this computer goes stale.
  await hold(59)
  expect(await openProject(path)).toMatchObject({ success: false, locked: true, lockInfo: { user: 'eva' } })
  expect(await openProject(path, { readOnly: true })).toMatchObject({ success: true, readOnly: true })
  expect(await holder()).toBe(other.pid)
  expect(await openProject(path, { force: true })).toMatchObject({ success: true })
  expect(await holder()).toBe(process.pid)
})

// Each case breaks one condition. 61 minutes exceed the 60 for this computer, and 16 exceed the 15
// for another one. Process number 4194305 lies above what Linux hands out. The odd values of
// openedAt change nothing, as the age comes from the file.
test.each<[string, number, Partial<ProjectLock>]>([
  ['older than an hour', 61, {}],
  ['of an ended process', 1, { pid: 2 ** 22 + 1 }],
  ['of an ended process whose number another one has now', 1, { started: 'earlier' }],
  ['that another computer does not renew any more', 16, { hostname: 'studio' }],
  [
    'that another computer left behind, dated in the future',
    16,
    { hostname: 'studio', openedAt: '2999-01-01' },
  ],
  ['without a date that another computer left behind', 16, { hostname: 'studio', openedAt: 'gestern' }],
])('a lock %s does not hold', async (_, minutes, lock) => {
  const { path, hold, holder } = await newProject()
  await hold(minutes, lock)
  expect(await openProject(path)).toMatchObject({ success: true })
  expect(await holder()).toBe(process.pid)
})

// Nine minutes are below both limits, so the owner decides. The case with a foreign machine needs
// a machine number on this computer: without one, the lock would count as local and its process as
// ended. In the last case the number equals ours, yet the hostname keeps it from being our own
// lock.
test.each<[string, Partial<ProjectLock>]>([
  ['another process', { started: (await processStart(other.pid!)) ?? undefined }],
  ['another computer', { hostname: 'studio', pid: 2 ** 22 + 1 }],
  ['another computer of our name', { machine: 'f00d', pid: 2 ** 22 + 1 }],
  ['another computer under our number', { hostname: 'studio', pid: process.pid }],
])('a project that %s has open stays closed here', async (_, lock) => {
  const { path, hold } = await newProject()
  await hold(9, lock)
  expect((await refusalToWrite(path))?.error).toMatch(/anderen Programm/)
  expect(await openProject(path)).toMatchObject({ success: false, locked: true })
})

test.each(['EROFS', 'ENOSPC'])('a project whose disk takes nothing (%s) can be looked at', async (code) => {
  const { path } = await newProject()
  await rm(join(path, '.lock'), { force: true })
  const refusal = Object.assign(new Error(code), { code })
  for (const write of ['open', 'writeFile', 'rename'] as const) {
    // Taken before the spy replaces it, so that files other than the lock are still written.
    const real = fs[write] as (...given: unknown[]) => Promise<never>
    const refuse = (file: unknown, ...rest: unknown[]) =>
      String(file).includes('.lock') ? Promise.reject(refusal) : real(file, ...rest)
    vi.spyOn(fs, write).mockImplementation(refuse as never)
  }
  expect(await openProject(path)).toMatchObject({ success: true, readOnly: true })
})

test.each([-20, 20])('clocks that differ by %i minutes let nobody save over others', async (minutes) => {
  const { path, hold } = await newProject()
  await hold(0, { hostname: 'studio' })
  // Moves Date after the lock was dated, and leaves timers real. Measured by Date, the lock would
  // seem 20 minutes old, beyond the 15 for another computer; a probe file dated by the disk gives
  // nearly zero.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 })
  onTestFinished(() => void vi.useRealTimers())
  expect(await openProject(path)).toMatchObject({ success: false, locked: true })
  expect((await refusalToWrite(path))?.error).toMatch(/anderen Programm/)
})

test('reading a project that another process edits neither frees it nor writes into it', async () => {
  const { path, hold, holder } = await newProject()
  await hold(1)
  await setCurrentProject(path, { readOnly: true })
  expect((await refusalToWrite(path))?.error).toMatch(/nur zum Lesen/)
  await setCurrentProject(null)
  // The number is still there after leaving, so the next refusal comes from the lock and no longer
  // from reading.
  expect(await holder()).toBe(other.pid)
  expect((await refusalToWrite(path))?.error).toMatch(/anderen Programm/)
})

test('opening the next project gives the former one free', async () => {
  const { path, holder } = await newProject()
  await openProject(path)
  await setCurrentProject(path)
  expect(await refusalToWrite(path)).toBeNull()
  await setCurrentProject(join(path, '..', 'Anderer'))
  await expect(holder()).rejects.toThrow('ENOENT')
  await setCurrentProject(null)
})

test('the lock of an open project stays young, and a lost one is taken back only when it is free', async () => {
  const { path, hold, holder, lock } = await newProject()
  const openedAt = async () => JSON.parse(await readFile(join(path, '.lock'), 'utf8')).openedAt
  // Our own number makes the renewal rewrite the lock, which brings openedAt from 50 minutes ago
  // to now.
  await hold(50, { pid: process.pid })
  keepLockFresh(path, 150)
  await vi.waitFor(async () => expect(Date.now() - Date.parse(await openedAt())).toBeLessThan(60_000), {
    timeout: 60_000,
  })
  // A renewal that read our lock before this write could still replace it, so the whole step is
  // repeated until the foreign lock stays.
  await vi.waitFor(async () => {
    // A renewal may just have been under way.
    await hold(0)
    // Long enough for at least two renewals at 150 ms, which must leave the foreign lock alone.
    await new Promise((wait) => setTimeout(wait, 400))
    expect(await holder()).toBe(other.pid)
  }, 15_000)
  // Whoever had it has closed it.
  await rm(lock)
  // With no lock and the manifest still present, the next renewal writes ours.
  await vi.waitFor(async () => expect(await holder()).toBe(process.pid), 15_000)
  stopRenewing(path)
})

test('a gone project is told from a damaged one', async () => {
  const { path } = await newProject()
  await rm(join(path, 'logs'), { recursive: true })
  await rm(join(path, 'cache'), { recursive: true })
  await writeFile(join(path, 'cache'), '')
  expect(await openProject(path)).toMatchObject({
    integrityIssues: ['cache ist kein Ordner', 'Fehlender Ordner: logs'],
  })
  for (const file of ['project.json', 'timeline', 'assets']) await rm(join(path, file), { recursive: true })
  // Compared as a whole, so a notFound in the answer would fail here; that is kept for a folder
  // that does not exist.
  expect(await openProject(path)).toEqual({ success: false, error: expect.any(String) })
  expect(await openProject(join(path, 'x'))).toMatchObject({ success: false, notFound: true })
})
