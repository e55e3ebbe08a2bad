/*
 * Registers the export of a single frame; the exporter is loaded on request, and without a path no
 * message appears.
 */
import { setFrameExporter } from '@/ui/editor/commands'
import { loadFrameExport } from '@/ui/export'
import { globalToast } from '@/ui/shell/toast'

setFrameExporter(async (state, time) => {
  const { exportCurrentFrame } = await loadFrameExport()
  const path = await exportCurrentFrame(state, time)
  if (path) globalToast.success(`Einzelbild gespeichert: ${path}`)
})
