import { expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import type { MediaItem } from '@/common/project'
import { openEditor } from '@/making/world/projects/testing'
import { globalToast } from '@/ui/shell/toast'
import { extractSounds } from './extractSounds'

const toast = { info: vi.spyOn(globalToast, 'info'), error: vi.spyOn(globalToast, 'error') }

const game = {
  id: 'game',
  name: 'Spiel.mkv',
  type: 'video',
  path: '/Spiel.mkv',
  duration: 8,
  traits: { soundTracks: ['Spiel', 'Mikrofon'] },
} as unknown as MediaItem
const film = clip('a', 0, 8, { mediaId: 'game', inPoint: 0, outPoint: 8 })

test('a recording that was cut while its further sounds were written has them beside all pieces', async () => {
  const written = { id: 'voice', name: 'Mikrofon.m4a', type: 'audio', duration: 8 } as const
  const soundOf = { mediaId: 'game', title: 'Mikrofon' }
  const media = [game, { ...written, soundOf }]
  const { history } = openEditor('/p', project([track('v', [film])], { media }))
  vi.stubGlobal('desktopApi', {})
  const working = extractSounds({ ...history, view: { get: () => ({}) } } as never, [film])
  history.dispatch({ type: 'EXTRACT_RANGE', payload: { inTime: 3, outTime: 5 } })
  await working
  const voices = history
    .getState()
    .tracks.flatMap(({ clips }) => clips.filter(({ mediaId }) => mediaId === 'voice'))
  expect(voices.map(({ start, inPoint }) => [start, inPoint])).toEqual([
    [0, 0],
    [3, 5],
  ])
})

test('of several recordings the sounds of one are not readable: it keeps its own, is named, and the others come apart', async () => {
  const quiz = { ...game, id: 'quiz', name: 'Quiz.mkv', path: '/Quiz.mkv' }
  const voice = { id: 'voice', name: 'Mikrofon.m4a', type: 'audio', duration: 8 } as const
  const media = [quiz, game, { ...voice, soundOf: { mediaId: 'game', title: 'Mikrofon' } }]
  const both = [clip('q', 8, 8, { mediaId: 'quiz' }), film]
  const { history } = openEditor('/p', project([track('v', both)], { media }))
  vi.stubGlobal('desktopApi', {
    exportAPI: { renderPath: async () => ({ success: false, error: 'ENOSPC' }) },
  })
  await extractSounds({ ...history, view: { get: () => ({}) } } as never, both)
  const heard = history.getState().tracks.flatMap(({ type, clips }) => (type === 'audio' ? clips : []))
  expect(new Set(heard.map(({ mediaId }) => mediaId))).toEqual(new Set(['game', 'voice']))
  expect(toast.error).toHaveBeenCalledExactlyOnceWith(expect.stringContaining('„Quiz.mkv“ wurde ausgelassen'))
  toast.error.mockClear()
})

test('writing the sounds of a long recording can be given up, which is no failure', async () => {
  const { history } = openEditor('/p', project([track('v', [film])], { media: [game] }))
  const before = history.getState().tracks
  vi.stubGlobal('desktopApi', {
    exportAPI: { renderPath: async () => ({ success: true, path: '/p/Renders/Spiel.mp4' }) },
    ffmpegEncodeAPI: {
      otherSounds: (_: object, { signal }: { signal: AbortSignal }) =>
        new Promise((_, fail) => signal.addEventListener('abort', () => fail(signal.reason))),
    },
  })
  const working = extractSounds({ ...history, view: { get: () => ({}) } } as never, [film])
  await vi.waitFor(() => expect(toast.info).toHaveBeenCalled())
  toast.info.mock.lastCall![2]!.run()
  await working
  expect(toast.error).not.toHaveBeenCalled()
  expect(history.getState().tracks).toBe(before)
})
