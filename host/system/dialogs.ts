import { handle } from '@/host/handlers'
import type { Shell, ShellWindow } from '@/platform/shell'

/** The running shell and its main window, as far as they exist at the moment of a request. */
export interface AppWindows {
  readonly shell: Shell | null
  readonly mainWindow: ShellWindow | null
}

const running = ({ shell }: AppWindows): Shell => {
  if (!shell) throw new Error('There is no window yet')
  return shell
}

export function registerDialogHandlers(app: AppWindows) {
  handle('dialog:openFile', (_, options) => running(app).openFileDialog(app.mainWindow, options ?? {}))
  handle('dialog:saveFile', (_, options) => running(app).saveFileDialog(app.mainWindow, options ?? {}))
}
