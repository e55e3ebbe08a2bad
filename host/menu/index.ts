import { handle } from '@/host/handlers'
import type { AppWindows } from '@/platform/shell'
import { MENU_ACTIONS } from './actions'

/** The pages draw the menu; what an entry does is decided here. */
export function registerMenuHandlers(app: AppWindows) {
  handle('menu:choose', async (_, id) => {
    const { shell, mainWindow } = app
    if (!shell || !mainWindow || !Object.hasOwn(MENU_ACTIONS, id)) return
    await MENU_ACTIONS[id]!(app, shell, mainWindow)
  })
}
