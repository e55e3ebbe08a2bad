import { expect, test, vi } from 'vitest'
import { listedMedia } from '@/common/project'
import { lowered } from './build'
import { importMaterial, sourcesOf } from './material'
import { filmOf, shown } from './testing'

test('a video that was saved anew under its name is imported anew, a copy of it is not', async () => {
  const film = filmOf()
  const media = film.media.map((item) => ({
    ...item,
    originalPath: `/videos/${item.name}`,
    assetUUID: item.id,
  }))
  const [imported, uuids] = [vi.fn(async () => ({ success: false, error: 'voll' })), ['v1']]
  let isOther = false
  vi.stubGlobal('desktopApi', {
    assetAPI: {
      ofFile: async () => ({ success: true, uuids }),
      look: async () => ({ success: true, mark: {}, isOther }),
      import: imported,
    },
  })
  const sources = sourcesOf({
    sourceFiles: [{ path: '/videos/target 1.mp4' }],
    uploadNames: ['target 1.mp4'],
  } as never)
  const bring = () => importMaterial(sources, {}, { projectPath: '/p', state: { ...film, media } })
  expect((await bring()).sources).toMatchObject([{ id: 'v1' }])
  // A saved plan brings copies of its videos.
  uuids.pop()
  expect((await bring()).sources).toMatchObject([{ id: 'v1' }])
  isOther = true
  await expect(bring()).rejects.toThrow('voll')
  expect(imported).toHaveBeenCalledOnce()
})

test('a video whose card was removed is cut again, and listed again', async () => {
  vi.stubGlobal('desktopApi', {})
  const film = filmOf()
  const before = { ...film, media: film.media.map((item) => ({ ...item, removed: true })) }
  const sources = sourcesOf({ sourceFiles: [{ path: '/p/v1' }], uploadNames: ['target 1.mp4'] } as never)
  const material = await importMaterial(sources, {}, { projectPath: '/p', state: before })
  const { state } = lowered(before, {
    text: 'Clip [Anfang]: Main Track from 2 for 6 s — target 1.mp4',
    media: material.actions,
    sources: material.sources,
    narration: null,
    runId: 'r1',
    mayReplace: [],
    mayShorten: [],
    withoutUnread: false,
  })
  expect(shown(state)).toEqual(['Main Track: Anfang 0–6'])
  expect(listedMedia(state.media).map(({ id }) => id)).toEqual(['v1'])
})
