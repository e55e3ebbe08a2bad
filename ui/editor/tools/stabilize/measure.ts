import { filePathOf } from '@/common/media'
import type { CameraMotion } from '@/common/motion'
import type { MediaItem, TimelineClip } from '@/common/project'
import { clipWindow, mediumTime } from '@/common/timeline'
import { desktop } from '@/host/bridge'

interface SourceStretch {
  path: string
  /** Source seconds. */
  start: number
  end: number
}

/** The part of its own file that a clip plays; none for clips without a film on this machine. */
export function sourceStretchOf(clip: TimelineClip, media: MediaItem | undefined): SourceStretch | null {
  const path = media?.path || clip.path || filePathOf(media?.url || clip.url || '')
  const range = clipWindow(clip, media?.duration)
  const isHere = path?.startsWith('/') || /^[a-z]:/i.test(path ?? '')
  if (!isHere || !range) return null
  const ends = [mediumTime(clip, range.start), mediumTime(clip, range.end)]
  return { path: path!, start: Math.min(...ends), end: Math.max(...ends) }
}

const known = new Map<string, CameraMotion>()
const MOST_KNOWN = 20
const keyOf = ({ path, start, end }: SourceStretch) => `${path}|${start}|${end}`

export const knownMotion = (stretch: SourceStretch | null) =>
  stretch ? known.get(keyOf(stretch)) : undefined

/** Measures how the camera shook; what was measured once is there at once. */
export async function measureMotion(
  stretch: SourceStretch,
  onProgress: (percent: number) => void,
  signal: AbortSignal,
): Promise<CameraMotion> {
  const found = knownMotion(stretch)
  if (found) return found
  const motion = await desktop().motion.camera(stretch, { onProgress, signal })
  if (known.size >= MOST_KNOWN) known.delete(known.keys().next().value!)
  known.set(keyOf(stretch), motion)
  return motion
}
