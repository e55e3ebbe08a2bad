import type { CameraMotion } from '@/common/motion'
import type { SourceStretch } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { workOn } from '@/ui/editor/state'

const known = new Map<string, CameraMotion>()
const MOST_KNOWN = 20
/** Of one stretch of a file, whichever clip plays it. */
export const measuringName = ({ path, start, end }: SourceStretch) => `shaking|${path}|${start}|${end}`

export const knownMotion = (stretch: SourceStretch | null) =>
  stretch ? known.get(measuringName(stretch)) : undefined

/** Measures how the camera shook; `knownMotion` tells it afterwards. */
export async function measureMotion(stretch: SourceStretch): Promise<void> {
  const name = measuringName(stretch)
  if (known.has(name)) return
  await workOn(name, async (options) => {
    const motion = await desktop().motion.camera(stretch, options)
    if (known.size >= MOST_KNOWN) known.delete(known.keys().next().value!)
    known.set(name, motion)
  })
}
