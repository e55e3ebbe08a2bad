/*
 * Writes each sheet scene as a Lottie animation, reads it back and draws both documents to see
 * what the trip has changed. The result holds the largest channel difference and the warnings from
 * writing.
 */
import { buildLayerTree, findComp, type GraphicDocument } from '@/common/graphics'
import { documentToLottie, lottieToDocument } from '@/common/graphics/lottie'
import { SECOND } from '@/common/graphics/testing'
import { context2d, createCanvas } from '@/ui/render/graphics/canvas'
import { CanvasLayerCompositor } from '@/ui/render/graphics/compose/canvasCompositor'
import { sheetScenes } from './scenes'

function bytesOf(doc: GraphicDocument, seconds: number) {
  const compId = doc.settings.activeCompId!
  const { width, height } = findComp(doc, compId)!
  const canvas = createCanvas(width, height)
  const compositor = new CanvasLayerCompositor(canvas)
  // Both documents get the same background here, so a change to the composition's own background
  // doesn't show up in the difference.
  compositor.render({ ...buildLayerTree(doc, compId, seconds * SECOND), background: '#22262e' })
  const { data } = context2d(canvas).getImageData(0, 0, width, height)
  compositor.dispose()
  return data
}

interface RoundTrip {
  /** Largest difference of any channel. */
  difference: number
  warnings: string[]
}

/** How the scenes look after they were written as animations for other programs and read again. */
export function compareWithLottie(): Record<string, RoundTrip> {
  const scenes = sheetScenes().map(({ name, doc }) => {
    const { json, warnings } = documentToLottie(doc, name)
    // Passing through JSON text makes the reader see what a stored file would contain.
    const again = lottieToDocument(JSON.parse(JSON.stringify(json))).doc
    // Two moments are drawn, so that a change in movement can count too; the worse one is
    // reported.
    const differences = [0.1, 1].map((seconds) => {
      const before = bytesOf(doc, seconds)
      const after = bytesOf(again, seconds)
      return before.reduce((most, value, i) => Math.max(most, Math.abs(value - after[i]!)), 0)
    })
    return [name, { difference: Math.max(...differences), warnings }]
  })
  return Object.fromEntries(scenes)
}
