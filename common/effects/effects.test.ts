/*
 * Checks the effect catalogue as a whole and how `effectParamsAt` works out values from it. Most
 * cases walk through the shared data, so a new effect, preset or search word is tested without a
 * new case here. The searches name concrete effects, and their ids must stay in step with the
 * catalogue.
 */
import { describe, expect, it } from 'vitest'
import type { Course } from '../easing'
import { EFFECT_CATALOG, getEffectDefinition, indexEffects, searchEffects } from './catalogue'
import { BUILT_IN_EFFECT_PRESETS } from './presets'
import { SEARCH_WORDS } from './searchWords'
import type { EffectDefinition } from './types'
import { effectParamsAt } from './values'

it.each([
  [1, 0, 100],
  [3, 0, 200],
  [10, 0, 200],
  [0, 1, 100],
  [2, 1, 275],
])(
  'what slows down to a stop goes on without turning back: after %i s with %i s before a cut',
  (time, headStart, way) => {
    // Speed is 100 until second 1 and falls evenly to 0 at second 3, so the way is 100 + 100 = 200
    // and stays there at second 10. A head start moves the keyframes back: with 1 s, speed holds
    // for 2 s and then averages 75 for another, which makes 275.
    const speed = [
      { time: 1, value: 100 },
      { time: 3, value: 0, easing: 'linear' as const },
    ]
    const values = effectParamsAt(getEffectDefinition('snowfall')!, { keyframes: { speed }, headStart }, time)
    expect((values.speed as Course).sum(0, time + headStart)).toBeCloseTo(way, 1)
  },
)

it.each([
  ['#f80', '#ff8800'],
  ['#FF8800', '#FF8800'],
  ['red', '#00e5ff'],
  [7, '#00e5ff'],
])('an effect gets a colour that it can read: %s as %s', (color, drawn) => {
  // Short hex is written out and long hex keeps its case. A colour name or a number cannot be read
  // and gives '#00e5ff'.
  expect(effectParamsAt(getEffectDefinition('caustics')!, { params: { color } }, 0).color).toBe(drawn)
})

describe('effect catalogue', () => {
  it('refuses an effect or a parameter that is defined twice', () => {
    const echo = getEffectDefinition('echo')!
    expect(() => indexEffects([...EFFECT_CATALOG, echo])).toThrow('"echo" is defined twice')
    // The new id 'x' rules out a clash of ids, leaving the repeated first parameter as the only
    // thing to refuse.
    const twice: EffectDefinition = {
      ...echo,
      id: 'x',
      parameters: [...echo.parameters, echo.parameters[0]!],
    }
    expect(() => indexEffects([twice])).toThrow('two parameters')
  })

  it('has a usable default for every control', () => {
    for (const { id, parameters } of EFFECT_CATALOG) {
      for (const p of parameters) {
        // A slider needs a real range with the default inside it, a select a default among its
        // options. Other types pass.
        const usable =
          p.type === 'slider'
            ? p.min < p.max && p.default >= p.min && p.default <= p.max
            : p.type !== 'select' || p.options.some((option) => option.value === p.default)
        expect(usable, `${id}.${p.name}`).toBe(true)
      }
    }
  })

  it('has every effect and parameter that a preset sets', () => {
    for (const { id, effectId, params } of BUILT_IN_EFFECT_PRESETS) {
      // An unknown effect yields no names, so a preset that sets any parameter for it fails, too.
      const names = getEffectDefinition(effectId)?.parameters.map(({ name }) => name) ?? []
      expect(names, id).toEqual(expect.arrayContaining(Object.keys(params)))
    }
  })

  it('has no word for an effect that is gone', () => {
    expect(Object.keys(SEARCH_WORDS).filter((id) => !getEffectDefinition(id))).toEqual([])
  })

  it.each([
    ['  UNSCHÄRFE ', 'directional-blur'],
    ['uhrzeiger', 'radialWipe'],
    ['bokeh', 'camera-lens-blur'],
    ['Blitz', 'lightning'],
    ['film alter', 'grain'],
    ['Entsättigt', 'saturation'],
    ['black and white', 'grayscale'],
    ['schwarze Balken', 'linearWipe'],
  ])('finds %s in names, descriptions, tags and presets', (query, id) => {
    expect(searchEffects(query).map((effect) => effect.id)).toContain(id)
    // A search that returned the whole catalogue would also contain the id, hence this second
    // check.
    expect(searchEffects(query).length).toBeLessThan(EFFECT_CATALOG.length)
  })

  it('finds ids by their beginning, not by what stands across two of their words', () => {
    expect(searchEffects('simplechoker').map(({ id }) => id)).toEqual(['simpleChoker'])
    // The exact list matters: effects that merely contain these letters across two words of their
    // id must not show up.
    expect(searchEffects('Echo').map(({ id }) => id)).toEqual(['echo'])
    // Rainbows are in other effects, too.
    expect(searchEffects('Bogen')[0]!.id).toBe('arc')
  })
})
