import { findClip } from '@/common/project'
import { shallowEqual } from '@/common/store'
import { RESPONSIVE_PINS, type ResponsivePin } from '@/ui/editor/kit'
import { useEditorSelector } from '@/ui/editor/state'
import type { GuidesProps } from './guides'

const ALONG = { left: 0, top: 0, center: 0.5, right: 1, bottom: 1 }
/** So far inside of the edge that the points are seen whole, in screen pixels. */
const INSET = 10

export function pinPlace(
  { anchorX, anchorY }: Pick<ResponsivePin, 'anchorX' | 'anchorY'>,
  { width, height }: { width: number; height: number },
  unit: number,
): [x: number, y: number] {
  const inset = INSET * unit
  return [inset + ALONG[anchorX] * (width - 2 * inset), inset + ALONG[anchorY] * (height - 2 * inset)]
}

/** The points that clips can be held at; that of the selected one stands out. */
export function AnchorPins({ width, height, unit }: GuidesProps) {
  const { isShown, pin: chosen } = useEditorSelector((state) => {
    const clip = state.selectedClipId ? findClip(state.tracks, state.selectedClipId)?.clip : undefined
    return {
      isShown: Boolean(state.responsiveDesignMode),
      pin: clip ? String(clip.props?.responsivePin ?? 'center') : null,
    }
  }, shallowEqual)
  if (!isShown) return null
  return (
    <svg
      aria-hidden="true"
      data-testid="anchor-pins"
      viewBox={`0 0 ${width} ${height}`}
      className="pointer-events-none absolute inset-0 z-[99989] size-full"
    >
      {RESPONSIVE_PINS.map(({ pin, ...place }) => {
        const isChosen = pin === chosen
        const [cx, cy] = pinPlace(place, { width, height }, unit)
        return (
          <circle
            key={pin}
            cx={cx}
            cy={cy}
            r={(isChosen ? 6 : 4) * unit}
            strokeWidth={1.5 * unit}
            className={isChosen ? 'fill-accent stroke-text' : 'fill-surface/60 stroke-text/70'}
          />
        )
      })}
    </svg>
  )
}
