/*
 * Tells the size and shape of the video, how much of it the picture fills, and the colour behind
 * what is boxed or written on it. Without a width and height it returns an empty string and the
 * section falls out; missing bars or a missing colour get a sentence that says so.
 */
import { backdropSummary } from '../../measures/backdrop'
import { aspectRatioName } from '../../measures/places'
import { kept, measured, percent, triple } from '../forms'
import type { ProseInputs } from '../inputs'

type Bars = NonNullable<ProseInputs['frame']['color']>['bars']

const orientation = (width: number, height: number) => {
  if (width === height) return 'square'
  return width > height ? 'horizontal' : 'vertical'
}

function barsIn(bars: Bars, width: number, height: number): string[] {
  if (!bars) return ['Whether the picture fills the frame was not established.']
  const { letterboxed, pillarboxed, top_px: top = 0, bottom_px: bottom = 0 } = bars
  const { left_px: left = 0, right_px: right = 0 } = bars
  if (!letterboxed && !pillarboxed)
    return ['The picture fills the whole frame: no bars, no border, nothing behind it.']
  // Bars that add up to more than the frame leave 0 and not a negative size.
  const seenHeight = Math.max(0, height - top - bottom)
  const seenWidth = Math.max(0, width - left - right)
  let shape = 'column down the middle'
  if (letterboxed) shape = pillarboxed ? 'window' : 'band across the middle'
  // Where there are bars on all sides the share is that of the height. With bars only at the
  // sides, 480 px each on a width of 1920, it is 960 / 1920, or 50% of the width.
  const share = letterboxed ? seenHeight / height : seenWidth / width
  const sides = kept([
    letterboxed && `a bar above and a bar below, ${top} px and ${bottom} px`,
    pillarboxed && `a bar down each side, ${left} px and ${right} px`,
  ]).join(' and ')
  // The slice cuts off the small "a" that opens the list of bars and puts a capital in its place,
  // so each phrase in sides has to begin with that letter.
  return [
    `The picture does not fill it: it sits in a ${shape}, ${seenWidth} px wide and ${seenHeight} px tall, about ${percent(share)} of the frame's ${letterboxed ? 'height' : 'width'}.`,
    `A${sides.slice(1)}, leaving a visible aspect of ${measured(bars.visible_aspect)}.`,
  ]
}

export function frame({ media, color, scene }: ProseInputs['frame']): string {
  const { width, height } = media.video ?? {}
  // A size of 0 counts as missing, which also keeps barsIn from dividing by zero.
  if (!width || !height) return ''
  const behind = backdropSummary(scene)
  // First and last in list order, not the extremes; they are used only where the backdrop varies.
  const [first, last] = [behind?.perShot[0], behind?.perShot.at(-1)]
  return kept([
    `The video is ${width} x ${height} (${aspectRatioName(width, height)}, ${orientation(width, height)}).`,
    ...barsIn(color?.bars, width, height),
    behind
      ? `Behind whatever is boxed or written on it, the picture is ${behind.name} (${behind.hex.toUpperCase()}, ${triple(behind.rgb)}), the median of the pixels left over on each shot's representative frame.`
      : 'The colour of any area outside the picture was not measured.',
    behind?.varies && `It runs ${first!.name} in shot ${first!.shot} to ${last!.name} in shot ${last!.shot}.`,
  ]).join(' ')
}
