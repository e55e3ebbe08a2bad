/*
 * Draws a scene whole and as a cut-out, then compares the cut-out with the same rectangle of the
 * whole. The results are keyed by scene name, with motion blur turned on for both.
 */
import { buildRenderFrame, type CompFrame, cutFrame } from '@/common/graphics'
import { SECOND } from '@/common/graphics/testing'
import { context2d, createCanvas } from '@/ui/render/graphics/canvas'
import { CanvasLayerCompositor } from '@/ui/render/graphics/compose/canvasCompositor'
import { sheetScenes } from './scenes'

/**
 * Reaches from 97 to 247 across and from 41 to 129 down, so it lies inside a picture of 320 by
 * 180.
 */
const PART = { x: 97, y: 41, w: 150, h: 88 }

function contextOf(frame: CompFrame) {
  const canvas = createCanvas(frame.width, frame.height)
  const compositor = new CanvasLayerCompositor(canvas)
  compositor.render(frame)
  compositor.dispose()
  return context2d(canvas)
}

/** How far a part of a graphic that is drawn alone differs from the same part of all of it. */
export function compareParts(): Record<string, number> {
  const differences = sheetScenes().flatMap(({ name, doc, compId }) => {
    const whole = buildRenderFrame(doc, compId, 0.1 * SECOND, { motionBlur: true })
    const { frame, cut } = cutFrame(whole, PART)
    // A scene without a cut is left out of the result instead of counting as 0.
    if (!cut) return []
    // The whole is read at the offset of the cut, while the cut frame has its own origin at 0, 0.
    const wanted = contextOf(whole).getImageData(cut.x, cut.y, cut.w, cut.h).data
    const drawn = contextOf(frame).getImageData(0, 0, cut.w, cut.h).data
    const most = drawn.reduce((most, value, i) => Math.max(most, Math.abs(value - wanted[i]!)), 0)
    return [[name, most] as const]
  })
  return Object.fromEntries(differences)
}
