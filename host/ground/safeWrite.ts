import { randomBytes } from 'node:crypto'
import { constants } from 'node:fs'
import fs from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import { jsonOrNull, messageOf } from '@/common/basics'
import { codeOf } from './failures'
import { fileToReplace } from './ownPlace'
import { asideName, readTextFile, setAside } from './readFile'
import { makeWhole } from './replaceFile'

export interface SafeWriteOptions {
  /** Keep the previous generation as `<target>.bak`; on unless false. */
  writeBackup?: boolean
  /** What stands there is JSON, but of no use: it is kept aside and does not become the backup. */
  isDamaged?: boolean
  /** Who may read it, such as 0o600. */
  mode?: number
}

const WAITS_MS = [200, 600, 1500, 3500, 7500]
const HELD_BY_OTHERS = new Set(['EPERM', 'EBUSY', 'EACCES', 'EXDEV'])

const TEMP_NAME = /\.tmp\.[0-9a-f]{12}$/

/** The files that this process wrote last: a backup of them needs no second look at their content. */
const written = new Map<string, string>()

const signOf = (stat: { ino: number; size: number; mtimeMs: number }) =>
  `${stat.ino}:${stat.size}:${stat.mtimeMs}`

/**
 * Replaces a file so that an interruption at any moment leaves the old or the new one whole.
 * Only the rename is retried: virus scanners then have one new file to look at, not five.
 */
export async function writeFileWithRetry(
  target: string,
  content: string,
  attempts = 5,
  { writeBackup = true, isDamaged = false, mode }: SafeWriteOptions = {},
): Promise<true> {
  await fileToReplace(target)
  const temp = tempNameFor(target)
  const sign = await writeVerified(temp, content, mode)
  const isSound = await keepDamaged(target, isDamaged)
  if (writeBackup && isSound) await backUp(target)

  let blocked: unknown
  for (let attempt = 1; attempt <= attempts; attempt++) {
    try {
      await makeWritable(target)
      await fs.rename(temp, target)
      written.set(target, sign)
      if (attempt > 1) console.log(`[TimelineManager] Rename succeeded on attempt ${attempt}`)
      return true
    } catch (error) {
      if (!HELD_BY_OTHERS.has(codeOf(error) ?? '')) {
        await fs.rm(temp, { force: true }).catch(() => {})
        throw error
      }
      blocked = error
      const wait = WAITS_MS[Math.min(attempt, WAITS_MS.length) - 1]!
      console.warn(
        `[TimelineManager] Rename attempt ${attempt}/${attempts} failed (${codeOf(error)}) on ${target}, waiting ${wait}ms...`,
      )
      await sleep(wait)
    }
  }

  console.warn(
    `[TimelineManager] Rename blocked for ${attempts} attempts on ${target}; falling back to non-atomic direct write`,
  )
  // One that breaks off now would leave neither the old file nor the new one.
  if (!writeBackup && isSound) await backUp(target)
  try {
    await makeWritable(target)
    await fs.writeFile(target, content, 'utf8')
  } catch (error) {
    throw new Error(
      `Failed to write ${target} after ${attempts} rename attempts (${codeOf(blocked)}) and direct-write fallback (${codeOf(error) ?? messageOf(error)}) — destination is held by another process (antivirus scan, cloud-sync placeholder, or another editor)`,
    )
  } finally {
    await fs.rm(temp, { force: true }).catch(() => {})
  }
  console.warn(
    '[TimelineManager] Direct-write fallback succeeded — install a Windows Defender exclusion for the project directory to restore atomic saves',
  )
  return true
}

/** Removes what a process that died while writing has left in a folder. */
export async function removeLeftoverWrites(folder: string): Promise<void> {
  const names = await fs.readdir(folder).catch(() => [])
  await Promise.all(
    names
      .filter((name) => TEMP_NAME.test(name))
      .map((name) => fs.rm(`${folder}/${name}`, { force: true }).catch(() => {})),
  )
}

const tempNameFor = (target: string) => `${target}.tmp.${randomBytes(6).toString('hex')}`

const writeVerified = (temp: string, content: string, mode?: number): Promise<string> =>
  makeWhole(temp, async () => {
    const file = await fs.open(temp, 'w', mode)
    try {
      await file.writeFile(content, 'utf8')
      // Without this a power failure can leave the new name on an empty file.
      await file.sync()
    } finally {
      await file.close()
    }
    if ((await fs.readFile(temp, 'utf8')) !== content)
      throw new Error('Temp file verification failed: content mismatch')
    return signOf(await fs.stat(temp))
  })

/**
 * Whether the old file may become the backup: a broken one must not push the last good generation out of it. What
 * others have broken is kept aside, since the new file takes its place.
 */
async function keepDamaged(target: string, isDamaged: boolean): Promise<boolean> {
  const found = await fs.lstat(target).catch(() => null)
  if (!found || (!isDamaged && written.get(target) === signOf(found))) return Boolean(found)
  // The file behind a link stays where it is, and may be none of this folder's.
  if (found.isSymbolicLink()) return false
  if (found.isFile() && !target.endsWith('.json')) return true
  const text = await readTextFile(target).catch(() => null)
  // No file, or one that can't be read at the moment.
  if (text === null) {
    await setAside(target).catch((error) => console.warn(`[SafeWrite] ${target}:`, messageOf(error)))
    return false
  }
  if (isRecord(text) && !isDamaged) return true
  if (text.trim())
    await fs
      .copyFile(target, asideName(target), constants.COPYFILE_FICLONE)
      .catch((error) => console.warn(`[SafeWrite] ${target} could not be kept:`, messageOf(error)))
  return false
}

async function backUp(target: string): Promise<void> {
  const temp = tempNameFor(`${target}.bak`)
  try {
    await fs.copyFile(target, temp, constants.COPYFILE_FICLONE)
    await fs.rename(temp, `${target}.bak`)
  } catch {
    await fs.rm(temp, { force: true }).catch(() => {})
  }
}

function isRecord(text: string): boolean {
  const value = jsonOrNull(text)
  return typeof value === 'object' && value !== null
}

async function makeWritable(target: string) {
  if (process.platform === 'win32') await fs.chmod(target, 0o666).catch(() => {})
}
