/*
 * Runs five light effects on a small picture with a bright stripe and a clear right edge, and
 * compares the bytes before and after.
 */
import { expect, it } from 'vitest'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { CpuFrame, Pixels } from '../../types'
import { lightEffects } from '.'

it.each(['glow', 'cc-light-rays', 'light-burst', 'lightLeak', 'filmBurn'])(
  '%s only adds light, and a glow alone also where there is no picture',
  (id) => {
    const width = 60
    const data = Uint8ClampedArray.from({ length: width * 40 * 4 }, (_, i) => {
      const x = (i >> 2) % width
      return i % 4 === 3 ? (x < 50 ? 255 : 0) : x > 20 && x < 35 ? 250 : 20
    })
    // Gets a copy, as effects may draw into the picture they are given and the old bytes are
    // needed below.
    const image: Pixels = { width, height: 40, data: data.slice() }
    const definition = getEffectDefinition(id)!
    const draw = lightEffects[definition.renderFn as keyof typeof lightEffects]
    const lit = draw(
      image,
      effectParamsAt(definition, {}, 0) as never,
      { time: 1, scale: 1 } as CpuFrame,
    ).data
    // The result is a clamped byte array too, so without the added 100 every loss would read as 0.
    // A minimum of 99 allows one code of rounding.
    const gains = lit.map((value, i) => value - data[i]! + 100)
    expect(Math.min(...gains)).toBeGreaterThanOrEqual(99)
    expect(Math.max(...gains)).toBeGreaterThan(110)
    const clear = Array.from({ length: width * 40 }, (_, p) => p * 4 + 3).filter((i) => data[i] === 0)
    expect(clear.some((i) => lit[i]! > 0)).toBe(id === 'glow')
  },
)
