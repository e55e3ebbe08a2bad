import { mkdtemp, readdir, rm, statfs } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { isRunning } from '@/platform/processes'

/** Enough for a handful of browsers with their profiles and the pictures of their screens. */
const NEEDED_BYTES = 1024 ** 3
const MEMORY = '/dev/shm'
const KIND = 'zq-render'

/** Removes folders of `folderOfProcess` whose process was killed. */
export async function removeLeftFolders(parent: string, kind: string) {
  for (const name of await readdir(parent).catch(() => [])) {
    const [pid] = name.startsWith(`${kind}-`) ? name.slice(kind.length + 1).split('-') : []
    if (!Number(pid) || isRunning(Number(pid))) continue
    await rm(join(parent, name), { recursive: true, force: true }).catch(() => {})
  }
}

/** Makes a folder that is removed later even when this process is killed: the next one does it. */
export async function folderOfProcess(parent: string, kind: string): Promise<string> {
  await removeLeftFolders(parent, kind)
  return mkdtemp(join(parent, `${kind}-${process.pid}-`))
}

/** In memory where there is enough: pictures written all the time should not wear out a disk. */
export async function renderFolder() {
  const { bavail, bsize } = await statfs(MEMORY).catch(() => ({ bavail: 0, bsize: 0 }))
  const isInMemory = bavail * bsize > NEEDED_BYTES
  return { folder: await folderOfProcess(isInMemory ? MEMORY : tmpdir(), KIND), isInMemory }
}

/** The screens of a killed application would keep their memory until the next film. */
export const removeLeftRenderFolders = () =>
  Promise.all([MEMORY, tmpdir()].map((parent) => removeLeftFolders(parent, KIND)))

export const removeFolder = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 10 })
