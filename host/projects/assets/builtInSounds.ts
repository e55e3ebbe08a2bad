import { copyFile, stat } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import type { Failure } from '@/common/results'
import { failed, pathExists, replaceFile } from '@/host/ground'
import { importAsset } from './importAsset'

const isCopyOf = async (source: string, path: string) =>
  (await stat(source)).size === (await stat(path).catch(() => null))?.size

/** Puts one of the editor's own sounds into a project: copied once, registered for each use. */
export async function importBuiltInSound(
  projectPath: string | null,
  fileName: string,
  folder = resolve(import.meta.dirname, '..', 'pages', 'sfx'),
): Promise<{ success: true; path: string; uuid: string | null } | Failure> {
  const name = basename(String(fileName ?? ''))
  if (!/\.(wav|m4a|mp3|ogg)$/i.test(name)) return failed('not a sound file')
  if (!projectPath) return failed('No project is open')
  const source = join(folder, name)
  if (!(await pathExists(source))) return failed(`sound ${name} is not bundled`)

  const path = join(projectPath, 'assets/media/audio', `sfx_${name}`)
  // One that a full disk or another request has cut off is no sound.
  if (!(await isCopyOf(source, path))) await replaceFile(path, (part) => copyFile(source, part))
  const registered = await importAsset(projectPath, path, 'link')
  if (!registered.success) console.warn('[IPC] Built-in sound not registered:', registered.error)
  return { success: true, path, uuid: registered.success ? registered.uuid : null }
}
