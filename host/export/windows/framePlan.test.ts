import { expect, test } from 'vitest'
import { createFramePlan, type FrameRange, type Stretch } from './framePlan'

/** Draws a film with windows of different speeds; answers who drew each frame, and how long it took. */
function draw(
  total: number,
  speeds: number[],
  dies?: { window: number; at: number },
  drawnByOthers: FrameRange[] = [],
) {
  const plan = createFramePlan(total, speeds.length, drawnByOthers)
  const drawnBy: number[] = Array(total).fill(-1)
  const windows = speeds.map((speed) => ({ speed, credit: 0, stretch: plan.next() as Stretch | null }))
  let rounds = 0
  for (; windows.some(({ stretch }) => stretch); rounds++) {
    for (const [number, window] of windows.entries()) {
      window.credit += window.speed
      while (window.credit >= 1 && window.stretch) {
        const { stretch } = window
        expect(drawnBy[stretch.at]).toBe(-1)
        drawnBy[stretch.at++] = number
        window.credit--
        if (dies?.window === number && rounds >= dies.at) {
          plan.giveBack(stretch)
          window.speed = 0
          window.stretch = null
        } else if (stretch.at >= stretch.to) window.stretch = plan.next()
      }
    }
  }
  return { drawnBy, rounds, stretches: plan.stretches }
}

test('every frame is drawn once, and a slow window is helped', () => {
  const { drawnBy, rounds, stretches } = draw(1000, [1, 1, 1, 0.25])
  expect(drawnBy).not.toContain(-1)
  expect(rounds).toBeLessThan(400)
  const joined = stretches.flatMap(({ from, to }) => Array.from({ length: to - from }, (_, i) => from + i))
  expect(joined).toEqual(Array.from({ length: 1000 }, (_, i) => i))
})

test('what a lost window leaves is drawn by the others', () => {
  expect(draw(300, [1, 1, 1], { window: 1, at: 20 }).drawnBy).not.toContain(-1)
})

test('windows draw what others leave, and nothing else', () => {
  const others = [
    { from: 100, to: 250 },
    { from: 0, to: 40 },
  ]
  const isOpen = (_: unknown, frame: number) => !others.some(({ from, to }) => frame >= from && frame < to)
  const { drawnBy } = draw(300, [1, 1], undefined, others)
  expect(drawnBy.map((window) => window >= 0)).toEqual(drawnBy.map(isOpen))
  expect(createFramePlan(40, 2, [{ from: 0, to: 40 }]).next()).toBeNull()
})
