/*
 * Answers what pages ask of the file system: looking, reading, writing, copying, making folders
 * and opening things outside. Paths go through `validatePath` first and only its result is used;
 * deleting has a narrower rule of its own, `isAppTempFile`. Whole files are written by way of
 * `replaceFile`, which hands out another path to fill, while long ones arrive in pieces that are
 * appended.
 */
import { appendFile, copyFile, mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, dirname, resolve } from 'node:path'
import { ensureFolder, expectFile, pathExists, readWholeFile, replaceFile } from '@/host/ground'
import { handle, handleAnswering } from '@/host/handlers'
import { systemFolder, validatePath } from '@/host/paths'
import { openOutside } from '@/platform/shell'

/** Everything but text and bytes is left to the system to refuse. */
export function toFileData(data: unknown): string | Uint8Array {
  if (typeof data === 'string' || data instanceof Uint8Array) return data
  if (data instanceof ArrayBuffer) return new Uint8Array(data)
  const length = (data as ArrayLike<number> | null)?.length
  // Goes element by element, and each value wraps at a byte: [255, 256] becomes 255 and 0.
  if (typeof length === 'number') return Uint8Array.from(data as ArrayLike<number>)
  return data as Uint8Array
}

/** Pages may remove what they or the host put directly into the temporary folder under our prefix. */
export function isAppTempFile(filePath: unknown): boolean {
  // Resolving first takes out any "..", so the folder compared below is the one the path really
  // leads to by name. A file deeper down, such as "zq-a/b", does not count.
  const path = resolve(String(filePath ?? ''))
  const folders = [tmpdir(), systemFolder('temp')].map((folder) => resolve(folder))
  return folders.includes(dirname(path)) && basename(path).startsWith('zq-')
}

export function registerFileHandlers() {
  handle('fs:exists', async (_, filePath) => {
    // A path that is refused and one that can't be checked both answer false, never an error.
    const exists = validatePath(filePath).then(pathExists)
    return { exists: await exists.catch(() => false) }
  })
  handleAnswering('fs:stat', async (_, filePath) => {
    const info = await stat(await validatePath(filePath))
    return { success: true, size: info.size, mtimeMs: info.mtimeMs, isFile: info.isFile() }
  })
  handleAnswering(
    'fs:listDir',
    async (_, dirPath) => ({ success: true, entries: await readdir(await validatePath(dirPath)) }),
    { entries: [] },
  )
  handleAnswering('fs:readFile', async (_, filePath) => ({
    success: true,
    data: await readWholeFile(await validatePath(filePath)),
  }))
  handleAnswering('fs:writeFile', async (_, filePath, data, goesOn) => {
    const path = await validatePath(filePath)
    // The first piece comes without `goesOn` and replaces the file; later ones are added to its
    // end. If one fails, the pieces before it go as well.
    if (goesOn)
      await appendFile(path, toFileData(data)).catch(async (error) => {
        // Half of a film would only take room that is missing.
        await rm(path, { force: true })
        // Thrown on, so that the page hears why the writing failed and not merely that the file is
        // gone.
        throw error
      })
    else await replaceFile(path, (part) => writeFile(part, toFileData(data)))
    return { success: true }
  })
  handleAnswering('fs:copyFile', async (_, sourcePath, targetPath) => {
    const [source, target] = [await validatePath(sourcePath), await validatePath(targetPath)]
    // Checked before the target is touched.
    await expectFile(source)
    await replaceFile(target, (part) => copyFile(source, part))
    return { success: true, size: (await stat(target)).size, path: targetPath }
  })
  handleAnswering('fs:deleteTemp', async (_, filePath) => {
    if (!isAppTempFile(filePath)) return { success: false, error: 'not an app temp file' }
    // Without `recursive` a folder is not removed, even with the prefix; a file that is already
    // gone counts as deleted.
    await rm(resolve(filePath), { force: true })
    return { success: true }
  })
  handleAnswering('fs:mkdir', async (_, dirPath, options) => {
    const path = await validatePath(dirPath)
    // Options without `recursive` ask for exactly one new folder: it fails if the folder exists or
    // its parent is missing. Without options, missing parents are no obstacle.
    if (options && !options.recursive) await mkdir(path, options)
    else await ensureFolder(path, options?.mode)
    return { success: true }
  })
  const open = async (path: string) => {
    // A failure comes back as a text instead of being thrown; an empty one means it was opened.
    const error = await openOutside(path)
    return error ? { success: false as const, error } : { success: true as const }
  }
  handleAnswering('shell:openPath', async (_, filePath) => open(await validatePath(filePath)))
  // Whoever may open a file may see where it lies.
  handleAnswering('shell:openFolderOf', async (_, filePath) => open(dirname(await validatePath(filePath))))
}
