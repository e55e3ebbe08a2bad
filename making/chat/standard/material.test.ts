import { afterEach, expect, test, vi } from 'vitest'
import { project } from '@/common/editing/testing'
import { currentProject } from '@/making/world/projects'
import { openEditor } from '@/making/world/projects/testing'
import { takeMaterial } from './material'

afterEach(() => {
  currentProject.set(null)
  vi.unstubAllGlobals()
})

test('videos come into the project once; examples lend their rhythm, saved ones what is known of them', async () => {
  const shotStarts = async () => ({ success: true, fps: 25, times: [0, 2, 3] })
  const readPayload = async () => ({ success: true, text: 'Viel Wasser.' })
  vi.stubGlobal('desktopApi', { ffmpegEncodeAPI: { shotStarts }, library: { readPayload } })
  openEditor('/film', project([]))
  const open = currentProject.get()!
  const known = new Map<string, string>()
  const assetAPI = {
    ofFile: async (_: string, path: string) => ({ uuids: known.has(path) ? [known.get(path)!] : [] }),
    async import(_: string, path: string) {
      if (path === '/weg.mp4') return { success: false, error: 'Datei fehlt' }
      known.set(path, 'm1')
      return { success: true, uuid: 'm1', metadata: { type: 'video', filename: 'x.mp4', duration: 4 } }
    },
  }
  const tell = vi.fn()
  const take = () =>
    takeMaterial(
      open,
      [
        { slot: 'reference', fileName: 'Vorbild.mp4', sourcePath: '/v.mp4' },
        { slot: 'target', fileName: 'Meer.mp4', sourcePath: '/m.mp4', saved: { id: 's' } },
        { slot: 'target', fileName: 'Weg.mp4', sourcePath: '/weg.mp4' },
      ],
      { assetAPI } as never,
      tell,
    )
  await take()
  const note = await take()
  expect(open.state().media.map(({ name }) => name)).toEqual(['Meer.mp4'])
  expect(note).toContain('"Vorbild.mp4" is only the example to follow')
  expect(note).toContain('0.0, 2.0, 3.0 s, a shot lasts 1.5 s')
  expect(note).toMatch(
    /"Meer\.mp4" is the medium m1, 4\.0 s long\.\s+What is known of it already:\s+Viel Wasser/,
  )
  expect(tell).toHaveBeenCalledWith('„Weg.mp4“ konnte nicht übernommen werden: Datei fehlt')
})
