import { handle } from '@/host/handlers'
import { MENU_ACTIONS, type MenuSurroundings } from './actions'

/** The pages draw the menu; what an entry does is decided here. */
export function registerMenuHandlers(app: MenuSurroundings) {
  handle('menu:choose', async (_, id) => {
    const { shell, mainWindow } = app
    if (!shell || !mainWindow || !Object.hasOwn(MENU_ACTIONS, id)) return
    await MENU_ACTIONS[id]!(app, shell, mainWindow)
  })
}
