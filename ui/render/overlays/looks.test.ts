/*
 * Checks rules that looks have to keep beyond their appearance: they run on over cuts, don't
 * depend on the monitor's size, and stay within bounds for extreme parameters. The looks are
 * called directly with a made-up moment, without a page.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { cutClip } from '@/common/editing/ops/cut'
import { clip } from '@/common/editing/testing'
import { cameraMoves, findLook } from '.'
import { particlesAt } from './particles'

const frame = { width: 1920, height: 1080 }

test.each(['camera-shake', 'flash-shake', 'zoom-3d'])('a look goes on over a cut: %s', (effectId) => {
  const look = clip('look', 5, 4, { type: 'effect', effectId, mediaId: undefined })
  // The second cut is made in a piece that is itself the result of a cut, so the look's run has to
  // survive being passed on twice.
  const [first, second] = cutClip(look, 6.1)
  const [, third] = cutClip(second, 7.3)
  const at = (piece: typeof look, time: number) => cameraMoves([piece], time, frame)
  for (const [piece, time] of [
    [first, 5.9],
    [second, 6.75],
    [third, 8.2],
  ] as const)
    expect(at(piece, time)).toBe(at(look, time))
})

test('edges glow as wide in a film as in a monitor of half its size', () => {
  const { draw, defaults } = findLook('edge-glow')!
  // Only dot differs between the two calls, so equal markup shows that the glow doesn't depend on
  // it.
  const markup = (dot: number) =>
    renderToStaticMarkup(draw!(defaults, { t: 0, p: 0, id: 'look', frame: { ...frame, dot } }))
  expect(markup(2)).toBe(markup(1))
})

test('no edge glows at the highest threshold', () => {
  const { draw, defaults } = findLook('edge-glow')!
  const markup = renderToStaticMarkup(draw!({ ...defaults, threshold: 1 }, { t: 0, p: 0, id: 'look', frame }))
  // The table has to hold 33 entries, all of them zero.
  expect(markup).toMatch(/tableValues="(0\.000 ?){33}"/)
})

test('a look asks for no more than a picture can hold, whatever its file says', () => {
  expect(particlesAt('snow', 1, { amount: 1e12 }).length).toBeLessThan(10_000)
  const { filter, defaults } = findLook('glitch-burst')!
  const moment = { t: 1, p: 0.5, id: 'look', frame }
  // The length of the serialized filter stands in for the number of its parts.
  expect(JSON.stringify(filter!({ ...defaults, sliceCount: 1e12 }, moment)).length).toBeLessThan(1e6)
})

test('rays of light end outside of the picture', () => {
  const rays = [0, 3, 9].flatMap((time) => particlesAt('rays', time))
  for (const { y, h, rotation } of rays) {
    // Heights are thousandths of the picture, so h / 2000 is half a ray's length, and the cosine
    // gives how far that reaches up and down when tilted. With h 1200 at 30 degrees it is 0.52,
    // just enough from a middle at 0.5.
    const half = (h / 2000) * Math.cos((rotation * Math.PI) / 180)
    expect([y - half <= 0, y + half >= 1]).toEqual([true, true])
  }
})
