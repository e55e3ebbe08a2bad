/*
 * Has the browser put downloads into a temporary folder and moves each to where the user wants it.
 * The start of a download is noted under its guid; once its progress reports an end, the note is
 * taken out and, if it completed, the save dialog opens and moveTo does the rest. A failure is
 * logged and told in a message. The caller gets back a function that removes the temporary folder.
 */
import { copyFile, mkdtemp, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, extname, join } from 'node:path'
import { succeeds } from '@/common/async'
import type { Session } from './devtools'
import type { Dialogs } from './dialogs'
import { filtersOfField } from './fileDialogs'
import type { ShellOptions, ShellWindow } from './types'

/** The temporary folder mostly lies on another disk. A copy that breaks off takes nothing that stood in its place. */
async function moveTo(path: string, loaded: string) {
  // Renaming fails from one disk to another. The copy therefore goes beside the target first, so
  // that the last rename stays on one disk and replaces the old file in one step.
  if (await succeeds(rename(loaded, path))) return
  const part = `${path}.part-${basename(loaded)}`
  try {
    await copyFile(loaded, part)
    await rename(part, path)
  } catch (error) {
    await rm(part, { force: true }).catch(() => {})
    throw error
  }
}

/** What a page gives out as a download goes where the user says. */
export async function askWhereToSave(
  browser: Pick<Session, 'on' | 'send'>,
  dialogs: Pick<Dialogs, 'saveFile' | 'message'>,
  { downloadsFolder, reasonOf }: Pick<ShellOptions, 'downloadsFolder' | 'reasonOf'>,
  windowOf: (frameId: string) => ShellWindow | null,
) {
  const folder = await mkdtemp(join(tmpdir(), 'zq-download-'))
  const begun = new Map<string, { suggestedFilename: string; frameId: string }>()
  browser.on('Browser.downloadWillBegin', (download) => void begun.set(download.guid, download))
  browser.on('Browser.downloadProgress', async ({ guid, state }) => {
    const download = begun.get(guid)
    if (state === 'inProgress' || !download) return
    // Taken out before the dialog opens, so a further report for this guid does not ask again.
    begun.delete(guid)
    const loaded = join(folder, guid)
    const window = windowOf(download.frameId)
    try {
      // A cancelled download ends here without a dialog; the finally block still removes what was
      // loaded.
      if (state !== 'completed') return
      const defaultPath = join(downloadsFolder, download.suggestedFilename)
      const filters = filtersOfField(extname(download.suggestedFilename))
      const path = await dialogs.saveFile(window, { defaultPath, filters })
      // Without a path the user has declined, and the loaded file is discarded below.
      if (path) await moveTo(path, loaded)
    } catch (error) {
      console.error('[Shell] download not saved:', error)
      const message = `„${download.suggestedFilename}“ wurde nicht gespeichert.`
      await dialogs
        .message(window, { type: 'error', title: 'Speichern', message, detail: reasonOf(error) })
        .catch(() => {}) // its window has gone meanwhile
    } finally {
      await rm(loaded, { force: true }).catch(() => {})
    }
  })
  // Sent after both listeners are in place, so that no download starts unnoticed. With
  // allowAndName the file is called by its guid, which the path in loaded relies on.
  await browser.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    downloadPath: folder,
    eventsEnabled: true,
  })
  return () => rm(folder, { recursive: true, force: true })
}
