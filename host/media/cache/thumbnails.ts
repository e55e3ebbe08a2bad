import { join } from 'node:path'
import { mediaKindOf } from '@/common/media'
import type { HandlerResult } from '@/common/results'
import { messageOf } from '@/host/ground'
import { pictureInput } from '../run/input'
import { runJob } from '../run/job'
import { hasContent, makeFile } from '../run/makeFile'
import { AS_STORED, uprightPicture } from '../still/upright'
import { cachePath } from './folders'
import { smallPicture } from './look'

/** Times within the same tenth of a second share one file. */
const fileOf = async (projectPath: string, assetUuid: string, time: number) =>
  join(
    await cachePath(projectPath, 'thumbnails', assetUuid),
    `frame_${String(Math.floor(time * 10)).padStart(4, '0')}.jpg`,
  )

const SIZE = '320:-1'

/** What is transparent in a picture is black in its small one, whatever lies there. */
async function photo(path: string) {
  const { filters } = await uprightPicture(path)
  return {
    input: [...AS_STORED, ...pictureInput(path)],
    filter: [...filters, `scale=${SIZE}`, 'format=gbrap', 'premultiply=inplace=1'].join(),
  }
}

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
    const { input, filter } = await (mediaKindOf(assetPath) === 'image'
      ? photo(assetPath)
      : smallPicture(assetPath, time, SIZE))
    await makeFile(path, (partial) => runJob([...input, ...stillArgs(filter, 2), partial]))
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
