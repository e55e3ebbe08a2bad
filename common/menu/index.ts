/** What an entry needs to be of use; without it the entry is greyed out or, for "dialog", left out. */
export type MenuNeed = 'editor' | 'export' | 'shortcuts'

interface AppMenuItem {
  id: string
  label: string
  /** In the words of the menu; Cmd takes the place of Ctrl on macOS. */
  keys?: string
  needs?: MenuNeed
}

export interface AppMenu {
  label: string
  items: readonly (AppMenuItem | 'divider')[]
}

/** The application's menu, the same on every system. */
export const APP_MENUS: readonly AppMenu[] = [
  {
    label: 'Datei',
    items: [
      { id: 'newProject', label: 'Neues Projekt', keys: 'Ctrl+N' },
      { id: 'openProject', label: 'Projekt öffnen...', keys: 'Ctrl+O' },
      { id: 'save', label: 'Projekt speichern', keys: 'Ctrl+S', needs: 'editor' },
      { id: 'saveAs', label: 'Speichern unter...', keys: 'Ctrl+Shift+S', needs: 'editor' },
      'divider',
      { id: 'importMedia', label: 'Medien importieren...', keys: 'Ctrl+I', needs: 'editor' },
      'divider',
      { id: 'export', label: 'Exportieren...', keys: 'Ctrl+E', needs: 'export' },
      'divider',
      { id: 'quit', label: 'Beenden', keys: 'Ctrl+Q' },
    ],
  },
  {
    label: 'Bearbeiten',
    items: [
      { id: 'undo', label: 'Rückgängig', keys: 'Ctrl+Z', needs: 'editor' },
      { id: 'redo', label: 'Wiederholen', keys: 'Ctrl+Shift+Z', needs: 'editor' },
      'divider',
      { id: 'cut', label: 'Ausschneiden', keys: 'Ctrl+X', needs: 'editor' },
      { id: 'copy', label: 'Kopieren', keys: 'Ctrl+C', needs: 'editor' },
      { id: 'paste', label: 'Einfügen', keys: 'Ctrl+V', needs: 'editor' },
      'divider',
      { id: 'split', label: 'An Playhead teilen', keys: 'Ctrl+K', needs: 'editor' },
      { id: 'delete', label: 'Löschen', keys: 'Delete', needs: 'editor' },
    ],
  },
  {
    label: 'Ansicht',
    items: [
      { id: 'zoomIn', label: 'Zoom In', keys: 'Ctrl++', needs: 'editor' },
      { id: 'zoomOut', label: 'Zoom Out', keys: 'Ctrl+-', needs: 'editor' },
      { id: 'zoomReset', label: 'Zoom zurücksetzen', keys: 'Ctrl+0', needs: 'editor' },
      'divider',
      { id: 'fullScreen', label: 'Vollbild', keys: 'F11' },
      'divider',
      { id: 'devTools', label: 'Entwicklertools', keys: 'Ctrl+Shift+I' },
    ],
  },
  {
    label: 'Hilfe',
    items: [
      { id: 'shortcuts', label: 'Shortcuts', needs: 'shortcuts' },
      'divider',
      { id: 'about', label: 'Über' },
    ],
  },
]
