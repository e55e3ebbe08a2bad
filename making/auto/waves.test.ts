/*
 * Checks the order in which chains are made and how many rounds that takes. Drawing and running
 * are faked: a shot waits as long as it names a predecessor and has no picture.
 */
import { expect, test } from 'vitest'
import { scheduleStartFrames } from './waves'

interface Shot {
  id: string
  after?: string
}

async function schedule(chains: Shot[][]) {
  const done: string[] = []
  const drawn = new Set<string>()
  const all = chains.flat()
  const waves = await scheduleStartFrames(chains, {
    waitsForPicture: ({ id, after }) => after !== undefined && !drawn.has(id),
    beforeOf: ({ after }) => all.find(({ id }) => id === after),
    drawPicture: async ({ id }) => void drawn.add(id),
    runChain: async (chain) => void done.push(chain.map(({ id }) => id).join('')),
    throwIfStopped() {},
  })
  return { done, waves }
}

test('a clip that goes on from another one is made after it, all others before', async () => {
  // Round one makes `ab` and `d` while `c` is held back by the pending `b`; round two draws and
  // makes `c`.
  expect(await schedule([[{ id: 'a' }, { id: 'b' }], [{ id: 'c', after: 'b' }], [{ id: 'd' }]])).toEqual({
    done: ['ab', 'd', 'c'],
    waves: 2,
  })
})

test('shots that wait for each other end nothing', async () => {
  const circle = [[{ id: 'a', after: 'b' }], [{ id: 'b', after: 'a' }]]
  // Neither can move at first, so `a` is forced to begin, which then frees `b`.
  expect((await schedule(circle)).done).toEqual(['a', 'b'])
})
