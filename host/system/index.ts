import type { AppWindows } from '@/platform/shell'
import { registerDialogHandlers } from './dialogs'
import { registerFileHandlers } from './files'
import { registerFrameCacheHandlers } from './frameCache'
import { registerInfoHandlers } from './info'
import { registerWatchHandlers } from './watch'

/** Answers the pages' requests for files, dialogs and facts of the system. */
export function registerSystemHandlers(app: AppWindows) {
  registerFileHandlers()
  registerWatchHandlers()
  registerDialogHandlers(app)
  registerFrameCacheHandlers()
  registerInfoHandlers(app)
}

export { initCacheDir } from './frameCache'
export { APP_VERSION } from './info'
