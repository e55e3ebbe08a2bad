import { mkdtemp, readdir, rm, statfs } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** A browser's profile and the picture of its screen, with room to spare. */
const NEEDED_BYTES = 128 * 1024 ** 2
const MEMORY = '/dev/shm'
const NAME = /^zq-render-(\d+)-/

const isRunning = (pid: number) => {
  try {
    process.kill(pid, 0)
    return true
  } catch {
    return false
  }
}

/** What a host that was killed could not remove. */
async function sweep(parent: string) {
  for (const name of await readdir(parent).catch(() => [])) {
    const pid = Number(NAME.exec(name)?.[1])
    if (pid && !isRunning(pid)) await rm(join(parent, name), { recursive: true, force: true }).catch(() => {})
  }
}

let swept: Promise<unknown> | undefined

/** A new folder in memory where there is one: pictures written all the time should not wear out a disk. */
export async function renderFolder(): Promise<string> {
  await (swept ??= Promise.all([MEMORY, tmpdir()].map(sweep)))
  const { bavail, bsize } = await statfs(MEMORY).catch(() => ({ bavail: 0, bsize: 0 }))
  const parent = bavail * bsize > NEEDED_BYTES ? MEMORY : tmpdir()
  return mkdtemp(join(parent, `zq-render-${process.pid}-`))
}

export const removeFolder = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 10 })
