import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import { provideWorld } from '@/making/world'
import { runTimelineCheck } from '.'

const account = { token: 'secret' as string | null }
provideWorld({ account: { token: () => account.token, address: async () => 'http://api' } })

const heavy = { ...clip('a', 0, 4), waveformData: [1, 2, 3], _cache: {} } as TimelineClip
const state = project([track('v2', [heavy])], { projectName: 'Strand' })
const steps = [{ id: 'x#0', type: 'DELETE_CLIP', payload: { clipId: 'a' } }]
const sent = vi.fn<typeof fetch>()

beforeEach(() => {
  account.token = 'secret'
  vi.stubGlobal('fetch', sent)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  sent.mockReset()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

test('changes are tried with the timeline, without the bulk that clips carry', async () => {
  sent.mockResolvedValue(Response.json({ results: [] }))
  expect(await runTimelineCheck(state, steps)).toEqual({ results: [] })
  const [address, { headers, body }] = sent.mock.calls[0]! as [string, { headers: object; body: string }]
  expect(address).toBe('http://api/v1/edl/simulate')
  expect(headers).toMatchObject({ Authorization: 'Bearer secret' })
  const { ops, ui, timeline } = JSON.parse(body)
  expect([ops, ui]).toEqual([steps, { editMode: 'overwrite', soloEditClipId: null }])
  expect(timeline.tracks[0].clips[0]).not.toHaveProperty('waveformData')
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
])('nothing is judged, and the reason is told, when %s', async (_, arrange, reason, requests) => {
  arrange()
  const error = `timeline checker unavailable: ${reason}`
  expect(await runTimelineCheck(state, steps)).toEqual({ unchecked: true, error })
  expect(sent).toHaveBeenCalledTimes(requests)
})
