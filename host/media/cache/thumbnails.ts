import { join } from 'node:path'
import type { HandlerResult } from '@/common/results'
import { messageOf } from '@/host/ground'
import { readFrom } from '../footage'
import { runJob } from '../run/job'
import { hasContent, makeFile } from '../run/makeFile'
import { cachePath } from './folders'
import { smallPicture } from './look'

/** Times within the same tenth of a second share one file. */
const fileOf = async (projectPath: string, assetUuid: string, time: number) =>
  join(
    await cachePath(projectPath, 'thumbnails', assetUuid),
    `frame_${String(Math.floor(time * 10)).padStart(4, '0')}.jpg`,
  )

export async function generateThumbnail(
  projectPath: string,
  assetUuid: string,
  assetPath: string,
  time = 0,
): Promise<HandlerResult<{ path: string; cached: boolean }>> {
  try {
    const path = await fileOf(projectPath, assetUuid, time)
    if (await hasContent(path)) return { success: true, path, cached: true }
    console.log(`[CacheManager] Generating thumbnail for ${assetUuid} at ${time}s`)
    const { seek, picture } = await readFrom(assetPath, time)
    const filters = [...picture, ...(await smallPicture(assetPath, '320:-1'))].join()
    await makeFile(path, (partial) => runJob([...seek, '-i', assetPath, ...stillArgs(filters, 2), partial]))
    return { success: true, path, cached: false }
  } catch (error) {
    console.error('[CacheManager] Thumbnail failed:', messageOf(error))
    return { success: false, error: messageOf(error) }
  }
}

export async function getCachedThumbnail(
  projectPath: string,
  assetUuid: string,
  time = 0,
): Promise<{ success: true; path: string; exists: true } | { success: false; exists: false }> {
  try {
    const path = await fileOf(projectPath, assetUuid, time)
    if (await hasContent(path)) return { success: true, path, exists: true }
  } catch {
    // An identifier that is none has no thumbnail.
  }
  return { success: false, exists: false }
}

/** One JPEG. `-update` keeps FFmpeg from reading a % in the path as a frame number. */
export const stillArgs = (filter: string, quality: number) => [
  ...['-frames:v', '1', '-update', '1'],
  ...['-vf', filter, '-q:v', `${quality}`, '-y'],
]
