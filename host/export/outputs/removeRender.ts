import { rm } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { failed, isEqualOrUnder, pathExists } from '@/host/ground'
import { validatePath } from '@/host/paths'
import { extensionOf } from './outputPath'

/** Removes a film that a newer one replaces. */
export async function removeRender(projectPath: string, filePath: string) {
  try {
    const renders = join(await validatePath(projectPath), 'Renders')
    const path = resolve(filePath || '')
    if (!isEqualOrUnder(path, renders) || path === renders || extensionOf(path) !== '.mp4') {
      throw new Error('Nur Dateien im Renders-Ordner des Projekts können gelöscht werden.')
    }
    const removed = await pathExists(path)
    await rm(path, { force: true })
    return { success: true as const, removed }
  } catch (error) {
    return { ...failed(error), removed: false as const }
  }
}
