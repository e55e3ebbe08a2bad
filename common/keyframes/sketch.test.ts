/*
 * Makes up movements of a hand, turns their samples into keyframes and reads those back through
 * keyframeValueAt, to check that the curves are few, even and near to what was drawn.
 */
import { expect, test } from 'vitest'
import { autoOrientAngle, keyframeValueAt } from './index'
import { sketchedKeyframes } from './sketch'

test('a circle that a trembling hand draws in three seconds needs few keyframes and stays smooth', () => {
  const times = Array.from({ length: 181 }, (_, i) => i / 60)
  const tremble = (i: number) => 1.5 * Math.sin(i * 2.7) + Math.cos(i * 1.9)
  const along = (at: (turn: number) => number) =>
    sketchedKeyframes(
      times.map((time, i) => ({ time, value: Math.round(300 * at((time / 3) * 2 * Math.PI) + tremble(i)) })),
      2,
    )
  const x = along(Math.cos)
  const y = along(Math.sin)
  expect(x.length + y.length).toBeLessThan(30)
  const seen = times.map((time) => [
    keyframeValueAt({ x }, 'x', time, 0) as number,
    keyframeValueAt({ y }, 'y', time, 0) as number,
  ])
  for (const [px, py] of seen) expect(Math.abs(Math.hypot(px!, py!) - 300)).toBeLessThan(6)
  // No corner: the way from one frame to the next turns evenly.
  const headings = seen.slice(1).map(([px, py], i) => Math.atan2(py! - seen[i]![1]!, px! - seen[i]![0]!))
  const turns = headings.slice(1).map((heading, i) => {
    const turn = heading - headings[i]!
    // Wraps the difference into half a turn either way: from π - 0.05 to -π + 0.05 it is 0.1 - 2π,
    // which becomes 0.1.
    return Math.abs(((turn + 3 * Math.PI) % (2 * Math.PI)) - Math.PI)
  })
  expect(Math.max(...turns)).toBeLessThan(0.2)
  // What turns along that way does so as evenly.
  for (const time of times.slice(6, -6)) {
    // The circle runs at 120 degrees per second and its tangent is 90 ahead, so only the error
    // remains, give or take whole turns.
    const away = autoOrientAngle(x, y, time) - 90 - 120 * time
    expect(Math.abs(((away + 900) % 360) - 180)).toBeLessThan(5)
  }
})

test('a hand that rests on its way, or is seen only now and then, leaves keyframes where it was', () => {
  const at = (time: number) => ({ time, value: 100 + 50 * Math.min(time, 1) + 50 * Math.max(0, time - 3) })
  const moves = [...Array(31).keys()].map((i) => i / 30)
  // Around 4.5 and 5.2 there are fewer than four sampled times within 0.2 seconds, so these two go
  // in unsmoothed.
  const samples = [...moves, ...moves.map((time) => 3 + time), 4.5, 5.2].map(at)
  const keyframes = sketchedKeyframes(samples, 2)
  for (const { time, value } of samples)
    expect(Math.abs(Number(keyframeValueAt({ posX: keyframes }, 'posX', time, 0)) - value)).toBeLessThan(4)
})
