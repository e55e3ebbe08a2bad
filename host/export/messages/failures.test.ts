import { expect, test } from 'vitest'
import { whileWorking } from './failures'

test.each([
  ['works on', 1, 'the picture'],
  ['has stopped working', 0, 'frame 3 timed out after 10ms'],
])(
  'a picture that takes longer than expected is waited for as long as its page %s',
  async (_, each, answer) => {
    let worked = 0
    let finish = (_: string) => {}
    const picture = new Promise<string>((resolve) => {
      finish = resolve
    })
    const looks = async () => {
      worked += each
      if (worked === 5) finish('the picture')
      return worked
    }
    const got = whileWorking(picture, 10, 'frame 3', looks).catch((error: Error) => error.message)
    expect(await got).toBe(answer)
  },
)
