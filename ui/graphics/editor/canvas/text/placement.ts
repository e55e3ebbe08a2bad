import {
  layoutTextCached,
  type Mat3,
  mat3TransformPoint,
  type TextAlign,
  type TextMeasurer,
  type TextStyle,
} from '@/common/graphics'
import { compToScreen, type ViewPlace } from '../../hit'

/** Room beside the letters, as a share of their size: for the caret, and for letters that lean out. */
const PADDING = 0.25

/** Where a text field lies exactly over a drawn text; none for a text that can't be seen. */
export function placeTextEditor(style: TextStyle, world: Mat3, view: ViewPlace, measurer: TextMeasurer) {
  const { bounds, lineHeight, lines } = layoutTextCached(style, measurer)
  const { box } = style
  const inHighBox = box && layoutTextCached({ ...style, box: { ...box, h: 1e6 } }, measurer)
  const text = box
    ? { x: -box.w / 2, y: -box.h / 2, w: box.w, h: Math.max(box.h, bounds.h) }
    : lines.length > 0 && bounds.h > 0
      ? bounds
      : { x: 0, y: -lineHeight / 2 - style.baselineShift, w: 0, h: lineHeight }
  const padding = style.size * PADDING
  const corner = compToScreen(mat3TransformPoint(world, [text.x - padding, text.y]), view)
  const [a, b, , d, e] = world
  const size = Math.sqrt(Math.abs(a * e - b * d))
  const scale = size * view.zoom
  if (!(scale > 0) || !Number.isFinite(scale) || !corner.every(Number.isFinite)) return null
  return {
    left: corner[0],
    top: corner[1],
    // In pixels of the viewport, before the transform: that keeps the size and turns, mirrors or distorts.
    width: (text.w + 2 * padding) * scale,
    height: Math.max(text.h, lineHeight) * scale,
    transform: `matrix(${[a, d, b, e].map((part) => part / size).join(',')},0,0)`,
    /** Pixels of the viewport for one of the layer. */
    scale,
    padding: padding * scale,
    lineHeight: lineHeight * scale,
    isCutOff: inHighBox !== undefined && inHighBox.lines.length > lines.length,
  }
}

const LAST_LINES: Partial<Record<TextAlign, string>> = {
  justifyLeft: 'left',
  justifyCenter: 'center',
  justifyRight: 'right',
}

export const cssTextAlign = (align: TextAlign): { textAlign: string; textAlignLast?: string } =>
  align === 'left' || align === 'right' || align === 'center'
    ? { textAlign: align }
    : { textAlign: 'justify', textAlignLast: LAST_LINES[align] ?? 'justify' }
