import { afterEach, expect, test, vi } from 'vitest'
import { Desk, SECOND } from '@/common/graphics/testing'
import { createEditorState, type ExportTimelinePayload } from '@/common/project'
import { exportCurrentFrame } from './currentFrame'

afterEach(() => void vi.unstubAllGlobals())

test('a picture of a graphic project shows its composition, also beside the work area', async () => {
  const pictures: ExportTimelinePayload[] = []
  vi.stubGlobal('desktopApi', {
    dialog: { saveFile: async () => '/picture.png' },
    exportAPI: {
      stillFrame: async (payload: ExportTimelinePayload) => pictures.push(payload) && { success: true },
    },
  })
  const { doc } = new Desk()
  const items = doc.items.map((item) => ({
    ...item,
    comp: { ...item.comp!, workArea: [2 * SECOND, 5 * SECOND] },
  }))
  await exportCurrentFrame({ ...createEditorState(), graphicDocument: { ...doc, items } }, 8)
  const [{ startSec, tracks }] = pictures as [ExportTimelinePayload]
  expect(startSec).toBeCloseTo(8)
  expect(tracks[0]!.clips[0]).toMatchObject({ type: 'graphic', start: 0, duration: 10 })
})
