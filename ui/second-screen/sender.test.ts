import { expect, test, vi } from 'vitest'
import { createEditorState } from '@/common/project'
import { type FromScreen, openChannel, type ToScreen } from './channel'
import { followWithSecondScreen } from './sender'

test('a film that begins anew in its loop does so at once on the second screen', async () => {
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
  const screen = openChannel<FromScreen, ToScreen>((message) => {
    if (message.kind === 'playhead') heard.push(Math.round(message.playhead.time))
  })
  const state = createEditorState()
  const end = followWithSecondScreen({ getState: () => state, subscribe: () => () => {}, playhead } as never)
  screen.send({ kind: 'here' })
  await vi.waitFor(() => expect(heard).toEqual([4]))
  time = 1
  goesOn()
  goesOn()
  await vi.waitFor(() => expect(heard).toEqual([4, 1]))
  end()
  screen.close()
})
