import type { ClipProps, TimelineClip } from '@/common/project'
import { textStyleCss } from '@/common/text'

/** Gradients and most effects of a title paint over its own colour. */
function overTextColor({ props }: TimelineClip): ClipProps {
  const effect = textStyleCss(props?.textEffect as string | undefined)
  return {
    ...(Boolean(props?.fillGradientEnabled) && { fillGradientEnabled: false }),
    ...(('color' in effect || 'WebkitTextFillColor' in effect) && { textEffect: null }),
  }
}

/** What has to go for a property to show, by the kind of clip and the property's name. */
const HIDING: Readonly<Record<string, (clip: TimelineClip, value?: unknown) => ClipProps>> = {
  'text color': overTextColor,
  'text textEffect': ({ props }, effect) =>
    props?.fillGradientEnabled && 'WebkitTextFillColor' in textStyleCss(effect as string | undefined)
      ? { fillGradientEnabled: false }
      : {},
  'text fontSize': ({ props }) => (props?.textFit?.maxFontSize ? { 'textFit.maxFontSize': null } : {}),
  'shape color': () => ({ 'fill.type': 'solid' }),
  'shape strokeColor': () => ({ 'stroke.gradient': undefined }),
  // Round shapes from the catalogue have radii in place of a size.
  'shape shape.width': () => ({ 'shape.radiusX': undefined }),
  'shape shape.height': () => ({ 'shape.radiusY': undefined }),
  'sticker emoji': () => ({ stickerSrc: null, isGiphy: false }),
}

export const withoutHiding = (clip: TimelineClip, name: string, value?: unknown): ClipProps =>
  HIDING[`${clip.type} ${name}`]?.(clip, value) ?? {}

const LISTS: Readonly<Record<string, string>> = {
  fill: 'fills',
  stroke: 'strokes',
  trimPaths: 'trimPathsArray',
}

/** Shapes with several fills, outlines or trims draw their lists; the first entry is the one that is set by its name. */
export function withLists({ type, props = {} }: TimelineClip, values: ClipProps): ClipProps {
  const all = { ...values }
  for (const [path, value] of Object.entries(values)) {
    const [home, key] = path.split('.') as [string, string?]
    const name = LISTS[home]
    const list = name && (all[name] ?? props[name])
    if (type !== 'shape' || !name || !key || !Array.isArray(list)) continue
    // An empty list says that there is none.
    all[name] = list.length ? list.with(0, { ...list[0], [key]: value }) : undefined
  }
  return all
}
