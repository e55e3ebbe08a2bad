import { buildLayerTree } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import { context2d, createCanvas } from '@/ui/render/graphics/canvas'
import { CanvasLayerCompositor } from '@/ui/render/graphics/compose/canvasCompositor'

const SIZE = { width: 480, height: 270 }
const WAY = [-130, 80] as const

/** How far styles on letters that were moved away from their layer differ from those on a layer moved as far. */
export function compareFarLetters(): Record<string, number> {
  const pictureOf = (style: string, isLayerMoved: boolean) => {
    const work = new Desk().run('comp.settings', { ...SIZE, background: '#808080' })
    const position = isLayerMoved ? [300 + WAY[0], 100 + WAY[1]] : [300, 100]
    // A single letter: letters that move by themselves don't close up to each other.
    const text = { content: 'G', size: 60, color: '#3b82f6' }
    work.run('layer.new.text', { layerId: 'T', text, position })
    work.run('style.enable', { layerIds: ['T'], style, enabled: true })
    if (!isLayerMoved)
      work
        .run('text.animator.add', { layerIds: ['T'], properties: ['position'], animatorId: 'A' })
        .run('prop.set', { layerId: 'T', path: 'text/animators/A/properties/position', value: WAY })
    const canvas = createCanvas(SIZE.width, SIZE.height)
    const compositor = new CanvasLayerCompositor(canvas)
    compositor.render(buildLayerTree(work.doc, work.compId, 0))
    const { data } = context2d(canvas).getImageData(0, 0, SIZE.width, SIZE.height)
    compositor.dispose()
    return data
  }
  const differences = ['dropShadow', 'outerGlow', 'innerShadow', 'bevelEmboss', 'stroke'].map((style) => {
    const [drawn, wanted] = [pictureOf(style, false), pictureOf(style, true)]
    const most = drawn.reduce((most, value, i) => Math.max(most, Math.abs(value - wanted[i]!)), 0)
    return [style, most] as const
  })
  return Object.fromEntries(differences)
}
