import type { Shell, ShellWindow } from '@/platform/shell'

/** What the running application consists of; there is one of it for each process. */
export const app: { shell: Shell | null; mainWindow: ShellWindow | null } = { shell: null, mainWindow: null }

export const focusMainWindow = () => app.mainWindow?.focus()
