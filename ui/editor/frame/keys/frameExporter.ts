import { setFrameExporter } from '@/ui/editor/commands'
import { loadFrameExport } from '@/ui/export'
import { globalToast } from '@/ui/shell/toast'

setFrameExporter(async () => {
  const { exportCurrentFrame } = await loadFrameExport()
  return {
    async exportCurrentFrame(state, time) {
      const path = await exportCurrentFrame(state, time)
      if (path) globalToast.success(`Einzelbild gespeichert: ${path}`)
    },
  }
})
