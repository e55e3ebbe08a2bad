/*
 * Draws one still of a graphic at a given tick onto a canvas of its own. It waits for fonts and
 * images first, then builds the frame with motion blur, scales it to fit and renders it through a
 * compositor host that lives only for this call. The result is null where the document yields no
 * export meta.
 */
import {
  buildRenderFrame,
  type GraphicDocument,
  getGraphicExportMeta,
  graphicFontSet,
  scaleFrame,
} from '@/common/graphics'
import { createCanvas, type DrawCanvas } from '../canvas'
import { preloadGraphicImages } from '../layer'
import { loadFontSet } from './fonts'
import { LayerCompositorHost } from './host'

/** One picture of what films show of a graphic, fitted into a size, with its fonts and images. */
export async function drawGraphicPicture(
  doc: GraphicDocument,
  tick: number,
  size: { width: number; height: number },
): Promise<DrawCanvas | null> {
  const film = getGraphicExportMeta(doc)
  if (!film) return null
  await Promise.all([loadFontSet(graphicFontSet(doc)), preloadGraphicImages(doc)])
  // The smaller ratio keeps the whole picture inside the size: 1920 by 1080 into 400 by 400 gives
  // 0.208, so about 400 by 225 is covered.
  const scale = Math.min(size.width / film.width, size.height / film.height)
  const canvas = createCanvas(size.width, size.height)
  const host = new LayerCompositorHost(canvas)
  host.render(scaleFrame(buildRenderFrame(doc, film.compId, tick, { motionBlur: true }), scale))
  host.dispose()
  return canvas
}
