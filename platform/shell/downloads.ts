import { copyFile, mkdtemp, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Session } from './devtools'
import type { Dialogs } from './dialogs'
import type { ShellWindow } from './types'

/** What a page gives out as a download goes where the user says. */
export async function askWhereToSave(
  browser: Session,
  dialogs: Dialogs,
  downloadsFolder: string,
  windowOf: (frameId: string) => ShellWindow | null,
) {
  const folder = await mkdtemp(join(tmpdir(), 'zq-download-'))
  const names = new Map<string, { name: string; frameId: string }>()
  browser.on('Browser.downloadWillBegin', ({ guid, suggestedFilename, frameId }) => {
    names.set(guid, { name: suggestedFilename, frameId })
  })
  browser.on('Browser.downloadProgress', async ({ guid, state }) => {
    const download = names.get(guid)
    if (state === 'inProgress' || !download) return
    names.delete(guid)
    const loaded = join(folder, guid)
    try {
      if (state !== 'completed') return
      const defaultPath = join(downloadsFolder, download.name)
      const path = await dialogs.saveFile(windowOf(download.frameId), { defaultPath })
      // The temporary folder may lie on another disk.
      if (path) await rename(loaded, path).catch(() => copyFile(loaded, path))
    } catch (error) {
      console.error('[Shell] download not saved:', error)
    } finally {
      await rm(loaded, { force: true })
    }
  })
  await browser.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  })
  return () => rm(folder, { recursive: true, force: true })
}
