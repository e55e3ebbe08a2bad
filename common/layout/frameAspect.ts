import { hundredths } from '@/common/basics'
import { ASPECT_RATIOS, type AspectRatio, cropOf, isOnItsSide, type Size } from '@/common/geometry'
import type { ClipProps, TimelineClip } from '@/common/project'
import { wholePictureOf } from './picture'

/** A centred crop to the proportions, as they are seen of a turned picture; nothing gives the whole one back. */
export function frameAspectProps(ratio: AspectRatio | null, source: Size, rotation = 0): ClipProps {
  const own = source.width / source.height
  const wanted = ratio ? (ratio.w / ratio.h) ** (isOnItsSide(rotation) ? -1 : 1) : own
  const across = hundredths(Math.max(0, 1 - wanted / own) * 50)
  const down = hundredths(Math.max(0, 1 - own / wanted) * 50)
  return {
    frameAspect: ratio?.id ?? null,
    cropLeft: across,
    cropRight: across,
    cropTop: down,
    cropBottom: down,
  }
}

/** The picture format that a clip's crop still is, unless that was changed by hand. */
export const frameAspectOf = (props: ClipProps = {}, source: Size) =>
  ASPECT_RATIOS.find((ratio) => {
    const crop = cropOf(frameAspectProps(ratio, source, props.rotation))
    const isChosen = props.frameAspect === ratio.id || (props.frameAspect && crop.some((side) => side > 0))
    return isChosen && cropOf(props).every((side, i) => side === crop[i])
  })

/** The crop to the same format where the clip gets another medium. */
export function frameAspectAnew(clip: TimelineClip, before: Partial<Size>, after: Partial<Size>): ClipProps {
  const [old, next] = [before, after].map(({ width = 0, height = 0 }) => ({ width, height }))
  const format = wholePictureOf(clip, old!) === old && next!.width > 0 && frameAspectOf(clip.props, old!)
  return format ? frameAspectProps(format, next!, clip.props?.rotation) : {}
}
