/*
 * Keeps preview frames as .jpg files in one cache folder and hands them back as base64. Saving and
 * loading share one path builder, so a name refused by one is refused by the other. The folder is
 * made by a separate call, which the handlers don't make themselves.
 */
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ensureFolder, isPlainFileName, mayFail, replaceFile } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { systemFolder } from '@/host/paths'

/** An older cache of preview frames, by clip and frame number. */
export const frameCacheDir = () => join(systemFolder('userData'), 'cache', 'frames')

export async function initCacheDir() {
  await mayFail('Failed to create cache directory:', async () => {
    await ensureFolder(frameCacheDir())
    console.log('Cache directory initialized:', frameCacheDir())
  })
}

/**
 * Clip and frame arrive as unknown values, so the joined name is checked before it becomes a path:
 * 'a/b' and 1 give 'a/b_1.jpg', which throws.
 */
export function framePath(clipId: unknown, frameNumber: unknown): string {
  const name = `${clipId}_${frameNumber}.jpg`
  if (!isPlainFileName(name)) throw new Error('Invalid frame name')
  return join(frameCacheDir(), name)
}

export function registerFrameCacheHandlers() {
  handleAnswering('cache:saveFrame', async (_, clipId, frameNumber, dataURL) => {
    const path = framePath(clipId, frameNumber)
    // Text without this header passes unchanged.
    const base64 = dataURL.replace(/^data:image\/[\w.+-]+;base64,/, '')
    await replaceFile(path, (part) => writeFile(part, Buffer.from(base64, 'base64')))
    return { success: true, path }
  })
  handleAnswering('cache:loadFrame', async (_, clipId, frameNumber) => ({
    success: true,
    data: await readFile(framePath(clipId, frameNumber), 'base64'),
  }))
}
