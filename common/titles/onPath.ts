import { pathSampler } from '@/common/graphics'
import type { ClipProps, PropsPatch, TimelineClip } from '@/common/project'
import { defaultTextMeasure, lettersOf, textOf } from '@/common/text'

/** Where texts are put on a line, in percent of the way: in its middle, or at the top of a circle. */
const MIDDLES = [50, 25]

/** Keeps a text that stands in the middle of its line there, also with other words or letters. */
export function centredOnPath(
  { props = {} }: TimelineClip,
  changes: PropsPatch,
  measure = defaultTextMeasure(),
): ClipProps {
  const path = props.textPath as
    | { pathData?: string | null; startOffset?: number; forceAlignment?: boolean }
    | undefined
  if (!path?.pathData || path.forceAlignment || ('textPath' in changes && changes.textPath !== path))
    return {}
  const widthOf = (props: ClipProps) => {
    const text = textOf({ props })
    return lettersOf(props, text, Number(props.fontSize) || 48, measure).widthOf(text)
  }
  const [old, now] = [widthOf(props), widthOf({ ...props, ...changes } as ClipProps)]
  if (now === old) return {}
  const half = 50 / pathSampler(path.pathData).length
  const middle = MIDDLES.find((place) => Math.abs(place - (path.startOffset ?? 0) - old * half) <= 1)
  if (middle === undefined) return {}
  return { textPath: { ...path, startOffset: Math.max(0, Math.round(middle - now * half)) } }
}
