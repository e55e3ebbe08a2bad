import { without } from '@/common/basics'
import { clipRectToCssInset } from '@/common/frame'
import { isInSpace } from '@/common/layout'
import { PIN_KEYS } from '@/common/motion'
import { clipIs, clipPropertiesOf, type TimelineClip } from '@/common/project'
import {
  type ActiveClip,
  isOnlyPlaced,
  matteIdsOf,
  motionBlurSettings,
  withoutColours,
} from '@/common/timeline'
import { blendModeOf } from '@/ui/render/blend-modes'
import { vignetteOf } from '@/ui/render/looks'
import { cuttingMasks, shapeMaskOf } from '@/ui/render/masks'
import { lightOverlayLayers, transitionFilterSpec, transitionStyle } from '@/ui/render/transitions'
import { partedEffects } from '../layers/aroundEffects'
import { bgBlurOf } from '../layers/BackgroundBlurCanvas'
import { drawnEffects } from '../layers/clipEffects'
import type { Scene } from '../layers/scene'
import { clipLayerStyle } from '../layers/style'
import { transformMatrix } from './placement'

/** The settings that a room shows. */
const SHOWN = [
  ...clipPropertiesOf('place', 'stretch', 'space', 'light', 'opacity', 'sound'),
  ...['enable3D', 'posZ', 'scaleZ', 'acceptsLights', 'castsShadows', 'receivesShadows'],
  ...['materialShininess', 'materialColor', 'modelData', 'solidColor'],
  ...['flipH', 'flipV', 'autoOrient', 'autoOrientMode', 'responsive', 'expressions'],
  ...[...PIN_KEYS, 'cornerPinSize', 'fitMode', 'fitX', 'fitY', 'fitContain'],
  ...['cropTop', 'cropRight', 'cropBottom', 'cropLeft'],
  // What a style's filter says, and how a camera is held.
  ...[
    'quality',
    'fineTuning',
    'noiseReduction',
    'flickerReduction',
    'autoExposure',
    'stabilizationKeyframes',
  ],
]
/** Those that `isAlone` looks at itself, since they can be switched off. */
const ASKED = ['blendMode', 'mask', 'clipRect', 'vignette', 'bgBlur', 'motionBlur']

const KNOWN = [...SHOWN, ...ASKED]

/** Whether all that was done to a clip is seen in a room too. */
const isKnown = ({ props, keyframes, ...clip }: TimelineClip) =>
  isOnlyPlaced({
    ...withoutColours(clip),
    // The layer's place and the clip's own picture have these.
    enable3D: undefined,
    modelData: undefined,
    animation: undefined,
    speed: undefined,
    parentClipId: undefined,
    parentPieces: undefined,
    timeRemap: undefined,
    stabilization: undefined,
    isReversed: undefined,
    reversedMediaPath: undefined,
    reversedSourceIn: undefined,
    reversedSourceOut: undefined,
    isFreezeFrame: undefined,
    freezeSourceTime: undefined,
    frameBlending: undefined,
    paintStrokes: undefined,
    puppetPins: undefined,
    meshDensity: undefined,
    bezierMasks: undefined,
    trackMatteSource: undefined,
    trackMatteType: undefined,
    props: without(withoutColours({ props }).props, KNOWN),
    keyframes: without(keyframes, KNOWN),
  })

/** Films and photos bring theirs along, but for those around them. */
const hasElementEffects = (clip: ActiveClip, scene: Scene) => {
  const effects = drawnEffects(clip, null)
  return clip.type === 'solid' || clip.type === '3dModel'
    ? effects.length > 0
    : partedEffects(clip, scene, effects).around.length > 0
}

/** Whether a room would lose something of a clip. */
const isUnknown = (clip: ActiveClip, scene: Scene) =>
  transformMatrix(clipLayerStyle(clip, scene).transform, scene) === null ||
  !scene.tracks.some(({ clips }) => clips.some((own) => own.id === clip.id && isKnown(own)))

/**
 * What is done to a clip's layer as a whole leaves it alone in space, and so does every setting that a room doesn't
 * know: the page tilts that clip by itself, with all its looks.
 */
const isAlone = (clip: ActiveClip, scene: Scene) =>
  clip.movement !== undefined ||
  clip.crossfadeUnderlay ||
  matteIdsOf(clip).length > 0 ||
  hasElementEffects(clip, scene) ||
  blendModeOf(clip.blendMode) !== 'normal' ||
  cuttingMasks(clip).length > 0 ||
  shapeMaskOf(clip.props).enabled ||
  clipRectToCssInset(clip.props, scene.width, scene.height) !== null ||
  vignetteOf(clip) > 0 ||
  bgBlurOf(clip) !== null ||
  motionBlurSettings(clip) !== null ||
  transitionStyle(clip).clipPath !== undefined ||
  transitionFilterSpec(clip) !== null ||
  (lightOverlayLayers(clip) ?? []).length > 0 ||
  isUnknown(clip, scene)

/** Whether light changes a picture also where nothing stands beside it. */
const isLit = ({ props }: ActiveClip) => Boolean(props?.acceptsLights) || (props?.refractionIndex ?? 1) !== 1

/** Light falls on a picture also while it is alone: in a room of its own, within its layer. */
export const isLitAlone = (clip: ActiveClip, scene: Scene): boolean =>
  isLit(clip) &&
  clip.type !== '3dModel' &&
  clipIs(clip, 'inSpace') &&
  isInSpace(clip) &&
  !clip.standby &&
  !scene.composited?.has(clip.layerKey) &&
  !isUnknown(clip, scene)

/** A flat picture by itself needs no room: the page tilts it far quicker. */
const needsRoom = (clips: readonly ActiveClip[]) =>
  clips.length > 1 || clips.some((clip) => clip.type === '3dModel' || isLit(clip))

/**
 * Clips that share a room, from the back to the front. Another clip between two of them parts the room: it lies over
 * all of the one and under all of the other.
 */
export function spaceRooms(clips: readonly ActiveClip[], scene: Scene): ActiveClip[][] {
  const rooms: ActiveClip[][] = []
  let isOpen = false
  for (const clip of clips.toSorted((one, other) => one.zIndex - other.zIndex)) {
    const isOurs = clipIs(clip, 'inSpace') && isInSpace(clip) && !isAlone(clip, scene)
    if (isOurs && isOpen && !scene.drawsApart) rooms.at(-1)!.push(clip)
    else if (isOurs) rooms.push([clip])
    isOpen = isOurs
  }
  return rooms.filter(needsRoom)
}
