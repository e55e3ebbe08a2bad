import { linkSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media'
import type { ExportTimelinePayload } from '@/common/project'
import { markFile } from '@/host/media'
import { expectPictures } from './missingSources'
import { checkSources, keepSources } from './outputPath'

test('a film never replaces a file that it is made of, under whatever name', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-output-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const source = join(folder, 'Über 100%.mp4')
  const other = join(folder, 'Anders.mp4')
  writeFileSync(source, 'Meer')
  linkSync(source, other)
  const url = toLocalMediaUrl(source)
  const films = [
    { media: [{ path: null, url }] },
    { tracks: [{ clips: [{ reversedMediaPath: source }] }] },
    { canvasSettings: { backgroundImage: url } },
  ]
  for (const film of films) {
    await expect(keepSources(source, film)).rejects.toThrow('im Film selbst verwendet')
    await expect(keepSources(other, film)).rejects.toThrow('im Film selbst verwendet')
    await keepSources(join(folder, 'Neu.mp4'), film)
  }
})

test('a film takes nothing that pages may not read, wherever the project names it', async () => {
  const payload = (path: string) => ({
    media: [],
    tracks: [{ clips: [{ url: toLocalMediaUrl(path), title: path }] }],
  })
  await expect(checkSources(payload('/etc/passwd'))).rejects.toThrow('„passwd“ liegt in einem Ordner')
  await expect(checkSources({ media: [{ path: '/etc/passwd' }] })).rejects.toThrow('„passwd“')
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-output-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  writeFileSync(join(folder, 'Meer.mp4'), 'Meer')
  await checkSources(payload(join(folder, 'Meer.mp4')))
  // One that is gone is left out of the film, as in the preview.
  await checkSources(payload('/etc/gone.mp4'))
})

test.each(['video', 'audio'])('a film doesn’t leave with another %s than was cut', async (type) => {
  const folder = mkdtempSync(join(tmpdir(), 'zerquill-output-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const path = join(folder, 'C0003.MP4')
  writeFileSync(path, 'Hochzeit')
  const film = {
    tracks: [{ id: 't', type, clips: [{ id: 'c', type, start: 0, duration: 2, mediaId: 'm' }] }],
    media: [{ id: 'm', path, url: toLocalMediaUrl(path), fileMark: await markFile(path) }],
    editorState: {},
    startSec: 0,
    endSec: 2,
  } as unknown as ExportTimelinePayload
  await expectPictures(film)
  writeFileSync(path, 'Taufe in der Kirche')
  await expect(expectPictures(film)).rejects.toThrow('„C0003.MP4“ ist nicht mehr die Datei')
})

test('a film whose clip has lost its file says so at once, unless nobody would see it', async () => {
  const clip = { id: 'c', type: 'video', title: 'Welle', start: 0, duration: 2, mediaId: 'm' }
  const film = (changes: object, track = {}) =>
    ({
      tracks: [{ id: 't', type: 'video', clips: [{ ...clip, ...changes }], ...track }],
      media: [{ id: 'm', name: 'Meer.mp4', path: '/fort/9f2c.mp4', url: toLocalMediaUrl('/fort/9f2c.mp4') }],
      editorState: {},
      startSec: 0,
      endSec: 2,
    }) as unknown as ExportTimelinePayload
  const reversedMediaPath = '/fort/cache/reversed/0123_reversed.mp4'
  await expect(expectPictures(film({}))).rejects.toThrow('„Meer.mp4“ fehlt')
  await expect(expectPictures(film({ isReversed: true, reversedMediaPath }))).rejects.toThrow('„Welle“')
  await expectPictures(film({ disabled: true }))
  await expectPictures(film({ start: 2 }))
  await expectPictures(film({}, { hidden: true }))
  await expectPictures(film({ type: 'text' }))

  const inside = (compositions: Record<string, object[]>, around = {}) => {
    const outer = { id: 'o', type: 'precomp', compositionId: 'inner', mediaId: null, duration: 60, ...around }
    const editorState = {
      compositions: Object.entries(compositions).map(([id, clips]) => ({
        id,
        tracks: [{ id: `t-${id}`, type: 'video', clips }],
      })),
    }
    return { ...film(outer), editorState, endSec: 60 } as unknown as ExportTimelinePayload
  }
  const wave = { ...clip, start: 40 }
  const deeper = { id: 'd', type: 'precomp', compositionId: 'deep', start: 3, duration: 50 }
  await expect(expectPictures(inside({ inner: [wave] }))).rejects.toThrow('„Meer.mp4“ fehlt')
  await expect(expectPictures(inside({ inner: [deeper], deep: [wave] }))).rejects.toThrow('„Meer.mp4“')
  await expectPictures(inside({ inner: [wave] }, { duration: 30 }))
  await expectPictures(inside({ inner: [{ ...wave, disabled: true }] }))
  await expectPictures(inside({ inner: [wave] }, { guideLayer: true }))
})
