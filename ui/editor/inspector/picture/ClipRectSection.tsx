import { type ClipRect, normalizeClipRect } from '@/common/frame'
import { transformToClipRect } from '@/common/layout'
import { canvasOf, mediumOf } from '@/common/project'
import { FixedSection, NumberRow } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { Toggle } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

const CLIP_RECT_FIELDS = [
  { key: 'x', label: 'X' },
  { key: 'y', label: 'Y' },
  { key: 'w', label: 'B' },
  { key: 'h', label: 'H' },
  { key: 'r', label: 'Rundung', min: 0 },
] as const

/** Shows a clip only inside of a rectangle of the canvas, which may have round corners. */
export function ClipRectSection() {
  const { clip, changeProps, editClipProperties } = useClip()
  const { getState, playhead } = useEditor()
  const rect = normalizeClipRect(clip.props?.clipRect)
  const store = (clipRect: ClipRect | undefined) => changeProps({ clipRect })
  const holdPictures = () => {
    const [state, time] = [getState(), playhead.getTime()]
    editClipProperties((one) => ({
      clipRect: transformToClipRect(one, mediumOf(one, state.media), canvasOf(state), time),
    }))
  }
  return (
    <FixedSection
      title="Auf Box begrenzen"
      icon="crop"
      hasChanges={Boolean(rect)}
      onReset={() => store(undefined)}
      actions={
        <Toggle
          title="Clip auf ein festes Rechteck der Leinwand begrenzen"
          ariaLabel="Auf Box begrenzen"
          checked={Boolean(rect)}
          onChange={(on) => (on ? holdPictures() : store(undefined))}
        />
      }
    >
      {rect && (
        <div className="grid grid-cols-2 gap-x-4">
          {CLIP_RECT_FIELDS.map(({ key, ...field }) => (
            <NumberRow
              key={key}
              {...field}
              value={rect[key] ?? 0}
              unit="%"
              step={0.1}
              onChange={(value) => store({ ...rect, [key]: value })}
            />
          ))}
        </div>
      )}
    </FixedSection>
  )
}
