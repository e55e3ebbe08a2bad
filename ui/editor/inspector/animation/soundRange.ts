import { numberOr, tenths } from '@/common/basics'
import { CLIP_PROPERTIES, type ClipPropertyName, type TimelineClip } from '@/common/project'

/** Between which values a property moves with a sound. */
export type SoundRange = ReturnType<typeof usualRange>

/** How much larger a loud moment makes a picture. */
const LARGER = 1.2
const FURTHER = 100

/** From the clip as it stands: a quiet moment neither hides it nor puts it elsewhere. */
export function usualRange({ props }: Pick<TimelineClip, 'props'>, property: ClipPropertyName) {
  if (property === 'opacity') return { minimum: 0, maximum: 100 }
  const minimum = numberOr(props?.[property], CLIP_PROPERTIES[property].initial)
  const maximum = /^scale/.test(property) ? minimum * LARGER : minimum + FURTHER
  return { minimum, maximum: tenths(maximum) }
}
