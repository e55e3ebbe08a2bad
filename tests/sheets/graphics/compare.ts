/*
 * Checks drawing paths against each other by the largest difference of a channel, from 0 to 255.
 * One comparison sets the canvas compositor against the GL one for the blend modes, one sets a
 * nested composition against its own layers at a larger scale, and one sets composited layers
 * against direct drawing. Frames come from documents built by commands, and a canvas compositor is
 * reused within a comparison, so pixels are read out before its next render.
 */
import { BLEND_MODES, buildLayerTree, type CompFrame, type FrameLayer, scaleFrame } from '@/common/graphics'
import { COMP, Desk } from '@/common/graphics/testing'
import {
  context2d,
  createCanvas,
  type DrawCanvas,
  matrixOf,
  pageTextMeasurer,
} from '@/ui/render/graphics/canvas'
import { CanvasLayerCompositor } from '@/ui/render/graphics/compose/canvasCompositor'
import { GlCompositor } from '@/ui/render/graphics/gl/glCompositor'
import { renderOnGl } from '@/ui/render/graphics/gl/renderFrame'
import { paintShapeDraws } from '@/ui/render/graphics/layer/shape'
import { drawText } from '@/ui/render/graphics/layer/text'

const WIDTH = 256
const HEIGHT = 64
const MIDDLE: [number, number] = [WIDTH / 2, HEIGHT / 2]

/**
 * Spreads the colours evenly from 0 to 1: five colours get 0, 0.25, 0.5, 0.75 and 1. At least two
 * are needed, as a single one would divide 0 by 0. The result is a string because the property
 * takes its stops as JSON.
 */
const stops = (...colors: string[]) =>
  JSON.stringify(colors.map((color, i) => ({ offset: i / (colors.length - 1), color, opacity: 100 })))

/** Two opaque layers with many colours, one across the other. */
function twoGradients(): CompFrame {
  const work = new Desk().run('comp.settings', { width: WIDTH, height: HEIGHT, background: '#000000' })
  // The first gradient runs along the width and the second along the height, so many pairs of
  // colours meet somewhere in the picture. The ends are half of WIDTH and HEIGHT away from the
  // middle. The keys double as property names in the paths below.
  const fills = [
    { stops: stops('#000000', '#ff0000', '#ffff00', '#00ff88', '#ffffff'), start: [-128, 0], end: [128, 0] },
    { stops: stops('#ffffff', '#0044ff', '#aa00aa', '#000000'), start: [0, -32], end: [0, 32] },
  ]
  for (const [i, fill] of fills.entries()) {
    const layerId = `L${i}`
    work.run('layer.new.shape', { layerId, shape: { type: 'rect' }, size: [WIDTH, HEIGHT] })
    // The fill that comes with the new shape is taken out by its id, which is derived from the
    // layer id, and the gradient is then added to the same group.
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
 * Draws onto a fresh 2D canvas first, so that pixels can be read the same way whichever compositor
 * made the picture. The copy has the fixed size WIDTH by HEIGHT, so larger canvases would be cut
 * off.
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
    // The spread leaves the shared frame as it is, so each mode starts from the same two layers.
    // With an opacity of 0.8 the mode and the mixing by alpha are both put to the test.
    const mixed: CompFrame = { ...frame, layers: [below, { ...above, blendMode: id, opacity: 0.8 }] }
    compositor.render(mixed)
    // Has to be read before the next line, which hands the same compositor to the GL path.
    const plain = bytesOf(target)
    const drawn = bytesOf(renderOnGl(gl, compositor, mixed).canvas)
    return [id, plain.reduce((most, value, i) => Math.max(most, Math.abs(value - drawn[i]!)), 0)]
  })
  compositor.dispose()
  return Object.fromEntries(differences)
}

/**
 * Each entry adds exactly one layer at MIDDLE. The sharpness comparison relies on both: it looks
 * at the first layer and moves its own origin to MIDDLE.
 */
const LAYERS: Readonly<Record<string, (work: Desk) => Desk>> = {
  ...Object.fromEntries(
    ['Titel', 'Größe', 'Wort für Wort', 'Il'].map((content) => [
      content,
      (work: Desk) => work.run('layer.new.text', { text: { content, size: 25 }, position: MIDDLE }),
    ]),
  ),
  Stern: (work) =>
    work.run('layer.new.shape', { shape: { type: 'star' }, size: [50, 50], position: MIDDLE, fill: {} }),
}

const ENLARGED = 4

/** How far a composition within another one differs from its own layers when all of it is enlarged. */
export function compareEnlarged(): Record<string, number> {
  const target = createCanvas(WIDTH * ENLARGED, HEIGHT * ENLARGED)
  const compositor = new CanvasLayerCompositor(target)
  const size = { width: WIDTH, height: HEIGHT, background: '#000000' }
  const differences = Object.entries(LAYERS).map(([name, add]) => {
    const work = new Desk().run('comp.settings', size)
    // Kept before the next command, because work.compId stands for the new, inner composition
    // afterwards.
    const outer = work.compId
    add(work.run('comp.new', COMP).run('comp.settings', size))
    work.run('layer.new.precomp', { compId: outer, sourceCompId: work.compId })
    // Both pictures go through the same canvas one after the other. getImageData returns a copy,
    // so the second render doesn't change the first result.
    const [whole, own] = [outer, work.compId].map((compId) => {
      compositor.render(scaleFrame(buildLayerTree(work.doc, compId, 0), ENLARGED))
      return context2d(target).getImageData(0, 0, target.width, target.height).data
    })
    return [name, whole!.reduce((most, value, i) => Math.max(most, Math.abs(value - own![i]!)), 0)]
  })
  compositor.dispose()
  return Object.fromEntries(differences)
}

/** How far layers differ from the same letters and lines drawn straight into the picture. */
export function compareSharpness(): Record<string, number> {
  const target = createCanvas(WIDTH, HEIGHT)
  const compositor = new CanvasLayerCompositor(target)
  const differences = Object.entries(LAYERS).map(([name, add]) => {
    const work = add(new Desk().run('comp.settings', { width: WIDTH, height: HEIGHT, background: '#000000' }))
    const frame = buildLayerTree(work.doc, work.compId, 0)
    compositor.render(frame)
    const plain = createCanvas(WIDTH, HEIGHT)
    const context = context2d(plain)
    // A new context fills with black, which matches the background '#000000' of the composition.
    context.fillRect(0, 0, WIDTH, HEIGHT)
    context.translate(...MIDDLE)
    const { source } = frame.layers[0]!
    if (source.kind === 'text') drawText(context, source, pageTextMeasurer())
    // The matrix is taken after the translation, so it already contains the shift to MIDDLE.
    if (source.kind === 'shape')
      paintShapeDraws(context, source.draws, matrixOf(context), (_name, width, height) =>
        createCanvas(width, height),
      )
    const wanted = bytesOf(plain)
    const most = bytesOf(target).reduce((most, value, i) => Math.max(most, Math.abs(value - wanted[i]!)), 0)
    return [name, most]
  })
  compositor.dispose()
  return Object.fromEntries(differences)
}
