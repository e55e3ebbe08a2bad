/*
 * Passes both file dialogs on to the shell, looked up at each call: handlers may be registered
 * before a window exists, but asking then throws.
 */
import { handle } from '@/host/handlers'
import type { AppWindows, Shell } from '@/platform/shell'

const running = ({ shell }: AppWindows): Shell => {
  if (!shell) throw new Error('There is no window yet')
  return shell
}

export function registerDialogHandlers(app: AppWindows) {
  handle('dialog:openFile', (_, options) => running(app).openFileDialog(app.mainWindow, options ?? {}))
  handle('dialog:saveFile', (_, options) => running(app).saveFileDialog(app.mainWindow, options ?? {}))
}
