/*
 * Runs removeFlashes on projects held in memory, with a stubbed desktopApi whose shotStarts gives
 * fixed answers. Toasts land in the shared list `told` instead of on a screen, and the stop action
 * of the progress toast is kept in `work` so that a test can pull it. The tests cover an editor
 * that changes during the look, an answer that fails and a look that is given up.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { clip, layout, project, track } from '@/common/editing/testing'
import { withOpen } from '@/common/project'
import { loadProjectState } from '@/making/world/projects'
import { openEditor, projectInMemory } from '@/making/world/projects/testing'
import { globalToast } from '@/ui/shell/toast'
import { removeFlashes } from './removeFlashes'

const told: string[] = []
const work = { stop: () => {} }
const tell = (text: string) => void told.push(text)
for (const kind of ['error', 'success'] as const)
  vi.spyOn(globalToast, kind).mockImplementation(tell as never)
// An info toast with an action is taken for the progress message: its action becomes the way to
// stop, and its text stays out of `told`.
vi.spyOn(globalToast, 'info').mockImplementation((text, _, action) => {
  if (action) work.stop = action.run
  else tell(text)
  return undefined
})
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers().unstubAllGlobals())

const path = '/projects/film'
/**
 * In point and start are equal, so a time in the medium is the same time on the timeline: a shot
 * change at 2 in the file lies at 2 in the film.
 */
const piece = (id: string, start: number, duration: number) =>
  clip(id, start, duration, { mediaId: 'm', inPoint: start, outPoint: start + duration })
const medium = { id: 'm', name: 'm', type: 'video', duration: 60, path: '/m.mp4' } as const

it.each(['film', 'scene'])(
  'a cut moves onto the shot change beside it, also when the %s that it lies in is no longer looked at',
  async (home) => {
    // The cut lies at 1.9 and shotStarts reports 2, so the first clip should grow to 0–2 and the
    // second shrink to 2–3.9, with the end staying where it was.
    const start = project([track('film', [piece('a', 0, 1.9), piece('b', 1.9, 2)])], { media: [medium] })
    const [main] = start.compositions
    const scene = {
      ...main!,
      id: 'scene',
      tracks: [track('scene', [piece('c', 0, 1.9), piece('d', 1.9, 2)])],
    }
    const film = { ...start, compositions: [main!, scene] }
    const [open, other] = home === 'film' ? [main!.id, 'scene'] : ['scene', main!.id]
    for (const meanwhile of ['looks elsewhere', 'leaves the project', 'edits']) {
      told.length = 0
      const disk = projectInMemory(path, film)
      const editor = openEditor(path, withOpen(film, open))
      // The editor changes while removeFlashes still waits for this answer. A repeated look at the
      // same stretch is answered from its cache and does not come here again, so 'edits' does not
      // add tracks without end.
      const shotStarts = async () => {
        if (meanwhile === 'edits')
          editor.history.dispatch({ type: 'ADD_TRACK', payload: { track: track('new', []) } })
        else if (meanwhile === 'looks elsewhere')
          editor.history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: other } })
        else editor.close()
        return { success: true, times: [2] }
      }
      vi.stubGlobal('desktopApi', { ...disk.api, ffmpegEncodeAPI: { shotStarts } })
      const working = removeFlashes()
      // It looks for some seconds whether somebody is opening the project again.
      while (told.length === 0) await vi.advanceTimersByTimeAsync(500)
      await working
      const isOpen = meanwhile !== 'leaves the project'
      // Once the editor is closed the result is read back from the disk, which shows that the move
      // was saved as well.
      const now = isOpen ? editor.history.getState() : (await loadProjectState(path, disk.api)).state
      expect(told).toEqual(['1 Schnitt liegt jetzt auf dem Bildwechsel.'])
      expect(layout(withOpen(now, open), home)).toMatch(/^. 0–2, . 2–3.9$/)
      editor.close()
    }
  },
)

it('nothing is said of cuts whose film can not be looked at', async () => {
  const film = project([track('film', [piece('a', 0, 1.9), piece('b', 1.9, 2)])], { media: [medium] })
  const disk = projectInMemory(path, film)
  const editor = openEditor(path, film)
  const shotStarts = async () => ({ success: false, error: 'ENOENT: no such file or directory' })
  vi.stubGlobal('desktopApi', { ...disk.api, ffmpegEncodeAPI: { shotStarts } })
  told.length = 0
  await removeFlashes()
  expect(told).toEqual([expect.stringMatching(/^Die Schnitte konnten nicht geprüft werden: .*verschoben/)])
  editor.close()
})

it('whoever gives up a long look at all cuts has them as they were', async () => {
  const pieces = [0, 2, 4, 6].map((at) => piece(`p${at}`, at, 2))
  const film = project([track('film', pieces)], { media: [medium] })
  const disk = projectInMemory(path, film)
  const editor = openEditor(path, film)
  // Stops during the first of three cuts. The next lookup then throws, so one call is made, no
  // message appears, and the 2.1 that would have moved the first cut has no effect.
  const shotStarts = vi.fn(async () => {
    work.stop()
    return { success: true, times: [2.1] }
  })
  vi.stubGlobal('desktopApi', { ...disk.api, ffmpegEncodeAPI: { shotStarts } })
  told.length = 0
  await removeFlashes()
  expect([shotStarts.mock.calls.length, told]).toEqual([1, []])
  expect(editor.history.getState().tracks[0]!.clips).toEqual(pieces)
  editor.close()
})
