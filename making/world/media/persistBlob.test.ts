import { afterEach, expect, test, vi } from 'vitest'
import { LARGEST_MESSAGE } from '@/common/largestMessage'
import { persistBlobToProjectPath } from './persistBlob'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['comes into the project whole', Infinity, 'remix'],
  ['stays in the page where the disk is full', 2, undefined],
])('music for a match of 95 minutes %s', async (_, room, id) => {
  const size = 5700 * 48_000 * 4
  const slice = (from: number, to: number) => ({
    arrayBuffer: async () => ({ byteLength: Math.min(to, size) - from }),
  })
  const song = { type: 'audio/wav', size, slice } as unknown as Blob
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let [written, pieces] = [0, 0]
  const writeFile = async (_: string, { byteLength }: ArrayBuffer, goesOn = false) => {
    expect(byteLength).toBeLessThan(LARGEST_MESSAGE)
    if (++pieces > room) return { success: false, error: 'ENOSPC' }
    written = (goesOn ? written : 0) + byteLength
    return { success: true }
  }
  const metadata = { local_path: 'assets/media/audio/a.wav', type: 'audio' }
  const assetAPI = { import: async () => ({ success: true, uuid: 'remix', metadata }) }
  vi.stubGlobal('desktopApi', { fs: { writeFile }, assetAPI })
  const kept = await persistBlobToProjectPath('/p', song, 'audio')
  expect(kept?.id).toBe(id)
  if (id) expect(written).toBe(size)
})
