import { inWords } from '@/common/reasons'
import type { CommandContext, CommandDefinition } from '../context'
import { hasFrameExporter, runExportFrame } from '../frameExport'

/** What fails has been told by then, with its reason. */
const save = ({ ui }: CommandContext) =>
  Promise.resolve(ui?.saveProject?.(true)).catch((error) => {
    console.error('[commands] save failed:', error)
    ui?.toastError?.(`Speichern fehlgeschlagen: ${inWords(error)}`)
  })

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
