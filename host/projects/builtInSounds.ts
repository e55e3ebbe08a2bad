/*
 * Copies a sound from the editor's own folder into the open project and registers it as an asset
 * there. Wrong names, a missing project and a missing sound are answered as failures before
 * anything is written.
 */
import { constants } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { Failure } from '@/common/results'
import { codeOf, ensureFolder, failed, pathExists } from '@/host/ground'
import { importAsset } from './importAsset'

const soundsFolder = () => resolve(import.meta.dirname, '..', 'pages', 'sfx')

/** Puts one of the editor's own sounds into a project: copied once, registered for each use. */
export async function importBuiltInSound(
  projectPath: string | null,
  fileName: string,
  folder = soundsFolder(),
): Promise<{ success: true; path: string; uuid: string | null } | Failure> {
  // Folders in the name are dropped: `../a/b.wav` becomes `b.wav`. Null becomes an empty name,
  // which the next check turns down.
  const name = basename(String(fileName ?? ''))
  if (!/\.(wav|m4a|mp3|ogg)$/i.test(name)) return failed('not a sound file')
  if (!projectPath) return failed('No project is open')
  const source = join(folder, name)
  if (!(await pathExists(source))) return failed(`sound ${name} is not bundled`)

  const path = join(projectPath, 'assets/media/audio', `sfx_${name}`)
  await ensureFolder(dirname(path))
  // An existing copy is left as it is, and its error counts as success; other errors go to the
  // caller.
  await copyFile(source, path, constants.COPYFILE_EXCL).catch((error) => {
    if (codeOf(error) !== 'EEXIST') throw error
  })
  const registered = await importAsset(projectPath, path, 'link')
  if (!registered.success) console.warn('[IPC] Built-in sound not registered:', registered.error)
  // A failed registration is no failure of the import: the file is there to be played, just
  // without an id.
  return { success: true, path, uuid: registered.success ? registered.uuid : null }
}
