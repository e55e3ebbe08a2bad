import { expect, test } from 'vitest'
import { faultIn } from './faultIn'
import { otherEditIn } from './sameEdit'

/** FILMS=10000 plays more of them and tells of each fault. */
const FILMS = Number(process.env.FILMS ?? 300)

test.each([
  ['whatever is changed in one format, each one shows what it showed', faultIn],
  ['whatever is done to a film, a look at another format before changes nothing of it', otherEditIn],
])(
  '%s',
  (_, findFault) => {
    const faults = Array.from({ length: FILMS }, (_, seed) => {
      const fault = findFault(seed + 1)
      return fault ? [`${seed + 1}: ${fault}`] : []
    }).flat()
    if (process.env.FILMS) console.log(`${faults.length} of ${FILMS}\n${faults.slice(0, 12).join('\n')}`)
    expect(faults).toEqual([])
  },
  3_600_000,
)
