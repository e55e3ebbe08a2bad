import { readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { hostname, userInfo } from 'node:os'
import { join, resolve } from 'node:path'
import type { ProjectLock } from '@/common/project'
import { codeOf, failed, messageOf, readJsonFile, withFileAlone, writeJsonFile } from '@/host/utils'
import { LOCK } from './layout'

export type LockStatus = { exists: false; stale?: true } | ({ exists: true } & ProjectLock)
export type LockAnswer =
  { success: true; locked: false } | { success: false; locked: true; lockInfo: ProjectLock }

const STALE_MS = 3_600_000
const RENEW_MS = 300_000

const lockPath = (projectPath: string) => join(projectPath, LOCK)
const ageOf = (lock: ProjectLock) => Date.now() - Date.parse(lock.openedAt)

/** Locks that this process keeps young; those of projects nobody edits any more may grow stale. */
const renewed = new Map<string, NodeJS.Timeout>()

/** Linux gives threads numbers as processes have them, so one may carry the number of a host that died. */
function isThread(id: number): boolean {
  try {
    const group = /^Tgid:\s*(\d+)/m.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1]
    return group !== undefined && Number(group) !== id
  } catch {
    return false
  }
}

export function isRunning(pid: number): boolean {
  if (!Number.isInteger(pid) || pid <= 0) return false
  try {
    process.kill(pid, 0)
    return !isThread(pid)
  } catch (error) {
    // A process of another user may not be asked, so it is there.
    return codeOf(error) === 'EPERM'
  }
}

async function readLock(projectPath: string): Promise<ProjectLock | null> {
  const lock = await readJsonFile<ProjectLock>(lockPath(projectPath)).catch(() => null)
  return lock && typeof lock === 'object' ? lock : null
}

const writeLock = (projectPath: string) =>
  writeJsonFile(
    lockPath(projectPath),
    {
      user: userInfo().username,
      hostname: hostname(),
      pid: process.pid,
      openedAt: new Date().toISOString(),
    } satisfies ProjectLock,
    { writeBackup: false },
  )

/** Whether somebody has the project open; a lock nobody holds any more is removed on the way. */
export function checkLock(projectPath: string): Promise<LockStatus> {
  return withFileAlone(lockPath(projectPath), async () => {
    const lock = await readLock(projectPath)
    if (!lock) return { exists: false }
    const age = ageOf(lock)
    if (lock.pid && !isRunning(lock.pid))
      console.log(`[ProjectManager] Stale lock detected (PID ${lock.pid} not running), removing...`)
    else if (age > STALE_MS)
      console.log(
        `[ProjectManager] Stale lock detected (age: ${Math.floor(age / 60_000)} minutes), removing...`,
      )
    else return { exists: true, ...lock }
    await rm(lockPath(projectPath)).catch((error) =>
      console.warn('[ProjectManager] Could not remove stale lock:', messageOf(error)),
    )
    return { exists: false, stale: true }
  })
}

export function acquireLock(projectPath: string, { force = false } = {}): Promise<LockAnswer> {
  return withFileAlone(lockPath(projectPath), async () => {
    const lock = await readLock(projectPath)
    if (lock?.pid === process.pid) console.log('[ProjectManager] Overwriting own lock')
    else if (lock) {
      const isHeld = isRunning(lock.pid)
      if (isHeld && ageOf(lock) < STALE_MS && !force) return { success: false, locked: true, lockInfo: lock }
      if (!isHeld || ageOf(lock) >= STALE_MS)
        console.log('[ProjectManager] Removing stale lock before acquiring new one')
    }
    await writeLock(projectPath)
    return { success: true, locked: false }
  })
}

/** Gives the project free. The lock of another process stays, unless forced. */
export function releaseLock(
  projectPath: string,
  { force = false } = {},
): Promise<{ success: true } | { success: false; error: string }> {
  stopRenewing(projectPath)
  return withFileAlone(lockPath(projectPath), async () => {
    try {
      const lock = await readLock(projectPath)
      if (lock && lock.pid !== process.pid && !force) return failed(`The lock belongs to process ${lock.pid}`)
      await rm(lockPath(projectPath))
      return { success: true }
    } catch (error) {
      return failed(error)
    }
  })
}

/** Keeps the lock of the project that the editor shows younger than an hour. */
export function keepLockFresh(projectPath: string, everyMs = RENEW_MS) {
  stopRenewing(projectPath)
  const timer = setInterval(
    () =>
      withFileAlone(lockPath(projectPath), async () => {
        const isOurs = (await readLock(projectPath))?.pid === process.pid
        if (isOurs && renewed.get(resolve(projectPath)) === timer) await writeLock(projectPath)
      }).catch((error) => console.warn('[ProjectManager] Could not renew the lock:', messageOf(error))),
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
  return Boolean(lock && lock.pid !== process.pid && isRunning(lock.pid) && !(ageOf(lock) >= STALE_MS))
}
