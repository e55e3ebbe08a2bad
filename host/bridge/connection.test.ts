/*
 * Checks `connectToHost` against a fake WebSocket that the tests open, close and answer by hand.
 * Each test stubs the globals before it connects, because the socket is created during that call.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { LARGEST_MESSAGE } from '@/common/largestMessage'
import { connectToHost } from './connection'

class FakeSocket extends EventTarget {
  static readonly OPEN = 1
  static all: FakeSocket[] = []
  readyState = 0
  sent: { id: number; message: string }[] = []
  constructor() {
    super()
    FakeSocket.all.push(this)
  }
  send(frame: string) {
    // Parses each frame as JSON, so it only copes with messages that are sent as text.
    this.sent.push(JSON.parse(frame))
  }
  open() {
    this.readyState = 1
    this.dispatchEvent(new Event('open'))
  }
  close() {
    this.readyState = 3
    this.dispatchEvent(new Event('close'))
  }
}

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('a message that the host would not take is refused in words, and the others go on', async () => {
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.stubGlobal('location', { host: 'x' })
  const host = connectToHost()
  // Taking the socket out also empties the shared list, so the next test finds its own at index 0.
  const [socket] = FakeSocket.all.splice(0)
  socket!.open()
  // The content alone fills the limit, so the message around it goes over.
  const film = new Uint8Array(LARGEST_MESSAGE)
  await expect(host.request('fs:writeFile', ['/a.mp4', film])).rejects.toThrow(/1 GB zu viele Daten/)
  const asked = host.request('project:save', [])
  // The refused request never reached the socket, so `sent[0]` is the save.
  const data = JSON.stringify({ kind: 'answer', id: socket!.sent[0]!.id, value: 'ok' })
  socket!.dispatchEvent(new MessageEvent('message', { data }))
  expect(await asked).toBe('ok')
})

test('a lost connection fails what was asked over it, and comes back for what is asked then', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('WebSocket', FakeSocket)
  vi.stubGlobal('location', { host: 'x' })
  const host = connectToHost()
  FakeSocket.all[0]!.open()
  const lost = host.request('project:save', [])
  FakeSocket.all[0]!.close()
  await expect(lost).rejects.toThrow('Zerquill hat die Verbindung verloren')
  const saved = host.request('project:save', [])
  // Runs the reopening delay; the save waits unsent until the second socket opens.
  vi.runAllTimers()
  const again = FakeSocket.all[1]!
  again.open()
  const data = JSON.stringify({ kind: 'answer', id: again.sent[0]!.id, value: 'ok' })
  again.dispatchEvent(new MessageEvent('message', { data }))
  expect(await saved).toBe('ok')
})
