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
  { id: 'file.save', label: 'Speichern', category: 'Datei', run: (context) => void save(context) },
  { id: 'file.saveAs', label: 'Speichern als…', category: 'Datei', run: ({ ui }) => ui?.saveProjectAs?.() },
  { id: 'file.export', label: 'Exportieren…', category: 'Datei', run: ({ ui }) => ui?.openExport?.() },
  {
    id: 'file.exportFrame',
    label: 'Einzelbild exportieren',
    category: 'Datei',
    enabled: hasFrameExporter,
    run: runExportFrame,
  },
]
