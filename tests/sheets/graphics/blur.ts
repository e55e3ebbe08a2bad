/*
 * Measures motion blur against a reference built from the same frame. A document is animated for
 * each movement and turned into one render frame, which is drawn once as a blurred whole and once
 * per entry of its motion samples. The samples are averaged channel by channel, and the largest
 * distance from that average becomes the result for the movement at that scale. Averaging works
 * because pixels are first multiplied by their alpha.
 */
import { buildRenderFrame, type CompFrame, scaleFrame } from '@/common/graphics'
import { Desk, SECOND } from '@/common/graphics/testing'
import { context2d, createCanvas } from '@/ui/render/graphics/canvas'
import { CanvasLayerCompositor } from '@/ui/render/graphics/compose/canvasCompositor'

const SIZE = { width: 320, height: 180 }

/** From the first value to the second in three pictures, and on. */
const move = (
  work: Desk,
  layerId: string,
  property: string,
  from: number | number[],
  to: number | number[],
) =>
  work
    .run('prop.toggleAnimated', { layerId, path: `transform/${property}`, t: 0 })
    .run('prop.set', { layerId, path: `transform/${property}`, value: from, t: 0 })
    .run('prop.set', { layerId, path: `transform/${property}`, value: to, t: SECOND / 10 })

const style = (work: Desk, layerId: string) =>
  work.run('style.enable', { layerIds: [layerId], style: 'dropShadow', enabled: true })

const matte = (work: Desk, mode: string) =>
  work.run('layer.matte.set', { layerId: 'A', matte: { layerId: 'B', mode } })

/**
 * The names become keys of the result, so they have to differ. Each function gets a desk that
 * already holds ellipse B and text A, and these two ids are fixed in the helpers.
 */
const MOVEMENTS: Readonly<Record<string, (work: Desk) => Desk>> = {
  'to the side': (work) => move(work, 'A', 'position', [60, 90], [140, 90]),
  'slowly across, with a shadow': (work) => style(move(work, 'A', 'position', [160, 90], [165, 97]), 'A'),
  'out of the picture': (work) => move(work, 'A', 'position', [280, 90], [500, 60]),
  'round and larger': (work) => move(move(work, 'A', 'rotation', 0, 90), 'A', 'scale', [50, 50], [150, 150]),
  'not at all, but fading': (work) => move(work, 'A', 'opacity', 20, 90),
  'behind a still matte': (work) => matte(move(work, 'A', 'position', [60, 90], [140, 120]), 'alpha'),
  'still, behind a moving matte': (work) =>
    matte(move(work, 'B', 'position', [60, 90], [140, 120]), 'alphaInverted'),
  'with its matte': (work) =>
    matte(
      move(move(work, 'A', 'position', [60, 90], [140, 90]), 'B', 'position', [200, 90], [60, 90]),
      'luma',
    ),
}

/** Colours multiplied by alpha, so that they can be mixed. */
function pictureOf(frame: CompFrame): number[] {
  const canvas = createCanvas(frame.width, frame.height)
  const compositor = new CanvasLayerCompositor(canvas)
  compositor.render(frame)
  const { data } = context2d(canvas).getImageData(0, 0, frame.width, frame.height)
  compositor.dispose()
  // For channel i, i - (i % 4) + 3 is the alpha of the same pixel: i = 5 gives 7. A colour of 200
  // under alpha 51 becomes 200 * 51 / 255 = 40. Without this, the colour of nearly clear pixels
  // would weigh as much in the mean as that of opaque ones.
  return Array.from(data, (value, i) => (i % 4 === 3 ? value : (value * data[i - (i % 4) + 3]!) / 255))
}

/** How far blurred pictures are from the mean of what the shutter sees, each moment drawn by itself. */
export function compareBlur(): Record<string, number> {
  const differences = Object.entries(MOVEMENTS).flatMap(([name, animate]) => {
    const work = new Desk().run('comp.settings', {
      ...SIZE,
      background: 'transparent',
      motionBlur: { enabled: true, shutterAngle: 180, shutterPhase: -90, samples: 16 },
    })
    work.run('layer.new.shape', {
      layerId: 'B',
      shape: { type: 'ellipse' },
      size: [90, 90],
      fill: { color: '#f59e0b' },
    })
    work.run('layer.new.text', { layerId: 'A', text: { content: 'Größe', size: 60, color: '#3b82f6' } })
    // Both layers get the switch, since in the matte movements either of them may be the one that
    // moves.
    for (const layerId of ['A', 'B']) work.run('layer.switch', { layerId, switch: 'motionBlur', value: true })
    // The moment is half way between the two keys at 0 and SECOND / 10, so the layer is under way.
    const frame = buildRenderFrame(animate(work).doc, work.compId, SECOND / 20, { motionBlur: true })
    return [1, 0.45].map((scale) => {
      const seen = scaleFrame(frame, scale)
      // The samples come from the scaled frame, so they have the size of the blurred picture and
      // index i means the same channel in both.
      const moments = seen.motionSamples!.map(pictureOf)
      const most = pictureOf(seen).reduce((most, value, i) => {
        const mean = moments.reduce((sum, moment) => sum + moment[i]!, 0) / moments.length
        return Math.max(most, Math.abs(value - mean))
      }, 0)
      return [`${name}, at ${scale}`, most] as const
    })
  })
  return Object.fromEntries(differences)
}
