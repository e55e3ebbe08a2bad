/** What the host's own dialogs show; they look the same on every desktop and speak German. */

export interface FileFilter {
  name: string
  /** Without a dot; `*` stands for every file. */
  extensions: string[]
}

export interface OpenFileOptions extends SaveFileOptions {
  /** A folder with this file stands for it: who opens the folder has chosen the file. */
  folderFile?: string
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory' | 'showHiddenFiles')[]
}

export interface SaveFileOptions {
  title?: string
  defaultPath?: string
  buttonLabel?: string
  filters?: FileFilter[]
}

export interface MessageOptions {
  type?: 'info' | 'warning' | 'error' | 'question'
  title?: string
  message: string
  detail?: string
  buttons?: string[]
  /** The button that Enter presses; the first by default. */
  defaultId?: number
  /** What Escape and closing answer; the last button by default. */
  cancelId?: number
}

export type DialogContent =
  | { kind: 'open'; options: OpenFileOptions; places: Place[]; start: string }
  | { kind: 'save'; options: SaveFileOptions; places: Place[]; start: string; name: string }
  | { kind: 'message'; options: MessageOptions }

/** A folder at the side of the file dialogs. */
export interface Place {
  name: string
  path: string
  icon: string
}

export interface FolderEntry {
  name: string
  isFolder: boolean
  size: number
  modifiedAt: number
}

export interface ListedFolder {
  path: string
  parent: string | null
  entries: FolderEntry[]
  /** The file that was asked for, there or not; its folder is listed. */
  file?: string
}

export type FolderListing = ListedFolder | { error: string }

/** Where a dialog reaches the host: `<path>/<id>/<operation>`. */
export const DIALOG_PATH = '/__dialog'
