import { expect, test, vi } from 'vitest'
import { canvasOf, createEditorState } from '@/common/project'
import { type FromScreen, openChannel, type ToScreen } from './channel'
import { followWithSecondScreen } from './sender'

test('an upright film is upright on the second screen, and one that begins anew in its loop does so there at once', async () => {
  vi.stubGlobal('cancelAnimationFrame', () => {})
  let time = 4
  let goesOn = () => {}
  const playhead = {
    playing: true,
    playbackRate: 1,
    getClockAnchor: () => ({ timeline: time, perfMs: performance.now(), rate: 1 }),
    subscribeStatus: () => () => {},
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
  time = 1
  goesOn()
  goesOn()
  await vi.waitFor(() => expect(heard).toEqual([4, 1]))
  end()
  screen.close()
})
