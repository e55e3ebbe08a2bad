/*
 * Sends messages through `encodeMessage` and back through `decodeMessage`: nested byte arrays must
 * arrive as bytes, a short message without them must stay JSON text, and a long one must travel as
 * a frame.
 */
import { expect, test } from 'vitest'
import { decodeMessage, encodeMessage } from './wire'

test('bytes cross as bytes, wherever they stand in a message', () => {
  const picture = new Uint8Array([0, 255, 7])
  const sent = { args: ['a', { frame: picture, list: [Buffer.from('äö')] }], id: 3 }
  const got = decodeMessage(encodeMessage(sent)) as typeof sent
  const [text, record] = got.args as [string, { frame: Uint8Array; list: Uint8Array[] }]
  expect(text).toBe('a')
  expect([...record.frame]).toEqual([0, 255, 7])
  expect(new TextDecoder().decode(record.list[0])).toBe('äö')
})

test('a message without bytes stays text', () => {
  expect(encodeMessage({ a: [1, null, 'x'] })).toBe('{"a":[1,null,"x"]}')
})

test('a long text crosses as bytes and arrives as it was', () => {
  // This text is far past the 100,000 characters at which a frame is used. With no byte parts in
  // the frame, `$bytes: 0` is an ordinary record and must come back unchanged.
  const sent = { args: ['Größe „42“ 🎬 '.repeat(20_000), { $bytes: 0 }], id: 3 }
  const frame = encodeMessage(sent)
  expect(frame).toBeInstanceOf(Uint8Array)
  expect(decodeMessage(frame)).toEqual(sent)
})
