/*
 * Checks that filling a graph keeps the types of values, leaves the template alone and names what
 * is missing, and that seeds stay within 32 bits.
 */
import { expect, it } from 'vitest'
import { fillWorkflow, normaliseSeed } from './fill'

const graph = (inputs: Record<string, string>) => ({ 1: { class_type: 'A', inputs } })

it('keeps the type of a value that stands alone', () => {
  const template = graph({ seed: '{{SEED}}', text: 'no. {{SEED}}' })
  expect(fillWorkflow(template, { SEED: 123 })).toEqual({
    1: { class_type: 'A', inputs: { seed: 123, text: 'no. 123' } },
  })
  expect(template[1].inputs.seed).toBe('{{SEED}}')
})

// X counts as given although its value is undefined, and the missing names come in alphabetical
// order, not in that of the graph.
it('refuses a graph with names that nobody gave', () => {
  expect(() =>
    fillWorkflow(graph({ a: '{{WIDTH}}', b: '{{HEIGHT}}', c: '{{X}}' }), { X: undefined }),
  ).toThrow(
    'comfyWorkflow: no value for HEIGHT, WIDTH. ComfyUI would have rendered the placeholder text itself.',
  )
})

it.each([
  [7.9, 7],
  ['12', 12],
  [2 ** 32, 0],
])('takes the seed %s as %d', (seed, number) => {
  expect(normaliseSeed(seed)).toBe(number)
})

it.each([-1, undefined, null, 'x'])('draws a seed for %s', (seed) => {
  const drawn = normaliseSeed(seed)
  expect(Number.isInteger(drawn) && drawn >= 0 && drawn < 2 ** 32 - 1).toBe(true)
})
