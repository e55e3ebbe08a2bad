/*
 * Describes the application's menu as plain data: titled menus that hold entries and dividers in
 * the order in which they are listed. An entry either names an editor command, whose id the type
 * checker compares with the command union, or has just its own id for the host to act on. Nothing
 * here runs a command or draws a menu. The command type is passed on too, so that users of the
 * menu need one import.
 */
import type { CommandId } from './commandIds'

export type { CommandId } from './commandIds'

interface AppMenuItem {
  /**
   * Not the command's name: 'zoomReset' runs 'timeline.fitToWindow'. No two entries share an id
   * across the menus, so it can tell them apart without the menu's label.
   */
  id: string
  /**
   * Shown as it stands, in German.
   */
  label: string
  /** The editor's command that the entry runs; its key is shown. All others are carried out by the host. */
  command?: CommandId
  /** For entries without a command, in the words of the menu. */
  keys?: string
}

export interface AppMenu {
  label: string
  /**
   * Dividers are bare strings without an id, so tell them apart before reading an entry's fields.
   * Readonly holds for the type checker only; the list isn't frozen.
   */
  items: readonly (AppMenuItem | 'divider')[]
}

/** The application's menu, the same on every system. */
export const APP_MENUS: readonly AppMenu[] = [
  {
    label: 'Datei',
    items: [
      { id: 'newProject', label: 'Neues Projekt', keys: 'Ctrl+N' },
      { id: 'openProject', label: 'Projekt öffnen...', keys: 'Ctrl+O' },
      { id: 'save', label: 'Projekt speichern', command: 'file.save' },
      { id: 'saveAs', label: 'Speichern unter...', command: 'file.saveAs' },
      'divider',
      { id: 'importMedia', label: 'Medien importieren...', command: 'file.import' },
      'divider',
      { id: 'export', label: 'Exportieren...', command: 'file.export' },
      'divider',
      { id: 'quit', label: 'Beenden', keys: 'Ctrl+Q' },
    ],
  },
  {
    label: 'Bearbeiten',
    items: [
      { id: 'undo', label: 'Rückgängig', command: 'edit.undo' },
      { id: 'redo', label: 'Wiederholen', command: 'edit.redo' },
      'divider',
      { id: 'cut', label: 'Ausschneiden', command: 'edit.cut' },
      { id: 'copy', label: 'Kopieren', command: 'edit.copy' },
      { id: 'paste', label: 'Einfügen', command: 'edit.paste' },
      'divider',
      { id: 'split', label: 'An Playhead teilen', command: 'timeline.split' },
      { id: 'delete', label: 'Löschen', command: 'edit.delete' },
    ],
  },
  {
    label: 'Ansicht',
    items: [
      { id: 'zoomIn', label: 'Zoom In', command: 'timeline.zoomIn' },
      { id: 'zoomOut', label: 'Zoom Out', command: 'timeline.zoomOut' },
      { id: 'zoomReset', label: 'Zoom zurücksetzen', command: 'timeline.fitToWindow' },
      'divider',
      { id: 'fullScreen', label: 'Vollbild', keys: 'F11' },
      { id: 'secondScreen', label: 'Vorschau auf zweitem Bildschirm', command: 'view.secondScreen' },
      { id: 'resetLayout', label: 'Layout zurücksetzen', command: 'view.resetLayout' },
      'divider',
      { id: 'devTools', label: 'Entwicklertools', keys: 'Ctrl+Shift+I' },
    ],
  },
  {
    label: 'Hilfe',
    items: [
      { id: 'shortcuts', label: 'Shortcuts', command: 'view.keyboardShortcuts' },
      'divider',
      { id: 'about', label: 'Über' },
    ],
  },
]
