import {
  buildRenderFrame,
  findComp,
  type GraphicDocument,
  graphicFontSet,
  scaleFrame,
} from '@/common/graphics'
import { createCanvas, type DrawCanvas } from '../canvas'
import { preloadGraphicImages } from '../layer'
import { loadFontSet } from './fonts'
import { LayerCompositorHost } from './host'

/** One picture of a graphic, fitted into a size, with its fonts and images. */
export async function drawGraphicPicture(
  doc: GraphicDocument,
  tick: number,
  size: { width: number; height: number },
): Promise<DrawCanvas | null> {
  const compId = doc.settings.activeCompId
  const comp = findComp(doc, compId)
  if (!compId || !comp) return null
  await Promise.all([loadFontSet(graphicFontSet(doc)), preloadGraphicImages(doc)])
  const scale = Math.min(size.width / comp.width, size.height / comp.height)
  const canvas = createCanvas(size.width, size.height)
  const host = new LayerCompositorHost(canvas)
  host.render(scaleFrame(buildRenderFrame(doc, compId, tick, { motionBlur: true }), scale))
  host.dispose()
  return canvas
}
