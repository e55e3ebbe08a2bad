/*
 * Runs the sender against a channel opened as the second screen would open it, with a made-up
 * editor on the other side. The tests send the screen's messages, wait until replies arrive and
 * look at what was told. Replies come asynchronously, hence the waiting. Each test stops the
 * sender and closes its channel, since all channels share one name.
 */
import { expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { canvasOf, createEditorState } from '@/common/project'
import { readSpans } from '@/ui/editor/preview'
import { type FromScreen, openChannel, type ToScreen } from './channel'
import { followWithSecondScreen } from './sender'

// Stands in for reading real sound, and its calls can be counted.
vi.mock('@/ui/editor/preview', () => ({ readSpans: vi.fn(async () => new Float32Array(1)) }))

test('an upright film is upright on the second screen, and one that begins anew in its loop does so there at once', async () => {
  vi.stubGlobal('cancelAnimationFrame', () => {})
  // The clock anchor reads this variable anew at each call, so assigning it moves the playhead.
  let time = 4
  let goesOn = () => {}
  const playhead = {
    playing: true,
    playbackRate: 1,
    getClockAnchor: () => ({ timeline: time, perfMs: performance.now(), rate: 1 }),
    subscribeStatus: () => () => {},
    // Keeps the sender's listener, so that the test can tick by hand.
    subscribeTime(tell: () => void) {
      goesOn = tell
      return () => {}
    },
  }
  const heard: number[] = []
  const shown: unknown[] = []
  const screen = openChannel<FromScreen, ToScreen>((message) => {
    if (message.kind === 'state') shown.push(canvasOf({ ...message.state, canvasSettings: undefined }))
    if (message.kind === 'playhead') heard.push(Math.round(message.playhead.time))
  })
  const size = { width: 1080, height: 1920 }
  const state = { ...createEditorState(), canvasWidth: size.width, canvasHeight: size.height }
  const end = followWithSecondScreen({ getState: () => state, subscribe: () => () => {}, playhead } as never)
  screen.send({ kind: 'here' })
  await vi.waitFor(() => expect(heard).toEqual([4]))
  expect(shown).toEqual([size])
  // The jump back from 4 to 1 breaks step and is told once; the second tick finds the screen in
  // step and sends nothing.
  time = 1
  goesOn()
  goesOn()
  await vi.waitFor(() => expect(heard).toEqual([4, 1]))
  end()
  screen.close()
})

test('what moves with a song moves with its new version once that lies in its place, also on the second screen', async () => {
  const song = { id: 'song', name: 'Lied', type: 'audio' as const, path: '/Lied.wav', duration: 9 }
  const tracks = [track('a1', [clip('c', 0, 9, { type: 'audio', mediaId: 'song' })], { type: 'audio' })]
  const state = project(tracks, { media: [song] })
  // Stands for where the file is loaded from; a new value means a new version under the same path.
  const loadable = vi.fn(() => 'old')
  vi.stubGlobal('zerquillWindow', { loadable })
  const answered = vi.fn()
  const screen = openChannel<FromScreen, ToScreen>(({ kind }) => kind === 'sound' && answered())
  const end = followWithSecondScreen({ getState: () => state } as never)
  // Gives the number of reads so far, not those of one question: 1 and 1 means that the second
  // answer needed no new read.
  const ask = async () => {
    // Forgets the previous answer, or the wait would end at once.
    answered.mockClear()
    screen.send({ kind: 'sound?', request: 1, from: 0, seconds: 5 })
    await vi.waitFor(() => expect(answered).toHaveBeenCalled())
    return vi.mocked(readSpans).mock.calls.length
  }
  expect([await ask(), await ask()]).toEqual([1, 1])
  loadable.mockReturnValue('new')
  // The question is the same as before, so the changed value alone causes the second read.
  expect(await ask()).toBe(2)
  end()
  screen.close()
})
