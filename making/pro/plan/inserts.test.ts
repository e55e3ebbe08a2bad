import { expect, test } from 'vitest'
import { project } from '@/common/editing/testing'
import { cancelError } from '@/making/model'
import { findInserts } from './inserts'

const plan = { instruction: 'Format: 9:16', outside_clips: [{ name: 'Hafen', query: 'harbour' }] }
const findWith = (failure: Error) =>
  findInserts({
    plan,
    projectPath: '/p',
    state: project([]),
    assets: { resolveOutsideClips: () => Promise.reject(failure) },
  })

test('a search that fails leaves its pictures out, one that was stopped ends the plan', async () => {
  for (const failure of [new Error('kein Netz'), new DOMException('Zeit abgelaufen', 'AbortError')]) {
    const { missed } = await findWith(failure)
    expect(missed).toMatchObject([{ name: 'Hafen', error: failure.message }])
  }
  const stop = cancelError()
  await expect(findWith(stop)).rejects.toBe(stop)
})
