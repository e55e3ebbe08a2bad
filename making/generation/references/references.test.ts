/*
 * Checks how references are named, compared and turned into a brief's format, with a stubbed
 * desktop giving the film's size where buildBriefMix needs one.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { buildBriefMix, isSameReference, nearestAspectId } from '.'
import { referenceTempName } from './filePath'

it('gives the same file the same name among the temporary ones', () => {
  expect(referenceTempName({ name: 'clip.mp4', size: 1000 })).toBe('auto-reference-kdgu70.mp4')
  expect(referenceTempName({ name: 'clip', size: 1000 })).toMatch(/^auto-reference-[a-z0-9]+$/)
})

// A size of 4:3 (1440 by 1080) gives no format here. A stated 4:5 wins over the size beside it,
// while a stated 21:9 yields to it.
it.each([
  [{ source_size: { w: 1920, h: 1080 } }, '16:9'],
  [{ source_size: { w: '1080', h: 1080 } }, '1:1'],
  [{ source_size: { w: 1440, h: 1080 } }, null],
  [{ aspect: '4:5', source_size: { w: 1920, h: 1080 } }, '4:5'],
  [{ aspect: '21:9', source_size: { w: 1080, h: 1920 } }, '9:16'],
  [{}, null],
])('takes %o for %s', (record, id) => {
  expect(nearestAspectId(record)).toBe(id)
})

it('knows a reference again by its file and its place in the library', () => {
  const file = { sourcePath: '/a', sizeBytes: 1, name: 'a', kind: 'video' as const }
  expect(isSameReference(file, { ...file })).toBe(true)
  expect(isSameReference(file, { ...file, saved: { id: 's' } })).toBe(false)
  expect(isSameReference(file, null)).toBe(false)
})

// Only upright or lying counts here: 1440 by 1080 is 4:3 and still becomes 16:9, unlike in the
// table above. A square has no direction, so its ratio stays open.
it.each([
  ['a telephone that records its screen', 1170, 2532, '9:16'],
  ['an upright photo camera', 1080, 1440, '9:16'],
  ['an old camera', 1440, 1080, '16:9'],
  ['a square', 1080, 1080, undefined],
])('a film after %s has its direction', async (_, width, height, ratioId) => {
  const getMetadata = async () => ({ success: true, duration: 5, size: 1, width, height })
  vi.stubGlobal('desktopApi', { ffmpeg: { getMetadata } })
  onTestFinished(() => void vi.unstubAllGlobals())
  expect((await buildBriefMix({ referenceVideo: { path: '/a.mp4' } })).ratioId).toBe(ratioId)
})
