/*
 * Joins a sender and a receiver directly and checks that the host rebuilds the page's text, that
 * small edits stay small on the way, and that a lost state is recovered from.
 */
import { expect, test } from 'vitest'
import { createTextReceiver, createTextSender, NOT_WHOLE, type TextChange } from './longText'

function connect() {
  let receive = createTextReceiver()
  const send = createTextSender()
  let crossed = 0
  const request = async (change: TextChange) => {
    // Holds the length of the latest change only, not a sum.
    crossed = JSON.stringify(change).length
    const text = receive(change)
    return text === null ? NOT_WHOLE : { success: true as const, text }
  }
  return {
    send: (pieces: string[]) => send(pieces, request),
    crossed: () => crossed,
    loseAll: () => void (receive = createTextReceiver()),
  }
}

const clips = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, i) => [`{"id":"clip ${from + i}","title":"Größe"}`, ',']).flat()

// With 2002 pieces before, the second case crosses as `[0, 400]`, the new text and `[401, 2002]`.
test.each<[string, (all: string[]) => string[]]>([
  ['the same again', (all) => all],
  ['one changed', (all) => all.with(400, '{"new":1}')],
  ['some gone, others in another order', (all) => [...all.slice(500, 900), 'x', ...all.slice(20, 300)]],
  ['one twice', (all) => [...all, all[0]!, all[0]!]],
])('the host has the text as the page has it, and little crosses: %s', async (_, edit) => {
  const { send, crossed } = connect()
  const first = ['{"clips":[', ...clips(0, 1000), ']}']
  await send(first)
  const second = edit(first)
  expect(await send(second)).toMatchObject({ text: second.join('') })
  expect(crossed()).toBeLessThan(200)
  expect(await send(first)).toMatchObject({ text: first.join('') })
})

test('two at once, and a host that lost what it had, get all of it', async () => {
  const { send, loseAll } = connect()
  await send(clips(0, 10))
  const both = [clips(0, 20), clips(5, 30)]
  expect(await Promise.all(both.map(send))).toMatchObject(both.map((all) => ({ text: all.join('') })))
  loseAll()
  // Both go back to texts that the host has lost. The first is sent again as a whole; the second
  // then goes back to that one and needs no whole text of its own.
  const later = [clips(5, 31), clips(5, 32)]
  expect(await Promise.all(later.map(send))).toMatchObject(later.map((all) => ({ text: all.join('') })))
})
