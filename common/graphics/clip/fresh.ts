import { isNumber, mapValues, thousandths } from '@/common/basics'
import type { ClipProps } from '@/common/project'
import { type GraphicClip, resolveGraphicComp } from './clip'

const SCALES = ['scale', 'scaleX', 'scaleY']

/** Scales count in pixels of the graphic: one that has another size by now would jump. */
function rescaled(
  { props, keyframes }: GraphicClip,
  factor: number,
): Pick<GraphicClip, 'props' | 'keyframes'> {
  const next = <Value>(value: Value) => (isNumber(value) ? thousandths(value * factor) : value) as Value
  const known: ClipProps = { scale: 100, ...props }
  const scales = SCALES.filter((name) => name in known).map((name) => [name, next(known[name])])
  return {
    props: { ...known, ...Object.fromEntries(scales) },
    keyframes: mapValues(keyframes ?? {}, (keys, name) =>
      SCALES.includes(name) ? keys.map((key) => ({ ...key, value: next(key.value) })) : keys,
    ),
  }
}

/** A clip that shows the graphic of another one, at the place and about as large as before. */
export function withFreshGraphic(clip: GraphicClip, fresh: GraphicClip): GraphicClip {
  const before = resolveGraphicComp(clip)?.comp
  const after = resolveGraphicComp(fresh)?.comp
  const factor = before && after ? Math.min(before.width / after.width, before.height / after.height) : 1
  const { graphicDocument, graphicCompId, originalDuration } = fresh
  const changed = { ...clip, graphicDocument, graphicCompId, originalDuration }
  const isOther = factor !== 1 && factor > 0 && Number.isFinite(factor)
  return isOther ? { ...changed, ...rescaled(clip, factor) } : changed
}
