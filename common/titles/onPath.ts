import { fontFamilyStack } from '@/common/fonts'
import { pathSampler } from '@/common/graphics'
import type { ClipProps, PropsPatch, TimelineClip } from '@/common/project'
import { cachedFitLayout, defaultTextMeasure, fitStyleOf, type TextMeasure, textOf } from '@/common/text'

/** Where texts are put on a line, in percent of the way: in its middle; on circles of older films a quarter is the top. */
const MIDDLES = [50, 25]

/** Of a text without a size of its own letters of 40 pixels stand on a line. */
export function widthOnPath(clip: Pick<TimelineClip, 'props' | 'title'>, measure = defaultTextMeasure()) {
  const { props = {} } = clip
  const text = textOf(clip)
  const { width } = cachedFitLayout(
    {
      ...fitStyleOf(props),
      text: text.replaceAll('\n', ' '),
      fontSize: Number(props.fontSize) || 40,
      fontFamily: fontFamilyStack(props.fontFamily, text),
      boxW: Infinity,
      boxH: Infinity,
    },
    measure,
  )
  return width * (props.textPath?.spacing ?? 1)
}

/** Keeps a text in the middle of its line, or before the end of it, also with other words or letters. */
export function centredOnPath(clip: TimelineClip, changes: PropsPatch, measure?: TextMeasure): ClipProps {
  const path = clip.props?.textPath
  const next = 'textPath' in changes ? changes.textPath : path
  const isMoved = next?.pathData !== path?.pathData || next?.startOffset !== path?.startOffset
  if (!path?.pathData || next?.forceAlignment || isMoved) return {}
  const changed = { ...clip, props: { ...clip.props, ...changes } as ClipProps }
  const [old, now] = [widthOnPath(clip, measure), widthOnPath(changed, measure)]
  if (now === old) return {}
  const { length, at } = pathSampler(path.pathData)
  const half = 50 / length
  const begun = path.startOffset ?? 0
  // One that was too long began at the beginning.
  const middle = MIDDLES.find((place) => Math.abs(place - begun - Math.min(50, old * half)) <= 1)
  const isClosed = Math.hypot(at(1).x - at(0).x, at(1).y - at(0).y) < 1
  const latest = Math.floor(100 - 2 * now * half)
  const wasWhole = begun + 2 * old * half <= 100
  if (middle === undefined && (isClosed || !wasWhole || begun <= latest)) return {}
  const startOffset = middle === undefined ? latest : Math.round(middle - now * half)
  return { textPath: { ...next, startOffset: Math.max(0, startOffset) } }
}
