import { expect, test } from 'vitest'
import { clearedTracks, planLines } from './text'

test('what a plan does to the old cut stands before its lines, also what nobody can read', () => {
  const step0 = ['Der alte Schnitt geht.', '- clear track: [Main Track], [Inserts]', 'clear track [Mus']
  const plan = { step0, instruction: 'Ende: {}' }
  expect(planLines(plan).text).toBe([step0[1], step0[2], 'Ende: {}'].join('\n'))
  expect(clearedTracks(plan)).toEqual(['Main Track', 'Inserts'])
  expect(planLines({ step0: null, instruction: 'Ende: {}' }).text).toBe('Ende: {}')
})
