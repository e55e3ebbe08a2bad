import { pathSampler } from '@/common/graphics'
import type { ClipProps, PropsPatch, TimelineClip } from '@/common/project'
import { defaultTextMeasure, lettersOf, textOf } from '@/common/text'

/** Where texts are put on a line, in percent of the way: in its middle; on circles of older films a quarter is the top. */
const MIDDLES = [50, 25]

/** Keeps a text in the middle of its line, or before the end of it, also with other words or letters. */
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
  const { length, at } = pathSampler(path.pathData)
  const half = 50 / length
  const begun = path.startOffset ?? 0
  const middle = MIDDLES.find((place) => Math.abs(place - begun - old * half) <= 1)
  const isClosed = Math.hypot(at(1).x - at(0).x, at(1).y - at(0).y) < 1
  const latest = Math.floor(100 - 2 * now * half)
  const wasWhole = begun + 2 * old * half <= 100
  if (middle === undefined && (isClosed || !wasWhole || begun <= latest)) return {}
  const startOffset = middle === undefined ? latest : Math.round(middle - now * half)
  return { textPath: { ...path, startOffset: Math.max(0, startOffset) } }
}
