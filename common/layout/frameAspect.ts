import { hundredths } from '@/common/basics'
import { ASPECT_RATIOS, type AspectRatio, cropOf, type Size } from '@/common/geometry'
import type { ClipProps, TimelineClip } from '@/common/project'
import { wholePictureOf } from './picture'

/** A centred crop to the proportions; nothing gives the whole picture back. */
export function frameAspectProps(ratio: AspectRatio | null, { width, height }: Size): ClipProps {
  const wanted = ratio ? ratio.w / ratio.h : width / height
  const across = hundredths(Math.max(0, 1 - (height * wanted) / width) * 50)
  const down = hundredths(Math.max(0, 1 - width / wanted / height) * 50)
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
  ASPECT_RATIOS.find(
    (ratio) =>
      props.frameAspect === ratio.id &&
      cropOf(props).every((side, i) => side === cropOf(frameAspectProps(ratio, source))[i]),
  )

/** The crop to the same format where the clip gets another medium. */
export function frameAspectAnew(clip: TimelineClip, before: Partial<Size>, after: Partial<Size>): ClipProps {
  const [old, next] = [before, after].map(({ width = 0, height = 0 }) => ({ width, height }))
  const format = wholePictureOf(clip, old!) === old && next!.width > 0 && frameAspectOf(clip.props, old!)
  return format ? frameAspectProps(format, next!) : {}
}
