import { expect, onTestFinished, test, vi } from 'vitest'
import { actionWith, syncedReducer } from '@/common/editing'
import { clipOf, project } from '@/common/editing/testing'
import { createEditorState, type MediaItem } from '@/common/project'
import { clip, track } from '@/common/project/testing'
import { openEditor } from '@/making/world/projects/testing'
import { BUILT_IN_COMMANDS, registerCommands, runCommand } from '@/ui/editor/commands'
import { globalToast } from '@/ui/shell/toast'
import { addMediaToTimeline } from './actions'
import { differingFormat, followFirstFilm, unfitFormat } from './firstFormat'

test.each([
  ['as the project', 1920, 1080, 30, null],
  ['smaller, with twice the pictures of a television', 1280, 720, 59.94, null],
  ['of a cinema camera', 3840, 2160, 24, { fps: 24 }],
  ['of a phone held upright', 1080, 1920, 29.98, { width: 1080, height: 1920 }],
  ['upright and in another rate', 1080, 1920, 50, { width: 1080, height: 1920, fps: 50 }],
])('a first film %s asks for another format only where one would see it', (_, width, height, fps, wanted) => {
  const film: MediaItem = { id: 'm', name: 'film', type: 'video', width, height, fps }
  expect(unfitFormat(createEditorState(), film)).toEqual(wanted)
})

const upright: MediaItem = {
  id: 'm',
  name: 'film',
  type: 'video',
  width: 1080,
  height: 1920,
  fps: 30,
  duration: 4,
}
const title = clip('title', 0, 4, { type: 'text', props: { text: 'Urlaub', posY: 270 } })

function openFilm(more = {}) {
  const tracks = [track('t', [title], { type: 'text' }), track('t1', [], { isMainTrack: true })]
  const { history, close } = openEditor('/p', project(tracks, { media: [upright], ...more }))
  const offer = vi.spyOn(globalToast, 'warning').mockReset()
  const stop = followFirstFilm(history)
  onTestFinished(() => {
    stop()
    close()
  })
  return { history, offer }
}

type History = ReturnType<typeof openFilm>['history']

const laid = actionWith('ADD_CLIP_TO_TRACK', { trackId: 't1', clip: clip('c', 0, 4, { mediaId: 'm' }) })

test.each<[string, (history: History) => void]>([
  [
    'the button of its card',
    (history) => {
      const window = { playhead: { getEditTime: () => 0 }, zoom: { bringIntoView() {} } }
      addMediaToTimeline({ ...history, ...window } as never, 'm')
    },
  ],
  [
    'the source monitor',
    (history) => {
      registerCommands(BUILT_IN_COMMANDS)
      history.dispatch({ type: 'SET_SOURCE_MEDIA', payload: { mediaId: 'm' } })
      runCommand('timeline.insert', history)
    },
  ],
  ['the assistant', (history) => history.apply([laid], { by: 'assistant' })],
])('a title that waited for the first film by %s stands in its upright format where it stood', (_, lay) => {
  const { history, offer } = openFilm()
  lay(history)
  offer.mock.lastCall![2]!.run()
  expect(history.getState()).toMatchObject({ canvasWidth: 1080, canvasHeight: 1920 })
  expect(clipOf(history.getState(), 'title').props?.posY).toBe(480)
  history.undo()
  history.undo()
  history.redo()
  expect(offer).toHaveBeenCalledOnce()
})

test('neither the film of a run or of somebody else nor a second one is asked about', () => {
  const run = openFilm()
  run.history.apply([laid], { by: 'run' })
  expect(run.offer).not.toHaveBeenCalled()
  const guest = openFilm()
  guest.history.dispatch({ type: 'UPDATE_TRACK', payload: { trackId: 't', updates: { name: 'Titel' } } })
  guest.history.absorb((state) => syncedReducer(state, laid))
  expect(guest.offer).not.toHaveBeenCalled()
  const [main] = createEditorState().compositions
  const scene = { ...main!, id: 'scene', tracks: [track('inner', [clip('own', 0, 4)])] }
  const { history, offer } = openFilm({ compositions: [main!, scene] })
  history.apply([laid])
  expect(offer).not.toHaveBeenCalled()
})

test.each([
  [{ width: 1920, height: 1080 }, null],
  [
    { width: 1080, height: 1920 },
    { width: 1080, height: 1920, frameRate: 30 },
  ],
  [
    { width: 1920, height: 1080, fps: 25 },
    { width: 1920, height: 1080, frameRate: 25 },
  ],
])('the first medium %j offers the format %j', (size, format) => {
  const media = { id: 'm', name: 'm', type: 'video' as const, ...size }
  expect(differingFormat(createEditorState(), media)).toEqual(format)
})

test('the first medium of a new composition offers no format for a film that has clips', () => {
  const [main, ...others] = createEditorState().compositions
  const compositions = [{ ...main!, tracks: [track('t1', [clip('A', 0, 4)])] }, ...others]
  const media = { id: 'm', name: 'm', type: 'video' as const, width: 1080, height: 1920 }
  expect(
    differingFormat({ ...createEditorState(), activeCompositionId: 'new', compositions }, media),
  ).toBeNull()
})
