/*
 * Runs doEach over a list of named files with copy jobs that fail, succeed or never end. The jobs
 * note which files they got, so both the answer and the files really worked on are checked.
 */
import { expect, test } from 'vitest'
import { doEach } from './each'

const media = ['a.mp4', 'b.mp4', 'c.mp4', 'd.mp4', 'e.mp4', 'f.mp4'].map((name) => ({ name }))

const GONE = 'Es fehlt „/Stick/b.mp4“. Wurde es verschoben oder ein Datenträger entfernt?'

test.each([
  ['one file is gone', media, ['b.mp4'], `„b.mp4“ wurde ausgelassen: ${GONE}`],
  ['the only file is gone', media.slice(1, 2), ['b.mp4'], GONE],
  [
    'a stick was taken out halfway',
    media,
    ['b.mp4', 'c.mp4', 'd.mp4', 'e.mp4', 'f.mp4'],
    `${['b', 'c', 'd'].map((name) => `„${name}.mp4“ wurde ausgelassen: ${GONE.replace('b.', `${name}.`)}`).join(' ')} Ebenso 2 weitere.`,
  ],
])('%s: the others are done, and it is named', async (_, all, gone, left) => {
  const copied: string[] = []
  const copy = async ({ name }: { name: string }) => {
    // The path in this message comes back in the sentence for the user, so the third case swaps
    // the letter in GONE for each file.
    if (gone.includes(name)) throw new Error(`ENOENT: no such file or directory, stat '/Stick/${name}'`)
    copied.push(name)
  }
  expect(await doEach(all, copy)).toEqual({ done: all.length - gone.length, left })
  expect(copied).toEqual(all.map(({ name }) => name).filter((name) => !gone.includes(name)))
})

test('whoever gives up does not wait until a large file is copied, and hears of those that were', async () => {
  const stop = new AbortController()
  const begun: string[] = []
  const copyForHours = ({ name }: { name: string }) => {
    begun.push(name)
    if (name === 'a.mp4') return Promise.resolve()
    // Aborts only after the pending promise below has been handed over, in the middle of the
    // second copy. As that promise never settles, doEach can only return by letting go of it.
    queueMicrotask(() => stop.abort())
    return new Promise<never>(() => {})
  }
  expect(await doEach(media, copyForHours, { signal: stop.signal })).toEqual({ done: 1, left: '' })
  expect(begun).toEqual(['a.mp4', 'b.mp4'])
})
