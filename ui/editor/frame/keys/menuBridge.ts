/*
 * Connects the menu events of the desktop host to the editor's command ids. A table pairs each
 * event with its command, and one pass over it hands the host a callback for each pair. Whichever
 * call first finds a host supplies the `run` that all these callbacks keep, so it has to work for
 * editors opened later too.
 */
import type { DesktopApi } from '@/host/bridge'

type Subscribe = (callback: () => void) => void

/** What each event of the host's menu runs. */
const MENU_COMMAND_BRIDGE: readonly (readonly [
  name: string,
  subscribe: (api: DesktopApi) => Subscribe,
  id: string,
])[] = [
  ['onUndo', (api) => api.edit.onUndo, 'edit.undo'],
  ['onRedo', (api) => api.edit.onRedo, 'edit.redo'],
  ['onCut', (api) => api.edit.onCut, 'edit.cut'],
  ['onCopy', (api) => api.edit.onCopy, 'edit.copy'],
  ['onPaste', (api) => api.edit.onPaste, 'edit.paste'],
  ['onSplit', (api) => api.edit.onSplit, 'timeline.split'],
  ['onDelete', (api) => api.edit.onDelete, 'edit.delete'],
  ['onZoomIn', (api) => api.view.onZoomIn, 'timeline.zoomIn'],
  ['onZoomOut', (api) => api.view.onZoomOut, 'timeline.zoomOut'],
  ['onZoomReset', (api) => api.view.onZoomReset, 'timeline.fitToWindow'],
  ['onSaveProject', (api) => api.menu.onSaveProject, 'file.save'],
  ['onSaveProjectAs', (api) => api.menu.onSaveProjectAs, 'file.saveAs'],
  ['onExport', (api) => api.menu.onExport, 'file.export'],
  ['onShortcuts', (api) => api.help.onShortcuts, 'view.keyboardShortcuts'],
]

let subscribed = false

/** The host's menu events can't be unsubscribed, so the page subscribes once for all its editors. */
export function subscribeMenuBridge(run: (id: string) => void) {
  const api = (globalThis as { desktopApi?: DesktopApi }).desktopApi
  // Without a host the flag stays false, so a later call can still subscribe.
  if (subscribed || !api) return
  subscribed = true
  for (const [name, subscribe, id] of MENU_COMMAND_BRIDGE) {
    // Looking up the event is inside the `try` as well: if one group or event is absent, the
    // remaining entries are still connected.
    try {
      subscribe(api)(() => run(id))
    } catch (error) {
      console.warn('[shortcuts] menu subscription failed:', name, error)
    }
  }
}
