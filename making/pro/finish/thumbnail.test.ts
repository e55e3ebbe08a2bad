/*
 * Checks that writeThumbnail keeps the file name of the plan but does not overwrite a file that
 * has it already. The file system is a map from paths to bytes, so the test can read back what was
 * written.
 */
import { expect, test, vi } from 'vitest'
import { base64Of } from '@/common/media'
import { writeThumbnail } from './thumbnail'

test('a thumbnail that a plan calls cover.jpg is one, beside that of an earlier film', async () => {
  const jpeg = new Blob([Uint8Array.of(0xff, 0xd8, 0xff, 0xe0)])
  const files = new Map<string, ArrayBuffer>([['/p/Renders/cover.jpg', new ArrayBuffer(0)]])
  vi.stubGlobal('desktopApi', {
    ffmpegEncodeAPI: { extractFrame: async () => ({ success: true, base64: await base64Of(jpeg) }) },
    fs: {
      exists: async (path: string) => ({ success: true, exists: files.has(path) }),
      // Map.set returns the map, so success is true for each write.
      writeFile: async (path: string, bytes: ArrayBuffer) => ({ success: Boolean(files.set(path, bytes)) }),
    },
  })
  const told: Record<'report' | 'unapplied', string[]> = { report: [], unapplied: [] }
  const made = await writeThumbnail({ outputPath: '/p/Renders/film.mp4' }, { file: 'cover.jpg' }, told)
  // The pattern asks for a 2 after the name and leaves open what stands between them.
  expect(told).toEqual({ report: [expect.stringMatching(/cover\D+2\D*\.jpg/)], unapplied: [] })
  expect(made!.path).toMatch(/cover\D+2\D*\.jpg$/)
  expect(files.get(made!.path)).toEqual(await jpeg.arrayBuffer())
})
