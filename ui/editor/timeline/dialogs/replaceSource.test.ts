import { expect, test, vi } from 'vitest'
import { clip, clipOf, project, run, track } from '@/common/editing/testing'
import { type MediaItem, sourceRange } from '@/common/project'
import { openEditor } from '@/making/world/projects/testing'
import { registerFeatures } from '@/ui/editor/features'
import { levelAnew } from '@/ui/editor/inspector'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { replaceSource, replaceSourceActions } from './replaceSource'

// In a page without sound.
vi.mock('@/ui/render/mix', () => ({
  Mixer: class {
    skipped = []
    async *mix() {
      const tone = Float32Array.from({ length: 96_000 }, (_, n) => 0.1 * Math.sin((n * 2 * Math.PI) / 48))
      yield [tone, tone]
    }
    close() {}
  },
}))

const recording = (id: string, duration: number): MediaItem => ({
  id,
  name: `${id}.wav`,
  type: 'audio',
  path: `/${id}.wav`,
  duration,
})

test('a new recording is brought to the loudness of the old one, and what a service made of that is named', async () => {
  vi.stubGlobal('desktopApi', { ffmpegEncodeAPI: {} })
  registerFeatures([{ id: 'sound', measureAnew: levelAnew }])
  const autoLevel = { enabled: true, targetLUFS: -23, maxPeak: -1, measuredLUFS: -30, offsetDb: 7 }
  const old = clip('a', 0, 4, {
    type: 'audio',
    mediaId: 'alt',
    ...sourceRange(0, 4),
    audio: { effects: { autoLevel } },
    props: { enhancedAudioSrc: 'voice.wav', quality: { aiStems: { begins: 0 } } },
  })
  const media = [recording('alt', 4), recording('neu', 4)]
  const { history } = openEditor('/p', project([track('t', [old], { type: 'audio' })], { media }))
  const warn = vi.spyOn(globalToast, 'warning').mockImplementation(() => {})
  const editor = { ...history, view: { get: () => ({}) } } as unknown as EditorContextValue
  await replaceSource(editor, old, media[1]!)
  const levelNow = () => clipOf(history.getState(), 'a').audio?.effects?.autoLevel
  await vi.waitFor(() => expect(levelNow()).toMatchObject({ targetLUFS: -23, enabled: true }))
  expect(levelNow()).not.toMatchObject({ offsetDb: 7 })
  expect(warn).toHaveBeenCalledWith(
    expect.stringMatching(/„Spuren trennen“ und „Stimme optimieren“.*„neu.wav“/),
  )
})

test('a shorter recording in three places says each of its sentences once', () => {
  const places = [30, 40, 50]
  const pieces = places.map((from, i) =>
    clip(`p${i}`, 5 * i, 5, { type: 'audio', mediaId: 'alt', ...sourceRange(from, from + 5) }),
  )
  const [old, item] = [recording('alt', 60), recording('neu', 20)]
  const film = project([track('t', pieces, { type: 'audio' })], { media: [old, item] })
  const replaced = pieces.reduce(
    (state, { id }) => run(state, ...replaceSourceActions(state, clipOf(state, id), item)),
    film,
  )
  const begins = pieces.map(({ id }) => clipOf(replaced, id).inPoint!).toSorted((a, b) => a - b)
  expect(begins.every((from, i) => i === 0 || from >= begins[i - 1]! + 5)).toBe(true)
})
