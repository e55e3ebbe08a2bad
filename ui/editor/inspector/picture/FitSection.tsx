import { CheckRow, FixedSection } from '@/ui/editor/kit'
import { LabeledRow, SegmentedControl } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'

const FITS = [
  { value: 'contain', label: 'Ganz', title: 'Das ganze Bild zeigen' },
  { value: 'cover', label: 'Ausfüllen', title: 'Den Rahmen ausfüllen; was übersteht, wird abgeschnitten' },
]

/** How a clip's picture lies in the frame. */
export function FitSection() {
  const { clip, changeProps } = useClip()
  const { fitMode, flipH, flipV } = clip.props ?? {}
  const isPicture = clip.type === 'video' || clip.type === 'image'
  return (
    <FixedSection
      title="Einpassung"
      icon="fit_screen"
      hasChanges={fitMode === 'cover' || Boolean(flipH || flipV)}
      onReset={() => changeProps({ fitMode: 'contain', flipH: false, flipV: false })}
    >
      {isPicture && (
        <LabeledRow label="Bild im Rahmen">
          <SegmentedControl
            ariaLabel="Bild im Rahmen"
            className="h-7!"
            value={fitMode === 'cover' ? 'cover' : 'contain'}
            options={FITS}
            onChange={(next) => changeProps({ fitMode: next })}
          />
        </LabeledRow>
      )}
      <CheckRow
        label="Horizontal spiegeln"
        checked={Boolean(flipH)}
        onChange={(on) => changeProps({ flipH: on })}
      />
      <CheckRow
        label="Vertikal spiegeln"
        checked={Boolean(flipV)}
        onChange={(on) => changeProps({ flipV: on })}
      />
    </FixedSection>
  )
}
