/*
 * Checks how doEach works through a list of media with a callback for each: a failure on one file
 * is told in words while the rest go on, and an abort ends the wait.
 */
import { expect, test } from 'vitest'
import type { MediaItem } from '@/common/project'
import { doEach } from './places'

test('a medium whose file is gone is left out and named, and the others are done', async () => {
  const media: MediaItem[] = ['a.mp4', 'b.mp4', 'c.mp4'].map((name) => ({ id: name, name, type: 'video' }))
  const { signal } = new AbortController()
  const copied: string[] = []
  const copy = async ({ name }: MediaItem) => {
    if (name === 'b.mp4') throw new Error("ENOENT: no such file or directory, stat '/Stick/b.mp4'")
    copied.push(name)
  }
  const { done, left } = await doEach(media, copy, () => {}, signal)
  expect([done, copied]).toEqual([2, ['a.mp4', 'c.mp4']])
  expect(left).toBe(
    ' „b.mp4“ wurde ausgelassen: Es fehlt „/Stick/b.mp4“. Wurde es verschoben oder ein Datenträger entfernt?',
  )
})

test('whoever gives up does not wait until a large file is copied', async () => {
  const stop = new AbortController()
  const copyForHours = () => {
    // Aborts in a microtask, thus after this call has handed back its promise. That promise never
    // settles, so nothing but the signal can end the wait, and a doEach that heeded it only
    // between files would hang here.
    queueMicrotask(() => stop.abort())
    return new Promise<never>(() => {})
  }
  const film: MediaItem = { id: 'match', name: 'match.mp4', type: 'video' }
  await expect(doEach([film], copyForHours, () => {}, stop.signal)).rejects.toMatchObject({
    name: 'AbortError',
  })
})
