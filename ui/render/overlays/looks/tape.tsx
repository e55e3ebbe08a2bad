/*
 * Looks of worn tape and of colours that come apart. Both move in hard steps, picked from fixed
 * tables by the clip's seconds, so a moment can be drawn alone and comes out the same again. Red
 * and cyan are shifted by `ChannelSplit`; the tape look also paints grain, lines, jumping bands
 * and a darker rim onto one canvas, in that order.
 */
import { ChannelSplit } from '../ChannelSplit'
import { paintGrain } from '../grain'
import { Painted, paintVignette } from '../Painted'
import { Sheet } from '../Sheet'
import { look } from '../types'
import { phaseOf, stepped } from '../waves'

const VHS_NOISE_OFFSETS = [
  [0, 0],
  [-5, -5],
  [-10, 5],
  [5, -10],
  [-5, 10],
  [-10, 0],
  [10, 5],
  [0, -10],
  [-5, 0],
  [5, 5],
] as const
const VHS_JITTER_PX = [0, -2, 1, -1, 2, 0, -1, 1, -2, 1]

/** Top and height as shares of the picture, delay and colour. */
const BANDS = [
  [0.1, 0.15, 0, 'rgb(255 255 255 / 15%)'],
  [0.45, 0.1, 0.1, 'rgb(0 255 255 / 20%)'],
  [0.7, 0.12, 0.2, 'rgb(255 0 255 / 15%)'],
] as const

/** In the last tenth of a period a band jumps three times, then it is gone. */
function bandShift(t: number, period: number): number | null {
  // Negative until the last tenth begins. With a period of 2.5 seconds the jumps start at 2.25 and
  // last 0.0625 each, then the band is gone for the last quarter of that tenth.
  const late = (phaseOf(t, period) - 0.9) / 0.1
  if (!period || late < 0 || late >= 0.75) return null
  return late < 0.25 ? 8 : late < 0.5 ? -12 : 5
}

/** Dark lines, two drawn pixels apart. */
function paintScanlines(context: CanvasRenderingContext2D, alpha: number, shift: number) {
  const { width, height } = context.canvas
  context.fillStyle = `rgb(0 0 0 / ${alpha})`
  // The start alternates between rows 0 and 1 as `shift` counts up, so dark and clear rows change
  // places.
  for (let y = shift % 2; y < height; y += 2) context.fillRect(0, y, width, 1)
}

const COARSENESS = 2.5

export const vhsGlitch = look('vhs-glitch', 'VHS-Glitch', 'motion', {
  defaults: { intensity: 0.6, glitchRate: 0.8, rgbSplit: 0.5, noiseAmount: 0.4 },
  draw(params, { t, frame, id }) {
    const { intensity, glitchRate: rate } = params
    // A rate of 0 gives a period of 0, which `bandShift` answers with no band, and avoids the
    // division.
    const period = rate > 0 ? 2 / rate : 0
    const split = Math.round(6 * params.rgbSplit)
    const jitter = stepped(VHS_JITTER_PX, t, 0.15)
    const [x, y] = stepped(VHS_NOISE_OFFSETS, t, 0.1)
    // The two shifts mirror each other. With a split of 3, a jitter of -2 gives -5 and 5, and a
    // jitter of 2 gives -1 and 1.
    return (
      <>
        <ChannelSplit id={id} red={[jitter - split, 0]} cyan={[split - jitter, 0]} strength={intensity} />
        <Sheet style={{ opacity: intensity }}>
          <Painted
            frame={frame}
            coarseness={COARSENESS}
            paint={(context, width, height) => {
              context.globalAlpha = params.noiseAmount / 3
              paintGrain(context, { seed: 31, at: [7.3 * x, 5.9 * y] })
              // Set back before the lines, or everything painted after the grain would be thinned
              // as well.
              context.globalAlpha = 1
              paintScanlines(context, 0.25, Math.floor(2 * t))
              for (const [top, tall, delay, color] of BANDS) {
                const shift = bandShift(t + delay, period)
                if (shift === null) continue
                context.fillStyle = color
                // The jump is meant in film pixels, so it is divided by the coarseness: 8 becomes
                // 3.2 on the canvas.
                context.fillRect(shift / COARSENESS, top * height, width, tall * height)
              }
              context.fillStyle = 'rgb(255 255 255 / 8%)'
              // Every 3 seconds a faint bar runs from just above the picture to just below it. Its
              // top goes from -0.1 to 1.1 heights, so it never pops in or out.
              context.fillRect(0, (phaseOf(t, 3) * 1.2 - 0.1) * height, width, 0.1 * height)
              paintVignette(context, 0.4, 0.4)
            }}
          />
        </Sheet>
      </>
    )
  },
})

const RED_STEPS = [
  [-1, 0],
  [-0.8, 1],
  [-1.2, -1],
  [-0.9, 0.5],
] as const
const CYAN_STEPS = [
  [1, 0],
  [1.2, -0.5],
  [0.8, 1],
  [1.1, -1],
] as const

export const chromaticAberration = look('chromatic-aberration', 'Chromatische Aberration', 'motion', {
  defaults: { intensity: 0.5, offset: 5, animate: true },
  draw(params, { t, id }) {
    const { offset } = params
    const at = (table: readonly (readonly [number, number])[]) => {
      // Without animation the first entry holds, a plain sideways split, so it must stay the
      // resting one. Otherwise each of the four lasts 0.05 seconds. Only the sideways part grows
      // with `offset`.
      const [x, y] = params.animate === false ? table[0]! : stepped(table, t, 0.2)
      return [x * offset, y] as const
    }
    const strength = Math.min(1, 2 * params.intensity)
    return <ChannelSplit id={id} red={at(RED_STEPS)} cyan={at(CYAN_STEPS)} strength={strength} />
  },
})
