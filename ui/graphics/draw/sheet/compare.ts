/*
 * Measures how far the GL compositor strays from the one that draws on a 2D canvas. A frame of two
 * crossing gradients is built once through editing commands and then drawn both ways for each
 * blend mode. The answer gives, by the id of the mode, the largest difference found in a channel,
 * from 0 for equal pictures to 255.
 */
import { BLEND_MODES, buildLayerTree, type CompFrame, type FrameLayer } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import { context2d, createCanvas, type DrawCanvas } from '../canvas'
import { CanvasLayerCompositor } from '../compose/canvasCompositor'
import { GlCompositor } from '../gl/glCompositor'
import { renderOnGl } from '../gl/renderFrame'

const WIDTH = 256
const HEIGHT = 64

/**
 * Spreads the colours evenly: five of them lie at 0, 0.25, 0.5, 0.75 and 1. It takes at least two,
 * as a single one would divide zero by zero.
 */
const stops = (...colors: string[]) =>
  JSON.stringify(colors.map((color, i) => ({ offset: i / (colors.length - 1), color, opacity: 100 })))

/** Two opaque layers with many colours, one across the other. */
function twoGradients(): CompFrame {
  const work = new Desk().run('comp.settings', { width: WIDTH, height: HEIGHT, background: '#000000' })
  // Start and end count from the middle of the shape, so a width of 256 runs from -128 to 128.
  const fills = [
    { stops: stops('#000000', '#ff0000', '#ffff00', '#00ff88', '#ffffff'), start: [-128, 0], end: [128, 0] },
    { stops: stops('#ffffff', '#0044ff', '#aa00aa', '#000000'), start: [0, -32], end: [0, 32] },
  ]
  for (const [i, fill] of fills.entries()) {
    const layerId = `L${i}`
    work.run('layer.new.shape', { layerId, shape: { type: 'rect' }, size: [WIDTH, HEIGHT] })
    // The shape's first fill is taken out, so that the gradient alone colours it.
    const itemPaths = [`contents/sh_${layerId}_g/items/sh_${layerId}_f`]
    work.run('shape.item.remove', { layerId, itemPaths })
    const parentPath = `contents/sh_${layerId}_g`
    work.run('shape.item.add', { layerIds: [layerId], kind: 'gfill', parentPath, itemId: `fill${i}` })
    for (const [name, value] of Object.entries(fill))
      work.run('prop.set', { layerId, path: `${parentPath}/items/fill${i}/${name}`, value })
  }
  return buildLayerTree(work.doc, work.compId, 0)
}

/**
 * A canvas that is drawn on with GL has no 2D context to read from, so its picture is copied to a
 * fresh 2D canvas first.
 */
const bytesOf = (canvas: DrawCanvas) => {
  const copy = createCanvas(WIDTH, HEIGHT)
  const context = context2d(copy)
  context.drawImage(canvas, 0, 0)
  return context.getImageData(0, 0, WIDTH, HEIGHT).data
}

/** The largest difference of any channel between the two compositors, for each blend mode. */
export function compareCompositors(): Record<string, number> {
  const frame = twoGradients()
  const target = createCanvas(WIDTH, HEIGHT)
  const compositor = new CanvasLayerCompositor(target)
  const gl = new GlCompositor()
  const differences = BLEND_MODES.map(({ id }) => {
    const [below, above] = frame.layers as [FrameLayer, FrameLayer]
    const mixed: CompFrame = { ...frame, layers: [below, { ...above, blendMode: id, opacity: 0.8 }] }
    compositor.render(mixed)
    // Read before the GL way runs, since that is handed the same compositor and could draw on its
    // canvas.
    const plain = bytesOf(target)
    const drawn = bytesOf(renderOnGl(gl, compositor, mixed).canvas)
    return [id, plain.reduce((most, value, i) => Math.max(most, Math.abs(value - drawn[i]!)), 0)]
  })
  compositor.dispose()
  return Object.fromEntries(differences)
}
