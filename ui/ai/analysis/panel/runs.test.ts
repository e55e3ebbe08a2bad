/*
 * Checks how runs are kept for each medium: what survives a failure, which earlier record a new
 * run builds on, and when a record no longer applies. The analysis, the noting of findings and the
 * desktop bridge are replaced by fakes. The store of runs is shared by the tests, so each uses a
 * medium id of its own.
 */
import { expect, test, vi } from 'vitest'
import type { MediaItem } from '@/common/project'
import { loadEarlierAnalysis, startAnalysis, useAnalysisRun } from './runs'

/**
 * Hoisted because the mock factories run before the rest of the module and need these functions.
 */
const [analyse, noted] = vi.hoisted(() => [vi.fn(), vi.fn()])
vi.mock('react', async (original) => ({
  ...(await original<object>()),
  // Reads the store directly, so useAnalysisRun can be called outside a component.
  useSyncExternalStore: (_subscribe: unknown, read: () => unknown) => read(),
}))
vi.mock('./knowledge', () => ({ noteFindings: noted }))
vi.mock('@/making/analysis/client', () => ({ analyzeClipLocal: analyse }))

/** What an earlier session has left. */
const RECORD = '/p/analysis/wood/vdm2.json'
// Only the record of "wood" exists, so the other media begin without an earlier one.
vi.stubGlobal('desktopApi', {
  fs: { exists: async (path: string) => ({ exists: path === RECORD }) },
  vdm2: { analyze() {}, readRecord: async () => new TextEncoder().encode('{}') },
})

const ORDER = { preset: 'balanced', loadsSpeech: false } as const

test('a new analysis that fails leaves what an earlier one found', async () => {
  const item = { id: 'lake', path: '/media/lake.mp4' } as MediaItem
  const found = { record: { media: {} }, reportPath: '/p/report.md', keptPath: '/p/vdm2.json' }
  // Three runs in this order: success, failure, success.
  analyse
    .mockResolvedValueOnce(found)
    .mockRejectedValueOnce(new Error('Kein Platz'))
    .mockResolvedValueOnce(found)
  await startAnalysis(item, '/p', ORDER)
  await startAnalysis(item, '/p', ORDER)
  // Two runs have ended, but only the successful one was noted.
  expect(noted.mock.calls).toEqual([['/p', 'lake', found.record]])
  expect(useAnalysisRun('lake')).toEqual({ ...found, status: 'done', error: 'Kein Platz' })
  await startAnalysis(item, '/p', ORDER)
  // The base is the path kept by the first run; the failure in between didn't clear it.
  expect(analyse.mock.lastCall?.[0]).toMatchObject({ baseRecord: '/p/vdm2.json' })
  expect(useAnalysisRun('lake')).toEqual({ ...found, status: 'done' })
})

test('an analysis builds on that of an earlier session, also before anybody has read it', async () => {
  // Nothing loads the earlier analysis beforehand, so the start itself has to find it on disk.
  analyse.mockResolvedValueOnce({ record: {} })
  await startAnalysis({ id: 'wood', path: '/media/wood.mp4' } as MediaItem, '/p', ORDER)
  expect(analyse.mock.lastCall?.[0]).toMatchObject({ baseRecord: RECORD })
})

test('an analysis is none of the file that its medium was given since', async () => {
  const item = { id: 'sea', path: '/media/sea.mp4' } as MediaItem
  analyse.mockResolvedValueOnce({ record: {} })
  await startAnalysis(item, '/p', ORDER)
  expect(useAnalysisRun('sea').record).toBeDefined()
  // The id is the same but the path differs, and that alone must discard the record.
  await loadEarlierAnalysis({ ...item, path: '/media/other.mp4' }, '/p')
  expect(useAnalysisRun('sea').record).toBeUndefined()
})
