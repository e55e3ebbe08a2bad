/*
 * Checks the order of turns in a lane, and the lease around a task, with tasks that end only when
 * the test says so. Each test makes its own lane, so the stubbed global is all that has to be
 * cleared. Between steps a short pause lets waiting promises move on before anything is counted.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createLane } from '.'

afterEach(() => vi.unstubAllGlobals())

/** A task that ends when told to. */
function task() {
  let end = () => {}
  const ended = new Promise<void>((resolve) => {
    // The executor runs at once, so `end` is already the real one when it is returned.
    end = resolve
  })
  return { run: vi.fn(() => ended), end }
}
const settle = () => new Promise((resolve) => setTimeout(resolve, 5))

it('does one thing at a time, in order, and says how many are ahead', async () => {
  const lane = createLane()
  const [a, b, c] = [task(), task(), task()]
  const heard: string[] = []
  const enter = ({ run }: typeof a) =>
    lane.withLane('x', run, { onEvent: ({ summary }) => void heard.push(summary) })
  const all = [enter(a), enter(b), enter(c)]
  await settle()
  // The first has nobody ahead and hears nothing.
  expect(heard).toEqual(['Wartet auf GPU — ein Auftrag davor…', 'Wartet auf GPU — 2 Aufträge davor…'])
  expect([a, b, c].map(({ run }) => run.mock.calls.length)).toEqual([1, 0, 0])
  a.end()
  await settle()
  expect([a, b, c].map(({ run }) => run.mock.calls.length)).toEqual([1, 1, 0])
  // Both may end now: the third task finds its promise already fulfilled when its turn comes.
  b.end()
  c.end()
  await Promise.all(all)
  expect(lane.depth()).toBe(0)
})

it('lets nobody pass the first one when the second gives up', async () => {
  const lane = createLane()
  const [first, second, third] = [lane.enter(), lane.enter(), lane.enter()]
  const started = vi.fn()
  void third.ready.then(started)
  second.abandon()
  // Giving up twice must count once, or the depth would be 1.
  second.abandon()
  expect(lane.depth()).toBe(2)
  await settle()
  expect(started).not.toHaveBeenCalled()
  first.abandon()
  await settle()
  expect(started).toHaveBeenCalledOnce()
})

it('passes the turn on when a task fails or is cancelled while it waits', async () => {
  const lane = createLane()
  const stop = new AbortController()
  const failing = lane.withLane('x', async () => {
    throw new Error('no')
  })
  const cancelled = lane.withLane('x', task().run, { signal: stop.signal })
  const last = lane.withLane('x', async () => 'done')
  stop.abort(new Error('Gestoppt'))
  await expect(cancelled).rejects.toThrow('Gestoppt')
  await expect(failing).rejects.toThrow('no')
  expect(await last).toBe('done')
  // A signal that has already fired rejects before a place in the line is taken.
  await expect(lane.withLane('x', task().run, { signal: stop.signal })).rejects.toThrow('Gestoppt')
})

it('holds the lease of a PC host around its task, and gives back one that came too late', async () => {
  let grant = (_id: string) => {}
  // Each call replaces `grant`, so it answers the latest request.
  const acquire = vi.fn(() => new Promise<string>((resolve) => void (grant = resolve)))
  const release = vi.fn(async () => {})
  vi.stubGlobal('desktopApi', { gpuLease: { acquire, release } })
  const lane = createLane()
  // Answers how often the lease was released while the task ran; 0 shows that it was still held.
  const work = lane.withLane('Bild', async () => release.mock.calls.length)
  await settle()
  grant('one')
  expect(await work).toBe(0)
  expect(acquire).toHaveBeenCalledWith('Bild')
  expect(release).toHaveBeenCalledWith('one')

  const stop = new AbortController()
  const cancelled = lane.withLane('Bild', task().run, { signal: stop.signal })
  await settle()
  stop.abort(new Error('Gestoppt'))
  await expect(cancelled).rejects.toThrow('Gestoppt')
  // The lease comes after the cancelled job has gone, and must still be given back, or the card
  // would stay taken.
  grant('two')
  await settle()
  expect(release).toHaveBeenLastCalledWith('two')
})
