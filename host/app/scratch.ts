import { tmpdir } from 'node:os'
import { folderOfProcess, removeFolder } from '@/platform/shell'

let folder: string | undefined

/** Whatever this process and its children put aside lies in one folder, so that nothing of it stays. */
export async function claimScratchFolder() {
  folder = await folderOfProcess(tmpdir(), 'zq-app')
  for (const name of ['TMPDIR', 'TMP', 'TEMP']) process.env[name] = folder
}

export async function removeScratchFolder() {
  // Where something still writes into it, the next start removes it.
  if (folder) await removeFolder(folder).catch(() => {})
}
