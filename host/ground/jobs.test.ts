/*
 * Holds named jobs to two rules: either signal, the name's or the owner's, ends the work, and a
 * name belongs to the job that took it last.
 */
import { expect, test } from 'vitest'
import { cancelNamed, isRunningNamed, runNamed } from './jobs'

const untilAborted = (signal: AbortSignal) =>
  new Promise<string>((resolve) => signal.addEventListener('abort', () => resolve('ended')))

test('long work ends when it is cancelled by name, and when its owner goes', async () => {
  const cancelled = runNamed('a', untilAborted)
  const page = new AbortController()
  const left = runNamed('b', untilAborted, page.signal)
  expect([isRunningNamed('a'), cancelNamed('a'), cancelNamed('a'), cancelNamed('x')]).toEqual([
    ...[true, true, false, false],
  ])
  expect(await cancelled).toBe('ended')
  page.abort()
  expect(await left).toBe('ended')
  expect(isRunningNamed('b')).toBe(false)
})

test('an earlier job of the same name does not take the later one along', async () => {
  const first = runNamed('a', untilAborted)
  cancelNamed('a')
  const second = runNamed('a', untilAborted)
  // The first job's `finally` runs here while the second holds the name; deleting without
  // comparing controllers would make the next cancel answer false.
  await first
  expect(cancelNamed('a')).toBe(true)
  expect(await second).toBe('ended')
})
