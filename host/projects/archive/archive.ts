import { readdir, rename, rm, stat } from 'node:fs/promises'
import { basename, join, relative, resolve, sep } from 'node:path'
import { codeOf } from '@/host/ground'
import { LOCK, UNFINISHED } from '../disk/layout'
import { ZipWriter } from './zip'

/** Made again by whoever opens the project; their folders are kept, empty. */
const REMADE = new Set(['cache', 'logs', '.cache'])

async function filesOf(folder: string, root = folder): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true })
  const found = await Promise.all(
    entries.map((entry) => {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) return folder === root && REMADE.has(entry.name) ? [] : filesOf(path, root)
      return entry.isFile() && entry.name !== LOCK && !UNFINISHED.test(entry.name) ? [path] : []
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
): Promise<{ path: string; bytes: number }> {
  const [root, part] = [resolve(projectPath), `${target}.part`]
  const files = (await filesOf(root)).filter((path) => path !== resolve(target) && path !== resolve(part))
  const sizes = await Promise.all(files.map(async (path) => (await unlessGone(stat(path)))?.size ?? 0))
  const all = sizes.reduce((sum, size) => sum + size, 0) || 1
  const name = basename(root)
  const zip = await ZipWriter.create(part)
  try {
    for (const folder of REMADE) if (!folder.startsWith('.')) await zip.addFolder(`${name}/${folder}`)
    let done = 0
    let told = -1
    for (const path of files)
      await unlessGone(
        zip.addFile(`${name}/${relative(root, path).split(sep).join('/')}`, path, (bytes) => {
          done += bytes
          const percent = Math.min(99, Math.floor((done / all) * 100))
          if (percent !== told) onProgress((told = percent))
        }),
      )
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
