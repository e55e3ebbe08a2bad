import { readdir, realpath, rename, rm, stat } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { codeOf, isEqualOrUnder } from '@/host/ground'
import { validatePath } from '@/host/paths'
import { LOCK, manifestPath, UNFINISHED } from '../disk/layout'
import { ZipWriter } from './zip'

/** Made again by whoever opens the project; their folders are kept, empty. */
const REMADE = ['cache', 'logs', '.cache']
/** Only the timeline knows these clips. */
const LASTING = 'cache/reversed'

const isWithin = (path: string, folder: string) => `${path}/`.startsWith(`${folder}/`)
const isRemade = (name: string) =>
  REMADE.some((folder) => isWithin(name, folder)) && !isWithin(name, LASTING) && !isWithin(LASTING, name)

/** What a link stands for: media may lie on another disk. Null for one that leads nowhere, or in a circle. */
async function behindLink(path: string, around: readonly string[]) {
  try {
    const real = validatePath(await realpath(path))
    return around.some((folder) => isEqualOrUnder(folder, real)) ? null : { real, info: await stat(real) }
  } catch {
    return null
  }
}

/** All files of a project by the names that they have in it. */
async function filesOf(root: string, inside = '', around = [root]): Promise<string[]> {
  const entries = await readdir(join(root, inside), { withFileTypes: true })
  const found = await Promise.all(
    entries.map(async (entry) => {
      const name = inside ? `${inside}/${entry.name}` : entry.name
      if (isRemade(name) || UNFINISHED.test(name) || entry.name === LOCK) return []
      const link = entry.isSymbolicLink() ? await behindLink(join(root, name), around) : null
      const info = link?.info ?? entry
      if (info.isDirectory()) return filesOf(root, name, link ? [...around, link.real] : around)
      return info.isFile() ? [name] : []
    }),
  )
  return found.flat()
}

/** Null for what a save has removed since the folder was listed. */
const unlessGone = <T>(work: Promise<T>): Promise<T | null> =>
  work.catch((error) => {
    if (codeOf(error) === 'ENOENT') return null
    throw error
  })

/** Packs a project with its media into one file that opens as a project wherever it is unpacked. */
export async function archiveProject(
  projectPath: string,
  target: string,
  onProgress: (percent: number) => void = () => {},
  signal?: AbortSignal,
): Promise<{ path: string; bytes: number }> {
  const [root, part] = [resolve(projectPath), `${target}.part`]
  const files = (await filesOf(await realpath(root))).filter(
    (name) => ![target, part].some((own) => resolve(own) === join(root, name)),
  )
  const sizes = await Promise.all(
    files.map(async (name) => (await unlessGone(stat(join(root, name))))?.size ?? 0),
  )
  const all = sizes.reduce((sum, size) => sum + size, 0) || 1
  const name = basename(root)
  const zip = await ZipWriter.create(part)
  try {
    for (const folder of REMADE) if (!folder.startsWith('.')) await zip.addFolder(`${name}/${folder}`)
    let done = 0
    let told = -1
    for (const file of files)
      await unlessGone(
        zip.addFile(`${name}/${file}`, join(root, file), (bytes) => {
          signal?.throwIfAborted()
          done += bytes
          const percent = Math.min(99, Math.floor((done / all) * 100))
          if (percent !== told) onProgress((told = percent))
        }),
      )
    signal?.throwIfAborted()
    // A disk that was pulled out has taken the rest along.
    await stat(manifestPath(root))
    await zip.finish()
    await rename(part, target)
  } catch (error) {
    await zip.close()
    await rm(part, { force: true })
    throw error
  }
  onProgress(100)
  return { path: target, bytes: (await stat(target)).size }
}
