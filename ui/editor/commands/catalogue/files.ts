import type { CommandContext, CommandDefinition } from '../context'
import { hasFrameExporter, runExportFrame } from '../frameExport'

const SAVE_FAILED = 'Speichern fehlgeschlagen! Überprüfen Sie die Konsole für Details.'

async function save({ ui }: CommandContext) {
  try {
    if ((await ui?.saveProject?.(true)) !== false) return
  } catch (error) {
    console.error('[commands] save failed:', error)
  }
  ui?.toastError?.(SAVE_FAILED)
}

export const fileCommands: CommandDefinition[] = [
  {
    id: 'file.import',
    keys: 'Ctrl+I',
    label: 'Medien importieren…',
    category: 'Datei',
    run: () => void globalThis.desktopApi?.menu.choose('importMedia'),
  },
  {
    id: 'file.save',
    keys: 'Ctrl+S',
    label: 'Speichern',
    category: 'Datei',
    run: (context) => void save(context),
  },
  {
    id: 'file.saveAs',
    keys: 'Ctrl+Shift+S',
    label: 'Speichern als…',
    category: 'Datei',
    run: ({ ui }) => ui?.saveProjectAs?.(),
  },
  {
    id: 'file.export',
    keys: 'Ctrl+E',
    label: 'Exportieren…',
    category: 'Datei',
    needs: 'openExport',
    run: ({ ui }) => ui?.openExport?.(),
  },
  {
    id: 'file.exportFrame',
    keys: 'Shift+E',
    label: 'Einzelbild exportieren',
    category: 'Datei',
    enabled: hasFrameExporter,
    run: runExportFrame,
  },
]
