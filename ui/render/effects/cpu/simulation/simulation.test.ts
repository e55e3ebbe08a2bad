/*
 * Runs the effects on a small picture and judges the pixels by how much they differ, without
 * stored images. The tests ask that a frame depends on its time and not on what was drawn before,
 * that growing or dying marks leave the others in place, and that marks show on transparent
 * ground. Foam is checked by measuring its separate patches.
 */
import { expect, it } from 'vitest'
import { EFFECT_CATALOG, effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { CpuEffects, CpuFrame, Pixels } from '../../types'
import { particleEffects } from '../particles'
import { simulationEffects } from '.'

const effects: CpuEffects = { ...simulationEffects, ...particleEffects }

const WIDTH = 160
const HEIGHT = 90

/** Dark, with a few steps that a bent picture shows. */
const picture = (): Pixels => ({
  width: WIDTH,
  height: HEIGHT,
  data: Uint8ClampedArray.from({ length: WIDTH * HEIGHT * 4 }, (_, i) =>
    i % 4 < 3 ? Math.floor((i / 4 / 20) % 3) * 30 : 255,
  ),
})

/**
 * The default picture is made anew for each call, which matters because effects may draw into the
 * one they get.
 */
function draw(id: string, time: number, params = {}, image = picture()) {
  const definition = getEffectDefinition(id)!
  const values = effectParamsAt(definition, { params }, 0, 0.25)
  return effects[definition.renderFn]!(image, values, { time, scale: 0.25 } as CpuFrame).data
}

const mostDifferent = (a: Uint8ClampedArray, b: Uint8ClampedArray) =>
  a.reduce((most, value, i) => Math.max(most, Math.abs(value - b[i]!)), 0)

/**
 * Taken from the catalogue, so an effect added there and to the table is tested without a change
 * here.
 */
const ids = EFFECT_CATALOG.filter(({ renderFn }) => Object.hasOwn(effects, renderFn)).map(({ id }) => id)

// The balls do not depend on time, so they would fail the check that 1 s and 2 s differ.
it.each(ids.filter((id) => id !== 'ball-action'))(
  '%s moves, goes on for as long as the clip does, and is the same after a jump',
  (id) => {
    const played = [1, 2, 60].map((time) => draw(id, time))
    // Drawn after 60 s and in backward order, so anything an effect kept from an earlier call
    // would show.
    expect(draw(id, 2)).toEqual(played[1])
    expect(draw(id, 1)).toEqual(played[0])
    expect(mostDifferent(played[0]!, played[1]!)).toBeGreaterThan(10)
    expect(mostDifferent(played[2]!, picture().data)).toBeGreaterThan(10)
  },
)

it.each([
  ['snowfall', { size: 20 }, { size: 20.1 }],
  ['rainfall', { size: 40 }, { size: 40.1 }],
  ['star-burst', { size: 12 }, { size: 12.1 }],
])('%s grows where it flies, also after a long time', (id, before, after) => {
  // If size counted in the turns, even 0.1 more would add up over 200 s and move the marks.
  const [small, large] = [before, after].map((params) => draw(id, 200, params))
  const changed = small!.filter((code, i) => Math.abs(code - large![i]!) > 40).length
  expect(changed / small!.length).toBeLessThan(0.01)
})

it.each([
  ['cc-particle-world', 0.5],
  ['particle-systems', 0.8],
  ['particleWorld', 0.5],
])('%s lets particles fly on when an older one dies', (id, sourceY) => {
  const params = {
    birthRate: 1,
    longevity: 2,
    velocity: 90,
    particleSize: 20,
    birthSize: 20,
    producerRadius: 0,
  }
  // With one birth a second and 2 s of life, the particle born at 1 s dies between this frame and
  // the next.
  const before = draw(id, 2.9999, params)
  expect(mostDifferent(before, picture().data)).toBeGreaterThan(40)
  const after = draw(id, 3.0001, params)
  // Only the one that is born at 3 s changes the picture.
  const changed = [...after.keys()].filter((i) => Math.abs(after[i]! - before[i]!) > 8)
  const away = changed.map((i) => {
    const p = i >> 2
    return Math.hypot((p % WIDTH) - WIDTH / 2, Math.floor(p / WIDTH) - HEIGHT * sourceY)
  })
  expect(away.length).toBeGreaterThan(0)
  // A change further from the source would mean that a surviving particle had jumped.
  expect(Math.max(...away)).toBeLessThan(14)
})

it.each([
  'lightning',
  'snowfall',
  'rainfall',
  'puddle-rain',
  'star-burst',
  'particleWorld',
  'cc-particle-world',
])('%s is also seen beside the letters of a title', (id) => {
  const title: Pixels = { ...picture(), data: new Uint8ClampedArray(WIDTH * HEIGHT * 4) }
  const drawn = draw(id, 2, {}, title)
  // The title starts with alpha 0 everywhere, so alpha above 60 must come from the effect.
  expect(drawn.some((code, i) => i % 4 === 3 && code > 60)).toBe(true)
})

it('bubbles of foam are round also where others have popped', () => {
  const [width, height] = [600, 400]
  const black = { width, height, data: new Uint8ClampedArray(width * height * 4) }
  const data = draw('foam', 1, { bubbleSize: 120, bubbleSizeVariation: 100 }, black)
  const seen = new Set<number>()
  const extent = (places: number[]) =>
    places.reduce((a, b) => Math.max(a, b)) - places.reduce((a, b) => Math.min(a, b))
  const shapes: [wide: number, high: number][] = []
  for (let p = 0; p < width * height; p++) {
    const shape = new Set([p])
    // A set also visits what is added during the walk, so it serves as its own queue. Dark or
    // already seen pixels are taken out again, and one connected patch remains.
    for (const q of shape)
      if (!data[q * 4] || seen.has(q)) shape.delete(q)
      else for (const next of [q - 1, q + 1, q - width, q + width]) seen.add(q) && shape.add(next)
    // Patches at the border are left out: they may be cut off, and there q - 1 or q + 1 can land
    // in another row.
    const isWhole = [...shape].every(
      (q) => q % width && (q + 1) % width && q > width && q < width * (height - 1),
    )
    if (shape.size > 0 && isWhole)
      shapes.push([
        extent([...shape].map((q) => q % width)),
        extent([...shape].map((q) => Math.floor(q / width))),
      ])
  }
  // Larger ones are several that touch.
  const alone = shapes.filter(([wide, high]) => Math.max(wide, high) < 56)
  // Keeps the next check from passing on an empty list.
  expect(alone.length).toBeGreaterThan(8)
  expect(alone.filter(([wide, high]) => Math.abs(wide - high) > 2)).toEqual([])
})
