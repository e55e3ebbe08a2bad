import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { EditOptions } from '@/common/editing'
import { project, track } from '@/common/editing/testing'
import type { MediaItem } from '@/common/project'
import { loadProjectState } from '@/making/world/projects'
import { openEditor, projectInMemory } from '@/making/world/projects/testing'
import { libraryFeature } from '@/ui/editor/media/feature'
import { globalToast } from '@/ui/shell/toast'
import type { Stage } from '../stage'
import { dropFiles } from './fileDrop'

const copying = vi.hoisted(() => ({ meanwhile: (_: EditOptions) => {}, files: [] as MediaItem[] }))
const film: MediaItem = { id: 'm', name: 'Meer.mp4', type: 'video', duration: 4, path: '/m.mp4' }
const photo: MediaItem = { id: 'p', name: 'Strand.jpg', type: 'image', path: '/p.jpg' }
vi.mock('@/ui/editor/media', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  async importMediaFiles(_: unknown, __: unknown, step: EditOptions) {
    copying.meanwhile(step)
    return copying.files
  },
}))
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.stubGlobal('HTMLElement', class {})
  vi.stubGlobal('document', {})
})
afterEach(() => void vi.useRealTimers().unstubAllGlobals())

it.each([false, true])(
  'a dropped film lies on the timeline; its project was left meanwhile: %s',
  async (leaves) => {
    const state = project([{ ...track('v', []), isMainTrack: true }], { media: [film] })
    const disk = projectInMemory('/projects/film', state)
    vi.stubGlobal('desktopApi', disk.api)
    const { history, close } = openEditor(disk.path, state)
    copying.meanwhile = () => leaves && close()
    copying.files = [film]
    let isOver = false
    const stage = { editor: history } as unknown as Stage
    const dropping = dropFiles(stage, []).finally(() => {
      isOver = true
    })
    // It looks for some seconds whether somebody is opening the project again.
    while (!isOver) await vi.advanceTimersByTimeAsync(500)
    await dropping
    const now = leaves ? (await loadProjectState(disk.path, disk.api)).state : history.getState()
    expect(now.tracks[0]!.clips).toMatchObject([{ mediaId: 'm', duration: 4 }])
    close()
  },
)

it.each([
  ['before it in the same drop', true],
  ['there already', false],
])('a first film at 25 pictures a second asks for them, with a photo %s', async (_, isDropped) => {
  const first = { ...film, width: 1920, height: 1080, fps: 25 }
  const there = isDropped ? [] : [{ id: 'c', type: 'image' as const, mediaId: 'p', start: 0, duration: 4 }]
  const state = project([{ ...track('v', there), isMainTrack: true }], { media: [photo, first] })
  const disk = projectInMemory('/projects/film', state)
  vi.stubGlobal('desktopApi', disk.api)
  const { history, close } = openEditor(disk.path, state)
  copying.meanwhile = () => {}
  copying.files = isDropped ? [photo, first] : [first]
  const offer = vi.spyOn(globalToast, 'warning').mockImplementation(() => {})
  libraryFeature.follow!(history as never)
  await dropFiles({ editor: history } as unknown as Stage, [])
  offer.mock.lastCall![2]!.run()
  expect(history.getState().fps).toBe(25)
  close()
})

it.each([
  [false, 'm'],
  [true, 'p'],
])(
  'the keys mean a film that was dropped unless another clip was chosen while it was copied: %s',
  async (isChosen, meant) => {
    const there = [{ id: 'c', type: 'image' as const, mediaId: 'p', start: 0, duration: 4 }]
    const state = project([{ ...track('v', there), isMainTrack: true }], { media: [photo, film] })
    const disk = projectInMemory('/projects/film', state)
    vi.stubGlobal('desktopApi', disk.api)
    const { history, close } = openEditor(disk.path, state)
    copying.meanwhile = () => isChosen && history.dispatch({ type: 'SELECT_CLIP', payload: 'c' })
    copying.files = [film]
    await dropFiles({ editor: history } as unknown as Stage, [])
    const { selectedClipIds, tracks } = history.getState()
    expect(tracks[0]!.clips.find(({ id }) => selectedClipIds.includes(id))?.mediaId).toBe(meant)
    close()
  },
)

it('a dropped film and its import are one step', async () => {
  const state = project([{ ...track('v', []), isMainTrack: true }])
  const disk = projectInMemory('/projects/film', state)
  vi.stubGlobal('desktopApi', disk.api)
  const { history, close } = openEditor(disk.path, state)
  copying.meanwhile = (step) =>
    history.apply([{ type: 'ADD_MEDIA', payload: film }], { ...step, begunAt: Date.now() })
  copying.files = [film]
  await dropFiles({ editor: history } as unknown as Stage, [])
  expect(history.getState().tracks[0]!.clips).toHaveLength(1)
  history.undo()
  expect(history.getState()).toMatchObject({ media: [], tracks: [{ clips: [] }] })
  close()
})
