import type { AppWindows } from '@/platform/shell'

/** What the running application consists of; there is one of it for each process. */
export const app: AppWindows = { shell: null, mainWindow: null }

export const focusMainWindow = () => app.mainWindow?.focus()
