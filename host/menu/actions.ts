/*
 * Turns a chosen menu entry into a dialog, a message or a call on the window. What the user picks
 * in a file dialog goes to the pages as a notice, `project:loaded` with the parsed content or
 * `menu:mediaImport` with the paths, and they do the rest. When nothing is picked, no notice is
 * sent.
 */
import { readFile } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import type { FileFilter } from '@/common/dialogs'
import { CLIP_FILES, extensionsOf } from '@/common/media'
import { messageOf } from '@/host/ground'
import { notifyPages } from '@/host/handlers'
import { allowChosen } from '@/host/paths'
import { getBasePath } from '@/host/projects'
import { APP_VERSION } from '@/host/system'
import type { AppWindows, Shell, ShellWindow } from '@/platform/shell'

const MEDIA_KINDS = ['video', 'audio', 'image'] as const

/**
 * `registerMenuHandlers` calls an action only once the shell and the main window exist, so none of
 * them checks for null. It awaits what they return, so a rejection reaches the handler.
 */
type Action = (app: AppWindows, shell: Shell, window: ShellWindow) => Promise<void> | void

const PROJECT_FILES: FileFilter[] = [
  { name: 'Video Editor Projekt', extensions: ['veproj', 'json'] },
  { name: 'Alle Dateien', extensions: ['*'] },
]

/** Hands a project file's content to the page, which opens what it belongs to. */
async function loadProject(shell: Shell, window: ShellWindow | null, path: string): Promise<unknown> {
  try {
    // Any valid JSON passes: its shape is not checked here, so receivers of the notice must not
    // rely on it.
    const data: unknown = JSON.parse(await readFile(path, 'utf8'))
    notifyPages('project:loaded', { path, data })
    return data
  } catch (error) {
    await shell.showMessage(window, {
      type: 'error',
      title: 'Fehler beim Laden',
      message: `Projekt konnte nicht geladen werden:\n${messageOf(error)}`,
    })
    // Goes on to the caller after the message, so that a failed load cannot be taken for data.
    throw error
  }
}

/** The entries of the application's menu that need the host; the page carries out all others. */
export const MENU_ACTIONS: Readonly<Record<string, Action>> = {
  async openProject(_, shell, window) {
    const [path] = await shell.openFileDialog(window, {
      title: 'Projekt öffnen',
      defaultPath: getBasePath(),
      filters: PROJECT_FILES,
      folderFile: 'project.json',
      properties: ['openFile'],
    })
    if (!path) return
    // Its media and timeline lie beside the file that was chosen.
    if (basename(path) === 'project.json') allowChosen([dirname(path)])
    // The user has already been told why loading failed, so the rejection ends here.
    await loadProject(shell, window, path).catch(() => {})
  },
  async importMedia(_, shell, window) {
    const paths = await shell.openFileDialog(window, {
      title: 'Medien importieren',
      filters: [
        {
          name: 'Alle Medien',
          extensions: [...MEDIA_KINDS.flatMap(extensionsOf), ...Object.values(CLIP_FILES).flat()],
        },
        { name: 'Videodateien', extensions: extensionsOf('video') },
        { name: 'Audiodateien', extensions: extensionsOf('audio') },
        { name: 'Bilddateien', extensions: extensionsOf('image') },
        { name: 'Alle Dateien', extensions: ['*'] },
      ],
      properties: ['openFile', 'multiSelections'],
    })
    if (paths.length > 0) notifyPages('menu:mediaImport', paths)
  },
  // Asks the window to close instead of ending the process here.
  quit: (_, _shell, window) => window.askToClose(),

  fullScreen: (_, _shell, window) => window.toggleFullScreen(),
  devTools: (_, _shell, window) => window.openDevTools(),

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
