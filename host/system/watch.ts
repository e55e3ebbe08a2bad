import { type FSWatcher, watch } from 'node:fs'
import { stat } from 'node:fs/promises'
import { basename, dirname, resolve } from 'node:path'
import { handle, handleAnswering, notifyKey } from '@/host/handlers'
import { validatePath } from '@/host/paths'

const watchers = new Map<string, FSWatcher>()

/**
 * Tells of every change of one file. Its folder is what is watched: many programs save into a new
 * file and put it in the old one's place, which ends a watch on the file itself.
 */
async function watchFile(path: string, onChange: (eventType: 'change' | 'rename') => void) {
  await stat(path)
  const name = basename(path)
  return watch(dirname(path), { persistent: false }, (eventType, changed) => {
    if (changed === name) onChange(eventType)
  })
}

export function registerWatchHandlers() {
  handleAnswering('file:watch', async (_, filePath) => {
    const path = await validatePath(filePath)
    if (!watchers.has(path)) {
      const watcher = await watchFile(path, (eventType) => notifyKey('file:changed', path, { eventType }))
      // Two requests may have come while the file was looked at.
      if (watchers.has(path)) watcher.close()
      else watchers.set(path, watcher)
      watcher.on('error', () => {})
    }
    return { success: true }
  })
  handle('file:unwatch', (_, filePath) => {
    const path = resolve(String(filePath ?? ''))
    watchers.get(path)?.close()
    watchers.delete(path)
    return { success: true }
  })
}
