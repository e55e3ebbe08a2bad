import { afterEach, expect, test, vi } from 'vitest'
import type { ExportProgressEvent, WysiwygExportRequest } from '@/common/export'
import type { ExportTimelinePayload } from '@/common/project'
import { hasWysiwygEngine, runWysiwygExport } from './wysiwygClient'

const payload = { canvasSettings: { width: 640, height: 360, fps: 25 } } as ExportTimelinePayload
const options = { payload, outputPath: '/film.mp4' }

/** A host that answers once it is told to. */
function hostThat(answer: (request: WysiwygExportRequest) => unknown) {
  const listeners = new Set<(progress: ExportProgressEvent) => void>()
  const exportAPI = {
    wysiwyg: vi.fn(async (request: WysiwygExportRequest) => answer(request)),
    abortWysiwyg: vi.fn(async () => ({ success: true })),
    onProgress(listener: (progress: ExportProgressEvent) => void) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  vi.stubGlobal('desktopApi', { exportAPI })
  return { ...exportAPI, listeners }
}
afterEach(() => void vi.unstubAllGlobals())

test('outside of the application there is no export', async () => {
  expect(hasWysiwygEngine()).toBe(false)
  await expect(runWysiwygExport(options)).rejects.toMatchObject({ code: 'MOUNT_FAILED' })
})

test('a job hears its own progress, and nobody listens after it', async () => {
  const heard: number[] = []
  const host = hostThat(({ jobId }) => {
    for (const listener of host.listeners) {
      listener({ jobId, percent: 5, status: '' })
      listener({ jobId: 'other', percent: 6, status: '' })
      listener({ percent: 7, status: '' })
    }
    return { success: true }
  })
  await runWysiwygExport({ ...options, onProgress: ({ percent }) => heard.push(percent) })
  expect(heard).toEqual([5])
  expect(host.listeners.size).toBe(0)
  expect(host.wysiwyg.mock.calls[0]![0]).toMatchObject({ width: 640, height: 360, fps: 25, encoder: {} })
})

test.each([
  ['a refusal', () => ({ success: false, error: 'voll', code: 'ENOSPC' }), 'ENOSPC', 'voll'],
  ['a refusal without words', () => ({ success: false }), 'ENCODE_FAILED', 'Export fehlgeschlagen.'],
  [
    'a host that is older than the page',
    () => {
      throw new Error("no handler registered for 'export:wysiwyg'")
    },
    'NOT_REGISTERED',
    'neu gestartet',
  ],
])('%s is told with its code', async (_name, answer, code, message) => {
  hostThat(answer)
  const failure = await runWysiwygExport(options).catch((error) => error)
  expect(failure.code).toBe(code)
  expect(failure.message).toContain(message)
})

test('stopping reaches the host while it works, and sends nothing before or after', async () => {
  const stop = new AbortController()
  const host = hostThat(() => {
    stop.abort()
    return { success: false, error: 'capture aborted', code: 'ABORTED' }
  })
  const { signal } = stop
  await expect(runWysiwygExport({ ...options, signal })).rejects.toMatchObject({ code: 'ABORTED' })
  expect(host.abortWysiwyg).toHaveBeenCalledExactlyOnceWith(host.wysiwyg.mock.calls[0]![0].jobId)
  await expect(runWysiwygExport({ ...options, signal })).rejects.toMatchObject({ code: 'ABORTED' })
  expect(host.wysiwyg).toHaveBeenCalledTimes(1)
})
