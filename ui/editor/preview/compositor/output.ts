import { mayFail } from '@/common/basics'
import { CompositorEngine, type CompositorLayer, GLRenderer } from '@/ui/render/gpu'
import type { PictureElement } from '../panel/previewScope'
import type { PlacedLayer } from './placedLayers'

const GROUND = 'ground'

/** One graphics context for the whole frame; null where there is none. */
export function createOutput(canvas: HTMLCanvasElement, width: number, height: number) {
  if (width <= 0 || height <= 0) return null
  return mayFail('[CompositorPreview] Failed to initialize WebGL:', () => {
    const renderer = new GLRenderer(canvas)
    renderer.setSize(width, height)
    const { gl } = renderer
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true)
    const engine = new CompositorEngine(gl, width, height)
    const colour = new OffscreenCanvas(1, 1)
    const used = new Set<string>()
    console.log(`[CompositorPreview] Initialized ${width}x${height}`)

    const upload = (id: string, source: TexImageSource): WebGLTexture => {
      const { texture } = engine.getOrCreateLayerFB(id)
      gl.bindTexture(gl.TEXTURE_2D, texture)
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, source)
      gl.bindTexture(gl.TEXTURE_2D, null)
      used.add(id)
      return texture
    }

    const plain = (id: string, source: TexImageSource, trackId: string, order: number): CompositorLayer => ({
      trackId,
      texture: upload(id, source),
      opacity: 1,
      blendMode: 'normal',
      visible: true,
      order,
    })
    return {
      draw(
        layers: readonly PlacedLayer[],
        pictureOf: (layer: PlacedLayer) => PictureElement | undefined,
        ground: string,
      ) {
        const context = colour.getContext('2d')!
        context.fillStyle = ground
        context.fillRect(0, 0, 1, 1)
        const drawn = [plain(GROUND, colour, GROUND, 0)]
        for (const [order, layer] of layers.entries()) {
          const source = pictureOf(layer)
          if (!source) continue
          const { clip, fx, blendMode } = layer
          const own = plain(clip.layerKey, source, clip.trackId, order + 1)
          drawn.push({ ...own, opacity: fx.opacity, blendMode, fx })
        }
        engine.composite(drawn, renderer.getQuadVAO())
        // Clips that have ended need no memory any more.
        const shown = new Set([GROUND, ...layers.map(({ clip }) => clip.layerKey)])
        for (const id of used) {
          if (shown.has(id)) continue
          engine.removeLayer(id)
          used.delete(id)
        }
      },
      dispose() {
        engine.dispose()
        renderer.dispose()
        // A browser keeps only a few contexts, and ends the one of the effects for too many. A canvas that stays on
        // the page is drawn on again.
        setTimeout(() => !canvas.isConnected && gl.getExtension('WEBGL_lose_context')?.loseContext())
      },
    }
  })
}
