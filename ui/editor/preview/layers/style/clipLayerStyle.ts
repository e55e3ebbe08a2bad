import { clamp, hundredths, numberOr } from '@/common/basics'
import { type AutoExposure, autoExposureFilter } from '@/common/colour'
import { clipCropInsets, type Insets, insetShape, type Size } from '@/common/geometry'
import { type FlatPlace, flatPlaceOf, isInSpace, layOut, pictureTimeOf, transformText } from '@/common/layout'
import { showsMedium } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { clipLookFilter } from '@/ui/render/looks'
import { transitionFilterSpec, transitionStyle } from '@/ui/render/transitions'
import type { Scene } from '../scene'

/** What all kinds of layers have in common, as style texts. */
export interface ClipLayerStyle {
  opacity: number
  transform: string
  filter?: string
  clipPath?: string
  /** What a crop leaves while a transition has the path. */
  mask?: string
  /** The clip's own masks, where they are tilted with it. */
  maskImage?: string
  imageRendering?: 'pixelated'
  transformStyle?: 'preserve-3d'
}

/** Percent of a box that reach beyond every line and shadow around it, also of one that is a pixel high. */
const OPEN = -100_000

/** Both cut a box: only one of them can be its path. */
function cutStyle(clip: ActiveClip, insets: Insets | null, wiped: string | undefined) {
  if (!insets) return wiped ? { clipPath: wiped } : {}
  if (!wiped) {
    // Lines and shadows of shapes and titles lie outside of their box.
    const sides = showsMedium(clip) ? insets : (insets.map((side) => side || OPEN) as Insets)
    return { clipPath: insetShape(sides) }
  }
  const [top, right, bottom, left] = insets
  const place = (before: number, behind: number) => (100 * before) / (before + behind || 1)
  const size = `${100 - left - right}% ${100 - top - bottom}%`
  return {
    clipPath: wiped,
    mask: `linear-gradient(#000 0 0) ${place(left, right)}% ${place(top, bottom)}% / ${size} no-repeat`,
  }
}

/** A title's layer is as small as its words, and others are scaled down: what slides goes through the whole frame. */
function acrossFrame(transform: string | undefined, { props }: ActiveClip, { width, height }: Scene) {
  const size = clamp(numberOr(props?.scale, 100) / 100, 0.01, 1)
  return transform?.replace(/translate([XY])\(([-\d.e]+)%\)/g, (_, axis, share) => {
    const way = ((axis === 'X' ? width : height) * Number(share)) / 100
    return `translate${axis}(${hundredths(way / size)}px)`
  })
}

export function colourFilterOf(clip: ActiveClip): string {
  const look = clipLookFilter(clip)
  const exposure = autoExposureFilter(
    clip.props?.autoExposure as AutoExposure | undefined,
    pictureTimeOf(clip),
  )
  return [exposure, look].filter(Boolean).join(' ')
}

function layerOf(
  clip: ActiveClip,
  scene: Scene,
  offsets?: Readonly<Record<string, number>>,
  picture: Size | null = null,
) {
  const { props = {} } = clip
  const transition = transitionStyle(clip)
  const blur = transitionFilterSpec(clip)
  const laid = layOut(clip, scene, {
    offsets,
    transition: acrossFrame(transition.transform, clip, scene),
    smear: blur?.kind === 'blur' ? blur.stdDeviation : undefined,
  })
  const filter = [colourFilterOf(clip), laid.filter, transition.filter].filter(Boolean).join(' ')
  // While it is being cropped on the picture, all of it is seen.
  const insets = clip.id === scene.uncroppedClipId ? null : clipCropInsets(props, picture, scene)
  const looks: Omit<ClipLayerStyle, 'opacity' | 'transform'> = {
    ...(filter && { filter }),
    ...cutStyle(clip, insets, transition.clipPath),
    ...(props.quality === 'wireframe' && { imageRendering: 'pixelated' as const }),
    ...(isInSpace(clip) && { transformStyle: 'preserve-3d' as const }),
  }
  return { steps: laid.steps, opacity: laid.opacity * (transition.opacity ?? 1), looks }
}

/** Looks and place of a clip's layer at the scene's time, around the middle of its box. */
export function clipLayerStyle(
  clip: ActiveClip,
  scene: Scene,
  offsets?: Readonly<Record<string, number>>,
  /** Size of a picture that is shown whole in the frame. */
  picture: Size | null = null,
): ClipLayerStyle {
  const { steps, opacity, looks } = layerOf(clip, scene, offsets, picture)
  return { opacity, transform: transformText(steps), ...looks }
}

/** The same as numbers, for whoever draws without a page; null for a layer that is more than placed. */
export function placeOf(clip: ActiveClip, scene: Scene): (FlatPlace & { opacity: number }) | null {
  const { steps, opacity, looks } = layerOf(clip, scene)
  const place = Object.keys(looks).length > 0 ? null : flatPlaceOf(steps)
  return place && { ...place, opacity }
}
