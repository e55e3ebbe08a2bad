import { expect, test } from 'vitest'
import { renderName } from './renderPath'

const start = new Date('2026-03-03T14:05:09.5Z')

test.each([
  ['Teil 1/2: Ende', 'Teil 1_2_ Ende'],
  ['   ', 'ki_schnitt'],
  ['..', 'ki_schnitt'],
  [null, 'ki_schnitt'],
  ['x'.repeat(200), 'x'.repeat(120)],
])('a render of %j', (name, base) => {
  expect(renderName(name, start)).toBe(`2026-03-03_14-05-09_${base}.mp4`)
})
