import { expect, test } from 'vitest'
import { clearedTracks, planLines } from './text'

test('what a plan does to the old cut stands before its lines, also what nobody can read', () => {
  const read = ['- clear track: [Main Track], [Inserts]', 'clear track [Mus', 'Leere [Voice]']
  const plan = { step0: ['Der alte Schnitt geht.', ...read], instruction: 'Ende: {}' }
  expect(planLines(plan).text).toBe([...read, 'Ende: {}'].join('\n'))
  expect(clearedTracks(plan)).toEqual(['Main Track', 'Inserts'])
  expect(planLines({ step0: null, instruction: 'Ende: {}' }).text).toBe('Ende: {}')
})
