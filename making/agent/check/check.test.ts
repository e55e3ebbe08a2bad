/*
 * Checks the edit list client against a fake fetch, so that both the requests it sends and its
 * answers to failure can be seen. The world is provided once for all tests, with a token that each
 * test may take away. simulateOps is expected to give null and a reason when it fails, lowerPlan
 * to throw a German message, and summarize to put a validation into one line.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import { provideWorld } from '@/making/world'
import { lowerPlan, simulateOps, summarize } from './editListClient'

/**
 * The token is looked up at each call, so a test signs out by setting it to null; beforeEach signs
 * in again.
 */
const account = { token: 'secret' as string | null }
provideWorld({ account: { token: () => account.token, address: async () => 'http://api' } })

const heavy = { ...clip('a', 0, 4), waveformData: [1, 2, 3], _cache: {} } as TimelineClip
const state = project([track('v2', [heavy])], { projectName: 'Strand' })
const steps = [{ id: 'x#0', type: 'DELETE_CLIP', payload: { clipId: 'a' } }]
const sent = vi.fn<typeof fetch>()
const requestOf = (call: number) => {
  const [address, { headers, body }] = sent.mock.calls[call]! as [string, { headers: object; body: string }]
  return { address, headers, body: JSON.parse(body) }
}

beforeEach(() => {
  account.token = 'secret'
  vi.stubGlobal('fetch', sent)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  // The fake is shared by all tests. Without the reset, requestOf(0) would find a request of an
  // earlier test.
  sent.mockReset()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('changes are tried with the timeline, without the bulk that clips carry', async () => {
  sent.mockResolvedValue(Response.json({ results: [] }))
  expect(await simulateOps(state, steps)).toEqual({ results: [] })
  const { address, headers, body } = requestOf(0)
  expect(address).toBe('http://api/v1/edl/simulate')
  expect(headers).toMatchObject({ Authorization: 'Bearer secret' })
  expect(body).toMatchObject({ ops: steps, ui: { editMode: 'overwrite', soloEditClipId: null } })
  expect(body.timeline.tracks[0].clips[0]).not.toHaveProperty('waveformData')
  // The clip in the editor's state must keep its waveform; only the copy that is sent goes
  // without.
  expect(heavy).toHaveProperty('waveformData')
})

test.each<[string, () => void, string, number]>([
  ['nobody is signed in', () => void (account.token = null), 'not signed in', 0],
  [
    'it refuses',
    () => void sent.mockResolvedValue(new Response('x'.repeat(1000), { status: 500 })),
    `HTTP 500 ${'x'.repeat(300)}`,
    1,
  ],
  ['it is gone', () => void sent.mockRejectedValue(new Error('offline')), 'offline', 1],
])('no answer, and the reason, when %s', async (_, arrange, reason, requests) => {
  // The cases carry functions because beforeEach would undo a sign-out made while the table is
  // built.
  arrange()
  const onError = vi.fn()
  expect(await simulateOps(state, steps, {}, 1000, onError)).toBeNull()
  expect(onError).toHaveBeenCalledWith(reason)
  expect(sent).toHaveBeenCalledTimes(requests)
})

test('a silent service is given up, and a plan says so in German', async () => {
  const limit = new AbortController()
  // The test holds the time limit itself, so it can end the wait at once and still check that 15
  // seconds were asked for.
  const within = vi.spyOn(AbortSignal, 'timeout').mockReturnValue(limit.signal)
  account.token = null
  sent.mockImplementation(
    (_, init) =>
      new Promise((_resolve, reject) => {
        init!.signal!.addEventListener('abort', () => reject(new Error('aborted')))
      }),
  )
  // The expectation is attached before the abort, so the rejection has a handler when it comes.
  const lowered = expect(lowerPlan(state, 'Schnitt bei 2 s')).rejects.toThrow(
    'hat nach 15s nicht geantwortet',
  )
  await vi.waitFor(() => expect(sent).toHaveBeenCalled())
  expect(within).toHaveBeenCalledWith(15_000)
  limit.abort()
  await lowered
  // Unlike simulateOps, lowerPlan sends its request without a token, and then without the header.
  expect(requestOf(0).headers).not.toHaveProperty('Authorization')
})

const finding = (severity: 'error' | 'warning') => ({ severity, message: `Das ist ein ${severity}.` })

test.each([
  [0, 0, null],
  [0, 1, 'Timeline: 1 Warnung — Das ist ein warning.'],
  [2, 3, 'Timeline: 2 Fehler, 3 Warnungen — Das ist ein error.'],
])('%i errors and %i warnings in one line', (errorCount, warningCount, line) => {
  // The warning comes first in the list, so the third case shows that an error is preferred by
  // severity and not by position.
  const findings = [...(warningCount ? [finding('warning')] : []), ...(errorCount ? [finding('error')] : [])]
  expect(summarize({ errorCount, warningCount, findings })).toBe(line)
})
