import type { ActiveClip } from '@/common/timeline'
import { blendModeOf } from '@/ui/render/blend-modes'
import { matteIdOf } from '../panel/matte'

export const isInSpace = ({ type, enable3D, props }: ActiveClip): boolean =>
  type === '3dModel' || Boolean(enable3D || props?.enable3D)

/** Kinds whose picture can be taken along; the page tilts all others by itself. */
const PICTURED = new Set(['video', 'image', 'solid', '3dModel'])

const hasOwnWay = (clip: ActiveClip) =>
  clip.movement !== undefined ||
  clip.crossfadeUnderlay ||
  matteIdOf(clip) !== null ||
  blendModeOf(clip.blendMode ?? clip.props?.blendMode) !== 'normal'

const belongs = (clip: ActiveClip) =>
  PICTURED.has(clip.type ?? '') && isInSpace(clip) && (clip.type === '3dModel' || !hasOwnWay(clip))

/**
 * Clips that share a room, from the back to the front. A flat clip between two of them parts the room: it lies over
 * all of the one and under all of the other.
 */
export function spaceRooms(clips: readonly ActiveClip[]): ActiveClip[][] {
  const rooms: ActiveClip[][] = []
  let isOpen = false
  for (const clip of clips.toSorted((one, other) => one.zIndex - other.zIndex)) {
    const isOurs = belongs(clip)
    if (isOurs && isOpen) rooms.at(-1)!.push(clip)
    else if (isOurs) rooms.push([clip])
    isOpen = isOurs
  }
  return rooms
}
