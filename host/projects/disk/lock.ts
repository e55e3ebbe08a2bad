import { randomBytes } from 'node:crypto'
import { rm, stat, writeFile } from 'node:fs/promises'
import { userInfo } from 'node:os'
import { join, resolve } from 'node:path'
import { isRecord, mayFail } from '@/common/basics'
import type { ProjectLock } from '@/common/project'
import type { Failure } from '@/common/results'
import { failed, pathExists, readJsonFile, tellHost, withFileAlone, writeJsonFile } from '@/host/ground'
import { isRunning } from '@/platform/processes'
import { HOST, MACHINE } from './computer'
import { refusalOfUse } from './inUse'
import { LOCK, manifestPath, TRASHED_WITH } from './layout'
import { processStart } from './processStart'

export type LockStatus = { exists: false; stale?: true } | ({ exists: true } & ProjectLock)
type LockAnswer = { success: true; locked: false } | { success: false; locked: true; lockInfo: ProjectLock }

const STALE_MS = 3_600_000
const RENEW_MS = 300_000
/** Nobody here can ask for a process of another computer, so its lock counts as long as it is renewed. */
const STALE_ELSEWHERE_MS = 3 * RENEW_MS

const lockPath = (projectPath: string) => join(projectPath, LOCK)
export const isFromHere = ({ hostname, machine }: ProjectLock) =>
  (!hostname || hostname === HOST) && (!machine || !MACHINE || machine === MACHINE)

/** Locks that this process keeps young; those of projects nobody edits any more may grow stale. */
const renewed = new Map<string, NodeJS.Timeout>()

export const isOwnLock = (lock: ProjectLock) => lock.pid === process.pid && isFromHere(lock)

/** The time by the clock that dates a folder's files: that of the computer which shares them. */
export async function timeThere(folder: string): Promise<number> {
  const probe = `${lockPath(folder)}.tmp.${randomBytes(6).toString('hex')}`
  try {
    await writeFile(probe, '')
    return Math.round((await stat(probe)).mtimeMs)
  } catch {
    return Date.now()
  } finally {
    await rm(probe, { force: true }).catch(() => {})
  }
}

/** How long ago the lock was renewed. What it says itself comes from a clock that may be ahead of ours, or behind. */
async function ageOf(projectPath: string): Promise<number> {
  const file = await stat(lockPath(projectPath)).catch(() => null)
  const now = await timeThere(projectPath)
  return file ? Math.abs(now - file.mtimeMs) : 0
}

/** Why nobody holds the project by this lock any more, or null while somebody does. */
async function staleness(lock: ProjectLock, projectPath: string): Promise<string | null> {
  if (!lock.pid) return 'names no process'
  const age = await ageOf(projectPath)
  if (age > (isFromHere(lock) ? STALE_MS : STALE_ELSEWHERE_MS))
    return `age: ${Math.floor(age / 60_000)} minutes`
  if (!isFromHere(lock)) return null
  if (!isRunning(lock.pid)) return `PID ${lock.pid} not running`
  const start = lock.started && (await processStart(lock.pid))
  return start && start !== lock.started ? `PID ${lock.pid} is another process now` : null
}

async function readLock(projectPath: string): Promise<ProjectLock | null> {
  const lock = await readJsonFile<ProjectLock>(lockPath(projectPath)).catch(() => null)
  return isRecord(lock) ? (lock as unknown as ProjectLock) : null
}

async function writeLock(projectPath: string) {
  const lock: ProjectLock = {
    user: userInfo().username,
    hostname: HOST,
    machine: MACHINE,
    pid: process.pid,
    openedAt: new Date().toISOString(),
    started: (await processStart(process.pid)) ?? undefined,
  }
  await writeJsonFile(lockPath(projectPath), lock, { writeBackup: false })
  // Somebody works on it: emptying the trash of another computer must leave it alone.
  await rm(join(projectPath, TRASHED_WITH), { force: true })
}

/** Whether somebody has the project open; a lock nobody holds any more is removed on the way. */
export const checkLock = (projectPath: string): Promise<LockStatus> =>
  withFileAlone(lockPath(projectPath), async () => {
    const lock = await readLock(projectPath)
    if (!lock) return { exists: false }
    const stale = await staleness(lock, projectPath)
    if (!stale) return { exists: true, ...lock }
    console.log(`[ProjectManager] Stale lock detected (${stale}), removing...`)
    await mayFail('[ProjectManager] Could not remove stale lock:', () => rm(lockPath(projectPath)))
    return { exists: false, stale: true }
  })

export const acquireLock = (projectPath: string, { force = false } = {}): Promise<LockAnswer> =>
  withFileAlone(lockPath(projectPath), async () => {
    const lock = await readLock(projectPath)
    if (lock && isOwnLock(lock)) console.log('[ProjectManager] Overwriting own lock')
    else if (lock) {
      const isStale = (await staleness(lock, projectPath)) !== null
      if (!isStale && !force) return { success: false, locked: true, lockInfo: lock }
      if (isStale) console.log('[ProjectManager] Removing stale lock before acquiring new one')
    }
    await writeLock(projectPath)
    return { success: true, locked: false }
  })

/** Gives the project free. The lock of another process stays, unless forced. */
export function releaseLock(
  projectPath: string,
  { force = false } = {},
): Promise<{ success: true } | Failure> {
  stopRenewing(projectPath)
  return withFileAlone(lockPath(projectPath), async () => {
    try {
      const lock = await readLock(projectPath)
      if (lock && !isOwnLock(lock) && !force) return failed(`The lock belongs to process ${lock.pid}`)
      await rm(lockPath(projectPath))
      return { success: true }
    } catch (error) {
      return failed(error)
    }
  })
}

/** Frees a project that is about to go; the answer is a refusal when somebody else has it open, or needs its files. */
export async function freeForRemoval(projectPath: string, force: boolean) {
  const refusal = force ? null : refusalOfUse(projectPath)
  if (refusal) return refusal
  const lock = await checkLock(projectPath)
  if (lock.exists && !isOwnLock(lock) && !force)
    return {
      ...failed('Projekt ist noch geöffnet. Bitte schließen Sie es zuerst.'),
      locked: true as const,
      lockInfo: lock,
    }
  if (lock.exists) await releaseLock(projectPath, { force: true })
  tellHost('projectLeaves', { path: projectPath })
  return null
}

/** Keeps the lock of the project that the editor shows younger than an hour. */
export function keepLockFresh(projectPath: string, everyMs = RENEW_MS) {
  stopRenewing(projectPath)
  const timer = setInterval(
    () =>
      mayFail('[ProjectManager] Could not renew the lock:', () =>
        withFileAlone(lockPath(projectPath), async () => {
          const lock = await readLock(projectPath)
          // After this computer slept, another one may have taken the project, and have left it again.
          const isOurs = lock ? isOwnLock(lock) : await pathExists(manifestPath(projectPath))
          if (isOurs && renewed.get(resolve(projectPath)) === timer) await writeLock(projectPath)
        }),
      ),
    everyMs,
  )
  timer.unref()
  renewed.set(resolve(projectPath), timer)
}

export function stopRenewing(projectPath: string) {
  clearInterval(renewed.get(resolve(projectPath)))
  renewed.delete(resolve(projectPath))
}

/** Whether another running process has taken the project: asked before anything is written into it. */
export async function isHeldByOther(projectPath: string): Promise<boolean> {
  const lock = await readLock(projectPath)
  return Boolean(lock && !isOwnLock(lock) && !(await staleness(lock, projectPath)))
}
