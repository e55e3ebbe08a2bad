import { messageOf } from '@/common/basics'
import { editorSettings, type ShortcutMap } from '@/ui/settings'
import { downloadText } from '@/ui/shell/bridge'
import { globalToast } from '@/ui/shell/toast'

export function exportShortcuts() {
  const { shortcuts, exportedAt } = editorSettings.export()
  const name = `tastenkürzel-${new Date().toISOString().slice(0, 10)}.json`
  downloadText(name, JSON.stringify({ shortcuts, exportedAt }, null, 2), 'application/json')
}

/** Reads the keys of a file; they replace all earlier changes. */
function readShortcutFile(text: string): boolean {
  try {
    const shortcuts = JSON.parse(text)?.shortcuts
    if (!shortcuts || typeof shortcuts !== 'object') {
      globalToast.error('Ungültige Datei: Kein "shortcuts"-Objekt gefunden.')
      return false
    }
    const known = editorSettings.getAllShortcuts()
    const own = Object.entries(shortcuts as ShortcutMap).filter(([id]) => Object.hasOwn(known, id))
    editorSettings.import({ shortcuts: Object.fromEntries(own) })
    return true
  } catch (error) {
    globalToast.error(`Fehler beim Importieren: ${messageOf(error)}`)
    return false
  }
}

export function importShortcutFile(onImported: () => void) {
  const picker = document.createElement('input')
  picker.type = 'file'
  picker.accept = '.json'
  picker.onchange = async () => {
    const text = await picker.files?.[0]?.text()
    if (text !== undefined && readShortcutFile(text)) onImported()
  }
  picker.click()
}
