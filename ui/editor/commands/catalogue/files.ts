import { inWords } from '@/common/reasons'
import type { CommandContext } from '../context'
import { hasFrameExporter, runExportFrame } from '../frameExport'
import { inCategory } from './inCategory'

/** What fails has been told by then, with its reason. */
const save = ({ ui }: CommandContext) =>
  Promise.resolve(ui?.saveProject?.(true)).catch((error) => {
    console.error('[commands] save failed:', error)
    ui?.toastError?.(`Speichern fehlgeschlagen: ${inWords(error)}`)
  })

export const fileCommands = inCategory('Datei', [
  {
    id: 'file.import',
    keys: 'Ctrl+I',
    label: 'Medien importieren…',
    run: () => void globalThis.desktopApi?.menu.choose('importMedia'),
  },
  { id: 'file.save', keys: 'Ctrl+S', label: 'Speichern', run: (context) => void save(context) },
  {
    id: 'file.saveAs',
    keys: 'Ctrl+Shift+S',
    label: 'Speichern als…',
    run: ({ ui }) => ui?.saveProjectAs?.(),
  },
  {
    id: 'file.export',
    keys: 'Ctrl+E',
    label: 'Exportieren…',
    needs: 'openExport',
    run: ({ ui }) => ui?.openExport?.(),
  },
  {
    id: 'file.exportFrame',
    keys: 'Shift+E',
    label: 'Einzelbild exportieren',
    enabled: hasFrameExporter,
    run: runExportFrame,
  },
])
