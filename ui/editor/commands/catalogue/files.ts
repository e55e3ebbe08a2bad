import { inWords } from '@/common/reasons'
import type { CommandContext } from '../context'
import { hasFrameExporter, runExportFrame } from '../frameExport'
import { command, inCategory } from './inCategory'

/** What fails has been told by then, with its reason. */
const save = ({ ui }: CommandContext) =>
  Promise.resolve(ui?.saveProject?.(true)).catch((error) => {
    console.error('[commands] save failed:', error)
    ui?.toastError?.(`Speichern fehlgeschlagen: ${inWords(error)}`)
  })

export const fileCommands = inCategory('Datei', [
  command('file.import', 'Ctrl+I', 'Medien importieren…', {
    run: () => void globalThis.desktopApi?.menu.choose('importMedia'),
  }),
  command('file.save', 'Ctrl+S', 'Speichern', { run: (context) => void save(context) }),
  command('file.saveAs', 'Ctrl+Shift+S', 'Speichern als…', { run: ({ ui }) => ui?.saveProjectAs?.() }),
  command('file.export', 'Ctrl+E', 'Exportieren…', {
    needs: 'openExport',
    run: ({ ui }) => ui?.openExport?.(),
  }),
  command('file.exportFrame', 'Shift+E', 'Einzelbild exportieren', {
    enabled: hasFrameExporter,
    run: runExportFrame,
  }),
])
