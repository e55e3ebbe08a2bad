import { existsSync } from 'node:fs'
import { join, parse } from 'node:path'
import { handle } from '@/host/handlers'
import type { Shell, ShellWindow } from '@/platform/shell'

/** The running shell and its main window, as far as they exist at the moment of a request. */
export interface AppWindows {
  readonly shell: Shell | null
  readonly mainWindow: ShellWindow | null
}

/** Keeps the proposed name from standing for a file that is there already. */
export function freeDefaultPath(path: string): string {
  const { dir, name, ext } = parse(path)
  let free = path
  for (let n = 1; existsSync(free); n++) free = join(dir, `${name} (${n})${ext}`)
  return free
}

const running = ({ shell }: AppWindows): Shell => {
  if (!shell) throw new Error('There is no window yet')
  return shell
}

export function registerDialogHandlers(app: AppWindows) {
  handle('dialog:openFile', (_, options) => running(app).openFileDialog(app.mainWindow, options ?? {}))
  handle('dialog:saveFile', (_, options) => {
    const defaultPath = options?.defaultPath && freeDefaultPath(options.defaultPath)
    return running(app).saveFileDialog(app.mainWindow, { ...options, defaultPath })
  })
}
