import { expect, onTestFinished, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import type { DesktopApi } from '@/host/bridge'
import type { EditorContextValue } from '@/ui/editor/state'
import { loadWaveform } from '@/ui/editor/waveforms'
import { globalToast } from '@/ui/shell/toast'
import { followGrowingFile } from './growing'
import { examine } from './importFiles'

test.each<[string, (history: ReturnType<typeof createEditorHistory>) => void]>([
  ['its clip is cut', ({ apply }) => apply([{ type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 2 } }])],
  ['its import is undone', ({ undo }) => undo()],
])('a recording that was imported while it was written ends up whole when %s', async (_, meanwhile) => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const [source, copy] = ['/karte/m.mp4', '/p/assets/m.mp4']
  const light = { proxyPath: '/p/assets/proxies/m.mp4', proxyStatus: 'ready' } as const
  const item = {
    id: 'm',
    name: 'm',
    type: 'video',
    path: copy,
    duration: 4,
    ...light,
    status: 'replaced',
  } as const
  const history = createEditorHistory(project([track('v1', [clip('a', 0, 4, { path: copy })])]))
  history.dispatch({ type: 'ADD_MEDIA', payload: item })
  const editor = {
    ...history,
    view: { get: () => ({ currentProjectPath: '/p' }) },
  } as unknown as EditorContextValue
  const began = Date.now()
  /** It is written every six seconds; then the card is away for a moment. */
  const sizeNow = () => {
    const seconds = (Date.now() - began) / 1000
    if (seconds > 25 && seconds < 35) return 0
    return 5 + 2 * Math.min(2, Math.floor(seconds / 6))
  }
  const metadata = {
    type: 'video',
    local_path: 'assets/m.mp4',
    duration: 30,
    needs_proxy: true,
    proxy_status: 'pending',
  }
  const relink = vi.fn(async () => ({ success: true, metadata }))
  const copyFile = vi.fn(async () => ({ success: true }))
  const api = {
    fs: { stat: async () => ({ success: true, size: sizeNow() }), copyFile },
    ffmpeg: { getMetadata: async () => ({ success: true, duration: 20 }) },
    assetAPI: { relink },
  } as unknown as DesktopApi
  const getWaveform = vi.fn(async () => ({ success: true, peaks: [1], duration: 4 }))
  vi.stubGlobal('desktopApi', { cacheAPI: { getWaveform } })
  const noteChange = vi.fn()
  vi.stubGlobal('zerquillWindow', { noteChange })
  onTestFinished(() => void vi.unstubAllGlobals())
  await loadWaveform('m', source, '/p')
  getWaveform.mockClear()
  const following = followGrowingFile(api, editor, item, source)
  await vi.advanceTimersByTimeAsync(7000)
  expect(history.getState().media[0]!.duration).toBe(20)
  await vi.advanceTimersByTimeAsync(14_000)
  const growing = { path: source, isGrowing: true, duration: 20, status: undefined }
  expect(history.getState().media[0]).toMatchObject(growing)
  meanwhile(history)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(copyFile).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(30_000)
  await following
  expect(copyFile).toHaveBeenCalledWith(source, copy)
  expect(relink).toHaveBeenCalledWith('/p', 'm', copy, false)
  expect(noteChange).toHaveBeenCalledWith(copy)
  await loadWaveform('m', copy, '/p')
  expect(getWaveform).toHaveBeenCalledWith('/p', 'm', copy)
  const whole = { path: copy, isGrowing: false, duration: 30, proxyPath: null, proxyStatus: 'pending' }
  for (const go of [() => {}, history.undo, history.redo]) {
    go()
    const { media, tracks } = history.getState()
    for (const medium of media) expect(medium).toMatchObject(whole)
    expect(tracks[0]!.clips[0]!.path).toBe(copy)
  }
  expect(history.getState().media).toHaveLength(1)
})

test('a recording whose card is away when its project is opened is still to be copied', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const item = { id: 'm', name: 'm', type: 'video', path: '/p/assets/m.mp4', isGrowing: true } as const
  const history = createEditorHistory(project([], { media: [item] }))
  const editor = { ...history, view: { get: () => ({ currentProjectPath: '/p' }) } }
  const api = { fs: { stat: async () => ({ success: false }) } } as unknown as DesktopApi
  const following = followGrowingFile(api, editor as unknown as EditorContextValue, item, '/karte/m.mp4')
  await vi.advanceTimersByTimeAsync(21_000)
  await following
  expect(history.getState().media).toEqual([item])
})

test('a recording that could not be copied to its end is still to be copied, and its user knows', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const warning = vi.spyOn(globalToast, 'warning')
  const item = { id: 'm', name: 'Rede', type: 'video', path: '/p/assets/m.mp4', isGrowing: true } as const
  const history = createEditorHistory(project([], { media: [item] }))
  const editor = { ...history, view: { get: () => ({ currentProjectPath: '/p' }) } }
  const copyFile = async () => ({ success: false, error: "ENOSPC: no space left on device, copyfile '/p'" })
  const api = {
    fs: { stat: async () => ({ success: true, size: 9 }), copyFile },
    ffmpeg: { getMetadata: async () => ({ success: false }) },
  } as unknown as DesktopApi
  const following = followGrowingFile(api, editor as unknown as EditorContextValue, item, '/karte/m.mp4')
  await vi.advanceTimersByTimeAsync(21_000)
  await following
  expect(history.getState().media[0]).toMatchObject({ path: '/karte/m.mp4', isGrowing: true })
  expect(warning).toHaveBeenCalledWith(expect.stringContaining('Der Datenträger ist voll.'))
})

test('what an imported file lacks is not said of another one that was linked in its place meanwhile', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const warning = vi.spyOn(globalToast, 'warning').mockClear()
  const item = { id: 'm', name: 'Rede', type: 'image', path: '/p/m.png' } as const
  const history = createEditorHistory(project([], { media: [item] }))
  const api = {
    fs: { stat: async () => ({ success: true, size: 5 }) },
    ffmpeg: { missingFrom: async () => ({ success: true, from: 1 }) },
  } as unknown as DesktopApi
  examine(api, history as unknown as EditorContextValue, item, '/karte/m.png')
  history.dispatch({ type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/karte/whole.png' } })
  await vi.advanceTimersByTimeAsync(11_000)
  expect(history.getState().media[0]!.missingFrom).toBeUndefined()
  expect(warning).not.toHaveBeenCalled()
})

test.each([
  [0, {}],
  [6000, {}],
  [60_000, { missingFrom: 1 }],
])(
  'of a recording that grows %i ms after it was looked through, %o is known, also once it is undone and done anew',
  async (ms, found) => {
    vi.useFakeTimers()
    onTestFinished(() => void vi.useRealTimers())
    const item = { id: 'm', name: 'Rede', type: 'image', path: '/p/m.png' } as const
    const history = createEditorHistory(project([]))
    history.dispatch({ type: 'ADD_MEDIA', payload: item })
    let size = 5
    const missingFrom = async () => {
      setTimeout(() => (size = 9), ms)
      return { success: true, from: 1 }
    }
    const api = {
      fs: { stat: async () => ({ success: true, size }) },
      ffmpeg: { missingFrom },
    } as unknown as DesktopApi
    examine(api, history as unknown as EditorContextValue, item, '/karte/m.png')
    await vi.advanceTimersByTimeAsync(11_000)
    history.undo()
    history.redo()
    expect(history.getState().media).toEqual([{ ...item, ...found }])
  },
)
