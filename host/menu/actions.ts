import { readFile } from 'node:fs/promises'
import type { FileFilter } from '@/common/dialogs'
import { extensionsOf } from '@/common/media'
import type { Notices } from '@/host/bridge'
import { notifyPages } from '@/host/handlers'
import { getBasePath, getCurrentProjectPath } from '@/host/projects'
import { APP_VERSION } from '@/host/system'
import { messageOf } from '@/host/utils'
import type { Shell, ShellWindow } from '@/platform/shell'

export interface MenuSurroundings {
  readonly shell: Shell | null
  readonly mainWindow: ShellWindow | null
}

type Action = (app: MenuSurroundings, shell: Shell, window: ShellWindow) => Promise<void> | void

const PROJECT_FILES: FileFilter[] = [
  { name: 'Video Editor Projekt', extensions: ['veproj', 'json'] },
  { name: 'Alle Dateien', extensions: ['*'] },
]

const mediaFiles = (): FileFilter[] => [
  { name: 'Videodateien', extensions: extensionsOf('video') },
  { name: 'Audiodateien', extensions: extensionsOf('audio') },
  { name: 'Bilddateien', extensions: extensionsOf('image') },
  { name: 'Alle Dateien', extensions: ['*'] },
]

const tell =
  <Message extends keyof Notices>(message: Message): Action =>
  () =>
    notifyPages(message)

/** Hands a project file's content to the page, which opens what it belongs to. */
export async function loadProject(shell: Shell, window: ShellWindow | null, path: string): Promise<unknown> {
  try {
    const data: unknown = JSON.parse(await readFile(path, 'utf8'))
    notifyPages('project:loaded', { path, data })
    return data
  } catch (error) {
    await shell.showMessage(window, {
      type: 'error',
      title: 'Fehler beim Laden',
      message: `Projekt konnte nicht geladen werden:\n${messageOf(error)}`,
    })
    throw error
  }
}

/** What each entry of the application's menu does. Most ask the page. */
export const MENU_ACTIONS: Readonly<Record<string, Action>> = {
  newProject: tell('menu:newProject'),
  async openProject(_, shell, window) {
    const [path] = await shell.openFileDialog(window, {
      title: 'Projekt öffnen',
      defaultPath: getBasePath(),
      filters: PROJECT_FILES,
      properties: ['openFile'],
    })
    if (path) await loadProject(shell, window, path).catch(() => {})
  },
  save: () => notifyPages('menu:saveProject', getCurrentProjectPath() ?? undefined),
  saveAs: tell('menu:saveProjectAs'),
  async importMedia(_, shell, window) {
    const paths = await shell.openFileDialog(window, {
      title: 'Medien importieren',
      filters: mediaFiles(),
      properties: ['openFile', 'multiSelections'],
    })
    if (paths.length > 0) notifyPages('menu:mediaImport', paths)
  },
  export: tell('menu:export'),
  quit: (_, _shell, window) => window.askToClose(),

  undo: tell('edit:undo'),
  redo: tell('edit:redo'),
  cut: tell('edit:cut'),
  copy: tell('edit:copy'),
  paste: tell('edit:paste'),
  split: tell('edit:split'),
  delete: tell('edit:delete'),

  zoomIn: tell('view:zoomIn'),
  zoomOut: tell('view:zoomOut'),
  zoomReset: tell('view:zoomReset'),
  fullScreen: (_, _shell, window) => window.toggleFullScreen(),
  devTools: (_, _shell, window) => window.openDevTools(),

  shortcuts: tell('help:shortcuts'),
  async about(_, shell, window) {
    await shell.showMessage(window, {
      type: 'info',
      title: 'Über Zerquill',
      message: 'Zerquill',
      detail: [
        `Version: ${APP_VERSION}`,
        `Browser: ${shell.engine}`,
        `Node.js: ${process.versions.node}`,
      ].join('\n'),
    })
  },
}
