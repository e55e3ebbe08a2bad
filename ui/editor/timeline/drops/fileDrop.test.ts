import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { project, track } from '@/common/editing/testing'
import type { MediaItem } from '@/common/project'
import { createStore } from '@/common/store'
import { loadProjectState } from '@/making/world/projects'
import { openEditor, projectInMemory } from '@/making/world/projects/testing'
import type { Stage } from '../stage'
import { dropFiles } from './fileDrop'

const copying = vi.hoisted(() => ({ meanwhile: () => {} }))
const film: MediaItem = { id: 'm', name: 'Meer.mp4', type: 'video', duration: 4, path: '/m.mp4' }
vi.mock('@/ui/editor/media', () => ({
  async importMediaFiles() {
    copying.meanwhile()
    return [film]
  },
}))
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers().unstubAllGlobals())

it.each([false, true])(
  'a dropped film lies on the timeline; its project was left meanwhile: %s',
  async (leaves) => {
    const state = project([{ ...track('v', []), isMainTrack: true }], { media: [film] })
    const disk = projectInMemory('/projects/film', state)
    vi.stubGlobal('desktopApi', disk.api)
    const { history, close } = openEditor(disk.path, state)
    copying.meanwhile = () => leaves && close()
    let isOver = false
    const stage = { editor: history, formatPrompt: createStore(null) } as unknown as Stage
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
