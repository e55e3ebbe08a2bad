import { expect, test } from 'vitest'
import { project } from '@/common/editing/testing'
import { findInserts } from './inserts'

const plan = { instruction: 'Format: 9:16', outside_clips: [{ name: 'Hafen', query: 'harbour' }] }
const findWith = (failure: Error) =>
  findInserts({
    plan,
    text: plan.instruction,
    projectPath: '/p',
    state: project([]),
    isUpright: true,
    assets: { resolveOutsideClips: () => Promise.reject(failure) },
  })

test('a search that fails leaves its pictures out, one that was stopped ends the plan', async () => {
  const { missed } = await findWith(new Error('kein Netz'))
  expect(missed).toMatchObject([{ name: 'Hafen', error: 'kein Netz' }])
  const stop = new DOMException('Abgebrochen.', 'AbortError')
  await expect(findWith(stop)).rejects.toBe(stop)
})
