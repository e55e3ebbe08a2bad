import { numberOr, thousandths } from '@/common/basics'
import type { Size } from '@/common/geometry'
import { type GraphicClip, graphicClipPlacement, resolveGraphicComp } from './clip'

/** A clip that shows the graphic of another one, at the place and as large in the film's frame as before. */
export function withFreshGraphic(clip: GraphicClip, fresh: GraphicClip, canvas: Size): GraphicClip {
  // Scales count in pixels of the graphic, which may have another size by now.
  const wholeScale = (one: GraphicClip) =>
    graphicClipPlacement({ comp: resolveGraphicComp(one)?.comp ?? {}, canvas }).scale
  const factor = wholeScale(fresh) / wholeScale(clip)
  const scaled = (scale: unknown) => thousandths(numberOr(scale, 100) * factor)
  const { props, keyframes } = clip
  const keys = keyframes?.scale?.map((key) => ({ ...key, value: scaled(key.value) }))
  const { graphicDocument, graphicCompId, originalDuration } = fresh
  const shown = { ...clip, graphicDocument, graphicCompId, originalDuration }
  return {
    ...shown,
    props: { ...props, scale: scaled(props?.scale) },
    ...(keys && { keyframes: { ...keyframes, scale: keys } }),
  }
}
