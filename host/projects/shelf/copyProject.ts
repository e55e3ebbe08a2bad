import { randomUUID } from 'node:crypto'
import { constants } from 'node:fs'
import { cp, lstat, realpath } from 'node:fs/promises'
import { dirname, relative, resolve } from 'node:path'
import { validateProjectName } from '@/common/names'
import type { Failure } from '@/common/results'
import { failed, pathExists, writeJsonFile } from '@/host/ground'
import { DELETED_MARKER, LOCK, MANIFEST, manifestPath, UNFINISHED } from '../disk/layout'
import { placeNamed } from '../disk/moveFolder'
import { makeWritable } from '../disk/removeTree'
import { makeFolder } from '../disk/wholeFolder'
import { readManifest } from '../manifest/manifestFile'

type CopyAnswer = { success: true; projectPath: string; projectId: string } | Failure

/** What belongs to the original alone. Edits that it has not saved yet are offered there. */
const LEFT_BEHIND = new Set([LOCK, DELETED_MARKER, MANIFEST, 'logs', 'timeline/unsaved.json'])

/** A pipe, or what a save has removed since its folder was listed, ends no copy. */
const isCopied = (path: string) =>
  lstat(path).then(
    (found) => found.isFile() || found.isDirectory() || found.isSymbolicLink(),
    () => false,
  )

/** Copies a project with all its media into a folder beside it. The copy is a project of its own. */
export async function copyProject(projectPath: string, name: string): Promise<CopyAnswer> {
  const check = validateProjectName(name)
  if (!check.valid) return failed(check.error)
  try {
    const target = await placeNamed(dirname(resolve(projectPath)), name)
    // Its folder may lie on another disk, behind a link.
    const source = await realpath(projectPath)
    const manifest = await readManifest(source)
    if (await pathExists(target)) return failed('Ein Projekt mit diesem Namen existiert bereits')
    const projectId = randomUUID()
    const own = { project_id: projectId, name, created_at: new Date().toISOString() }
    await makeFolder(target, async (folder) => {
      await cp(source, folder, {
        recursive: true,
        mode: constants.COPYFILE_FICLONE,
        filter: async (path) =>
          !UNFINISHED.test(path) &&
          !LEFT_BEHIND.has(relative(source, path).replaceAll('\\', '/')) &&
          (await isCopied(path)),
      })
      await makeWritable(folder)
      // Of a project whose disk was pulled out, the copy has only a part.
      await readManifest(source)
      await writeJsonFile(manifestPath(folder), { ...manifest, ...own }, { writeBackup: false })
    })
    return { success: true, projectPath: target, projectId }
  } catch (error) {
    console.error('[ProjectManager] Error copying project:', error)
    return failed(error)
  }
}
