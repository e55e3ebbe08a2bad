import { isGraphicProjectExport } from '@/common/graphics'
import { desktop } from '@/host/bridge'
import { findFormat } from '../presets'
import { askSavePath } from '../savePath'
import type { ExportedFilm, FilmOrder } from './film'

interface Written {
  content: string | Uint8Array
  warnings: string[]
}

type Write = (order: FilmOrder) => Promise<Written>

const drawingOf = ({ state, settings, canvas, baseName }: FilmOrder) => ({
  name: state.projectName || baseName,
  tracks: state.tracks,
  compositions: state.compositions,
  // Drawings have no pixels: whoever shows them chooses their size.
  resolution: canvas,
  fps: settings.fps,
  duration: state.projectDuration || undefined,
})

/** Formats that hold drawn shapes and texts instead of pictures. */
const DRAWINGS: Readonly<Record<string, Write>> = {
  async lottie(order) {
    const { exportCompositionToLottie } = await import('@/common/graphics/lottie')
    const { json, warnings } = exportCompositionToLottie(drawingOf(order))
    return { content: JSON.stringify(json, null, 2), warnings }
  },
  async mogrt(order) {
    const { exportLottieBasedMogrt } = await import('@/ui/graphics/export')
    const { essentialGraphics } = order.state
    return exportLottieBasedMogrt({
      ...drawingOf(order),
      projectName: order.state.projectName,
      essentialGraphics,
    })
  },
}

export const isDrawingFormat = (format: string): boolean => Object.hasOwn(DRAWINGS, format)

/** Asks for a place and writes the drawn clips there; null when the user gives no place. */
export async function exportDrawing(order: FilmOrder): Promise<ExportedFilm | null> {
  const { settings, state, baseName, onProgress } = order
  if (isGraphicProjectExport(state)) throw new Error('Ein Grafik-Projekt wird als MP4 oder MOV exportiert.')
  const { label, extension } = findFormat(settings.format)!
  onProgress({ percent: 0, status: 'Wähle Speicherort...' })
  const path = await askSavePath(`${label} exportieren nach...`, baseName, extension, label)
  if (!path) return null
  onProgress({ percent: 30, status: `${label} wird generiert...` })
  const { content, warnings } = await DRAWINGS[settings.format]!(order)
  const answer = await desktop().fs.writeFile(path, content)
  if (!answer.success) throw new Error(answer.error)
  return { path, captionsPath: null, warnings: [...new Set(warnings)] }
}
