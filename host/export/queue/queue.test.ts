import { expect, test, vi } from 'vitest'
import type { QueuedExport } from '@/common/export'
import { enqueueExport, getExportQueue, type MakeFilm, stopQueue } from './queue'

test('when the application ends, no film begins in place of the one that is given up', async () => {
  const makeFilm = vi.fn<MakeFilm>(async (_, onProgress, signal) => {
    onProgress({ percent: 1 } as never)
    await new Promise((resolve) => signal.addEventListener('abort', resolve))
    return { success: false, error: 'capture aborted', code: 'ABORTED' }
  })
  for (const name of ['a', 'b', 'c']) enqueueExport({ outputPath: `/${name}.mp4` } as QueuedExport, makeFilm)
  expect(getExportQueue().map(({ status }) => status)).toEqual(['processing', 'queued', 'queued'])
  stopQueue()
  await Promise.all(makeFilm.mock.results.map(({ value }) => value))
  await new Promise(setImmediate)
  expect(makeFilm).toHaveBeenCalledOnce()
  expect(getExportQueue()).toEqual([])
})
