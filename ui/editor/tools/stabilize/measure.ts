import type { CameraMotion } from '@/common/motion'
import type { SourceStretch } from '@/common/timeline'
import { desktop } from '@/host/bridge'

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
