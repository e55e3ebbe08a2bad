import { SPLIT_LAYOUTS, type SplitLayout } from '@/common/layout'
import { canvasOf, MEDIUM_PICTURES, type TimelineClip } from '@/common/project'
import { FixedSection } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { cx, PlainButton } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { useChosenClips } from '../panel/chosenClips'
import { layoutProps, standingActions } from './frameRules'
import { drawnPictureOf } from './useSourceSize'

/** The frame with the part that a clip fills. */
const SplitGlyph = ({ area: [x, y, width, height] }: SplitLayout) => (
  <span className="relative block h-4.5 w-8 rounded-[2px] border border-current">
    <span
      className="absolute bg-current opacity-60"
      style={{ left: `${x}%`, top: `${y}%`, width: `${width}%`, height: `${height}%` }}
    />
  </span>
)

/** Several clips side by side: each fills its part of the frame. */
export function SplitSection() {
  const { clip, editClipProperties, applyEach } = useClip()
  const { clips } = useChosenClips(MEDIUM_PICTURES)
  const { getState } = useEditor()
  const current = String(clip.props?.splitLayout ?? 'none')
  const apply = (layout: SplitLayout) => {
    const state = getState()
    const propsOf = (one: TimelineClip) =>
      layoutProps(layout, canvasOf(state), drawnPictureOf(state, one), one.props?.rotation)
    if (state.autoKeyframe) editClipProperties(propsOf)
    else applyEach(clips.flatMap((one) => standingActions(one, propsOf(one))))
  }
  return (
    <FixedSection
      title="Aufteilung"
      icon="grid_view"
      hasChanges={current !== 'none'}
      onReset={() => apply(SPLIT_LAYOUTS[0]!)}
    >
      <div className="grid grid-cols-4 gap-1">
        {SPLIT_LAYOUTS.map((layout) => (
          <PlainButton
            key={layout.id}
            label={layout.label}
            aria-pressed={layout.id === current}
            onClick={() => apply(layout)}
            className={cx(
              'flex h-9 items-center justify-center rounded',
              layout.id === current
                ? 'bg-accent/20 text-accent'
                : 'text-muted hover:bg-text/6 hover:text-text',
            )}
          >
            <SplitGlyph {...layout} />
          </PlainButton>
        ))}
      </div>
    </FixedSection>
  )
}
