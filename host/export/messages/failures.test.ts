import { expect, test, vi } from 'vitest'
import { whileWorking } from './failures'

const load = vi.hoisted(() => ({ wanted: 1 }))
vi.mock('node:os', async (original) => ({
  ...(await original<typeof import('node:os')>()),
  availableParallelism: () => 4,
  loadavg: () => [load.wanted, 0, 0],
}))

test.each([
  ['works on', 1, 1, 'the picture'],
  ['gets a small part of a busy computer', 0.0002, 40, 'the picture'],
  ['only looks around', 0.0002, 1, 'frame 3 timed out after 10ms'],
  ['has stopped working', 0, 40, 'frame 3 timed out after 10ms'],
])(
  'a picture that takes longer than expected is waited for as long as its page %s',
  async (_, each, wanted, answer) => {
    load.wanted = wanted
    let [worked, looked] = [0, 0]
    let finish = (_: string) => {}
    const picture = new Promise<string>((resolve) => {
      finish = resolve
    })
    const looks = async () => {
      worked += each
      if (++looked === 5) finish('the picture')
      return worked
    }
    const got = whileWorking(picture, 10, 'frame 3', looks).catch((error: Error) => error.message)
    expect(await got).toBe(answer)
  },
)
