/*
 * Checks that colour hidden under clear pixels never leaks into what an effect shows. Each effect
 * runs twice on the same picture, once with black and once with white in its hole, and both
 * results must look alike.
 */
import { expect, it } from 'vitest'
import { EFFECT_CATALOG } from '@/common/effects'
import { NEED_A_CANVAS } from '@/tests/sheets/effects/needCanvas'
import { effectSide } from './registry'
import { runOnCpu } from './stack'
import type { Pixels } from './types'

const [WIDTH, HEIGHT] = [32, 24]

/** A coloured slope with a clear hole, under which lies a grey that nobody shall see. */
function cutOut(hidden: number, shift = 0): Pixels {
  const data = new Uint8ClampedArray(WIDTH * HEIGHT * 4)
  for (let y = 0, i = 0; y < HEIGHT; y++)
    for (let x = 0; x < WIDTH; x++, i += 4) {
      const isClear = x > 8 + shift && x < 18 + shift && y > 6 && y < 15
      // The hole moves with `shift`, so effects that look back find it elsewhere in earlier
      // frames. The slope stays within 60 to 184 and 85 to 200, so nothing is clamped.
      data.set(isClear ? [hidden, hidden, hidden, 0] : [60 + 4 * x, 200 - 5 * y, 90, 255], i)
    }
  return { width: WIDTH, height: HEIGHT, data }
}

/** These draw the outline of a hole, or show each channel where another one was. */
const SHOW_HOLES = new Set([
  ...['channelShift', 'shiftChannels', 'setChannels', 'vr-chromatic-aberration', 'vr-digital-glitch'],
  ...['find-edges', 'cc-plastic'],
])
function seen(effectId: string, hidden: number): Uint8ClampedArray {
  const { image, undrawn } = runOnCpu(
    cutOut(hidden),
    [{ instanceId: 'i', effectId, name: '', enabled: true, params: {}, keyframes: {} }],
    {
      time: 1.4,
      currentTime: 1.4,
      clipSourceTime: 1.4,
      clipDuration: 4,
      fps: 30,
      scale: 1,
      earlierFrame: (framesAgo) => cutOut(hidden, framesAgo),
    },
  )
  // An effect that was left out would return the picture untouched and pass unnoticed.
  expect(undrawn).toEqual([])
  // `i | 3` is the pixel's alpha; weighting by it makes colour that is still hidden count as 0.
  return image.data.map((code, i) => (code * image.data[i | 3]!) / 255)
}

it('shows nothing of what is clear, whatever effect mixes it with its surroundings', () => {
  const ids = EFFECT_CATALOG.map(({ id }) => id).filter(
    (id) => effectSide(id) === 'cpu' && !SHOW_HOLES.has(id) && !NEED_A_CANVAS.has(id),
  )
  const showing = ids.filter((id) => {
    const [black, white] = [seen(id, 0), seen(id, 255)]
    return black.some((code, i) => Math.abs(code - white[i]!) > 12)
  })
  expect(showing).toEqual([])
  // Keeps the test from passing because the filter left hardly any effects.
  expect(ids.length).toBeGreaterThan(50)
})
