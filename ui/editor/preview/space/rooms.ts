import { clipRectToCssInset } from '@/common/frame'
import { isInSpace } from '@/common/layout'
import { type ActiveClip, motionBlurSettings } from '@/common/timeline'
import { blendModeOf } from '@/ui/render/blend-modes'
import { vignetteOf } from '@/ui/render/looks'
import { cuttingMasks, shapeMaskOf } from '@/ui/render/masks'
import { lightOverlayLayers, transitionFilterSpec, transitionStyle } from '@/ui/render/transitions'
import { bgBlurOf } from '../layers/BackgroundBlurCanvas'
import { drawnEffects } from '../layers/clipEffects'
import type { Scene } from '../layers/scene'
import { matteIdsOf } from '../panel/cutters'

/** Kinds whose picture can be taken along; the page tilts all others by itself. */
const PICTURED = new Set(['video', 'image', 'solid', '3dModel'])

/** Films and photos bring theirs along. */
const hasElementEffects = (clip: ActiveClip) =>
  (clip.type === 'solid' || clip.type === '3dModel') && drawnEffects(clip, null).length > 0

/** What is done to a clip's layer as a whole leaves it alone in space. */
const isAlone = (clip: ActiveClip, { width, height }: Scene) =>
  clip.movement !== undefined ||
  clip.crossfadeUnderlay ||
  matteIdsOf(clip).length > 0 ||
  clip.preserveTransparency === true ||
  hasElementEffects(clip) ||
  blendModeOf(clip.blendMode ?? clip.props?.blendMode) !== 'normal' ||
  cuttingMasks(clip).length > 0 ||
  shapeMaskOf(clip.props).enabled ||
  clipRectToCssInset(clip.props, width, height) !== null ||
  vignetteOf(clip) > 0 ||
  bgBlurOf(clip) !== null ||
  motionBlurSettings(clip) !== null ||
  transitionStyle(clip).clipPath !== undefined ||
  transitionFilterSpec(clip) !== null ||
  (lightOverlayLayers(clip) ?? []).length > 0

/** A flat picture by itself needs no room: the page tilts it far quicker. */
const needsRoom = (clips: readonly ActiveClip[]) =>
  clips.length > 1 || clips.some(({ type, props }) => type === '3dModel' || props?.acceptsLights)

/**
 * Clips that share a room, from the back to the front. Another clip between two of them parts the room: it lies over
 * all of the one and under all of the other.
 */
export function spaceRooms(clips: readonly ActiveClip[], scene: Scene): ActiveClip[][] {
  const rooms: ActiveClip[][] = []
  let isOpen = false
  for (const clip of clips.toSorted((one, other) => one.zIndex - other.zIndex)) {
    const isOurs = PICTURED.has(clip.type ?? '') && isInSpace(clip) && !isAlone(clip, scene)
    if (isOurs && isOpen) rooms.at(-1)!.push(clip)
    else if (isOurs) rooms.push([clip])
    isOpen = isOurs
  }
  return rooms.filter(needsRoom)
}
