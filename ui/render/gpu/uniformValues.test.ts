/*
 * Checks how effect values turn into numbers for shaders. Single cases cover conversion and
 * fallbacks, another test covers keyframes, and the last goes through the whole effect catalogue
 * to catch select options that the shaders couldn't tell apart.
 */
import { expect, it } from 'vitest'
import { EFFECT_CATALOG } from '@/common/effects'
import { getGlEffectDefinition } from './registry'
import type { GlEffectUniform } from './types'
import { uniformValue } from './uniformValues'

const uniform = (type: GlEffectUniform['type'], value: number | number[], paramName = 'x') => ({
  name: 'u_x',
  paramName,
  type,
  default: value,
})

// Defaults differ from what a wrong reading would give: an unknown direction must yield the
// default 1, not the first choice's 0.
it.each<[string, GlEffectUniform, unknown, unknown]>([
  ['a number as text', uniform('float', 1), '12.5', 12.5],
  ['a choice by its name', uniform('float', 0, 'noiseType'), 'turbulent', 1],
  ['an unknown choice', uniform('float', 1, 'direction'), 'diagonal', 1],
  ['a switch', uniform('float', 0), true, 1],
  ['nothing', uniform('float', 7), undefined, 7],
  ['a colour', uniform('vec3', [0, 0, 0]), '#ff8000', [1, 128 / 255, 0]],
  ['a point', uniform('vec2', [0, 0]), { x: 3, y: 4 }, [3, 4]],
  ['a number for a point', uniform('vec2', [0, 0]), 5, undefined],
  ['a short list with a hole', uniform('float[]', [1, 2, 3]), [9, 'x'], [9, 2, 3]],
])('gives a shader %s', (_, definition, value, expected) => {
  // The value stands under both names, so rows with a `paramName` of their own work like the
  // others.
  expect(uniformValue(definition, { params: { x: value, [definition.paramName]: value } }, 0)).toEqual(
    expected,
  )
})

it('lets keyframes win over the plain value, unless there are none', () => {
  const keyed = {
    x: [
      { time: 0, value: 0 },
      { time: 2, value: 10, easing: 'linear' as const },
    ],
  }
  // Time 1 is halfway from 0 to 10, hence 5 and not the plain 3.
  expect(uniformValue(uniform('float', 0), { params: { x: 3 }, keyframes: keyed }, 1)).toBe(5)
  expect(uniformValue(uniform('float', 0), { params: { x: 3 }, keyframes: { x: [] } }, 1)).toBe(3)
})

it('tells the choices of every list apart', () => {
  const lists = EFFECT_CATALOG.flatMap(({ id, parameters }) =>
    parameters.flatMap((parameter) => {
      const read = getGlEffectDefinition(id)?.uniforms.find(({ paramName }) => paramName === parameter.name)
      return read && parameter.type === 'select' ? { id, parameter, read } : []
    }),
  )
  const mixedUp = lists.filter(({ parameter: { name, options }, read }) => {
    // A choice missing from the list falls back to the default and so collides with another option
    // or hides as the only such number.
    const numbers = options.map(({ value }) => uniformValue(read, { params: { [name]: value } }, 0))
    return new Set(numbers).size < options.length
  })
  expect(mixedUp.map(({ id, parameter }) => `${id}.${parameter.name}`)).toEqual([])
  // Without this, an empty catalogue search would pass unnoticed.
  expect(lists.length).toBeGreaterThan(10)
})
