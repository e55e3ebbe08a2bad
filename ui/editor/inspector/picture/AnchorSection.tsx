import type { ResponsivePlacement } from '@/common/frame'
import { DEFAULT_PLACEMENT, FixedSection, RESPONSIVE_PINS, rowsOf } from '@/ui/editor/kit'
import { planPins } from '@/ui/editor/preview'
import { useEditor } from '@/ui/editor/state'
import { choicesOf, cx, PlainButton } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

const FRAMES = choicesOf({ canvas: 'Ganzes Bild', clip: 'Sichtbarer Teil des Films' })

/** Holds a clip at a place of the picture, whatever format the film gets. */
export function AnchorSection() {
  const { clip, changeProps, editClipProperties, applyEach } = useClip()
  const { getState, playhead } = useEditor()
  const stored = clip.props?.responsive as ResponsivePlacement | undefined
  const placement = { ...DEFAULT_PLACEMENT, ...stored }
  /** What is held nowhere stays where it is. */
  const change = (patch: ResponsivePlacement) =>
    editClipProperties(({ props }) =>
      props?.responsive ? { responsive: { ...props.responsive, ...patch } } : {},
    )
  const margins = rowsOf(placement, (margin) => change({ ...margin, isFitted: false }))
  return (
    <FixedSection
      title="Ankerpunkt"
      icon="fit_screen"
      hasChanges={Boolean(stored)}
      onReset={() => changeProps({ responsive: undefined, responsivePin: undefined })}
    >
      <div role="radiogroup" aria-label="Ankerpunkt" className="grid w-27 grid-cols-3 gap-1 self-center">
        {RESPONSIVE_PINS.map((place) => {
          const { anchorX, anchorY, pin, label } = place
          const isChosen = placement.anchorX === anchorX && placement.anchorY === anchorY
          return (
            <PlainButton
              key={pin}
              role="radio"
              aria-checked={isChosen}
              label={label}
              onClick={() => applyEach(planPins(getState(), clip, place, playhead.getTime()))}
              className="flex h-7 items-center justify-center rounded bg-text/6 hover:bg-text/12"
            >
              <span className={cx('rounded-full', isChosen ? 'size-2.5 bg-accent' : 'size-1.5 bg-muted')} />
            </PlainButton>
          )
        })}
      </div>
      {placement.anchorX !== 'center' && margins.slider('marginX', 'Abstand zur Seite', { max: 50 })}
      {placement.anchorY !== 'center' &&
        margins.slider('marginY', 'Abstand nach oben oder unten', { max: 50 })}
      {stored && rowsOf(placement, change).choice('relativeTo', 'Bezogen auf', FRAMES, 'canvas')}
    </FixedSection>
  )
}
