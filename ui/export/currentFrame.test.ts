import { afterEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { Desk, SECOND } from '@/common/graphics/testing'
import { createEditorState, type EditorState, type ExportTimelinePayload } from '@/common/project'
import { exportCurrentFrame } from './currentFrame'

afterEach(() => void vi.unstubAllGlobals())

async function pictureOf(state: EditorState, time: number): Promise<ExportTimelinePayload> {
  const pictures: ExportTimelinePayload[] = []
  vi.stubGlobal('desktopApi', {
    dialog: { saveFile: async () => '/picture.png' },
    exportAPI: {
      stillFrame: async (payload: ExportTimelinePayload) => pictures.push(payload) && { success: true },
    },
  })
  await exportCurrentFrame(state, time)
  return pictures[0]!
}

test('a picture of a graphic project shows its composition, also beside the work area', async () => {
  const { doc } = new Desk()
  const items = doc.items.map((item) => ({
    ...item,
    comp: { ...item.comp!, workArea: [2 * SECOND, 5 * SECOND] },
  }))
  const { startSec, tracks } = await pictureOf(
    { ...createEditorState(), graphicDocument: { ...doc, items } },
    8,
  )
  expect(startSec).toBeCloseTo(8)
  expect(tracks[0]!.clips[0]).toMatchObject({ type: 'graphic', start: 0, duration: 10 })
})

test('a picture on a cut is that of the clip seen there, also where recordings last no whole pictures', async () => {
  const cut = 5.0133
  const film = project([track('v', [clip('a', 0, cut), clip('b', cut, 5)])], { fps: 30 })
  expect((await pictureOf(film, cut)).startSec).toBe(cut)
})
