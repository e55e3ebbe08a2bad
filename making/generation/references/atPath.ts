/*
 * Describes a video from its path alone, using the host for its facts and for one small frame.
 */
import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { frameOf } from '@/making/world/frames'
import type { ShapedReference } from './types'

const THUMBNAIL_WIDTH = 160
const AT_S = 0.5

/** A video of this computer, looked at where it lies: however large it is, no page reads it. */
export async function describeVideoAt(
  path: string,
  name = path.split(/[\\/]/).at(-1)!,
): Promise<ShapedReference> {
  const { duration, size, width = 0, height = 0 } = orThrow(await desktop().ffmpeg.getMetadata(path))
  // A file without a picture, such as plain sound, ends here, before the width is used as a
  // divisor.
  if (!width) throw new Error('Die Datei enthält kein Bild.')
  // A clip of 0.6 seconds is looked at after 0.3.
  const atS = Math.min(AT_S, duration / 2)
  const shape = { width: THUMBNAIL_WIDTH, height: Math.round((THUMBNAIL_WIDTH * height) / width) }
  // A missing thumbnail doesn't make the video unusable.
  const frame = await frameOf(path, { atS, ...shape }).catch(() => null)
  return {
    kind: 'video',
    name,
    sourcePath: path,
    sizeBytes: size,
    mimeType: 'video/mp4',
    durationS: duration,
    thumbnailUrl: frame?.dataUrl ?? null,
    shape: height > 0 ? { w: width, h: height } : null,
  }
}
