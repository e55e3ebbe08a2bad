import { CheckRow, FixedSection } from '@/ui/editor/kit'
import { LabeledRow, SegmentedControl } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { ChosenNote, useChosenClips } from '../panel/chosenClips'

const FITS = [
  { value: 'contain', label: 'Ganz', title: 'Das ganze Bild zeigen' },
  { value: 'cover', label: 'Ausfüllen', title: 'Den Rahmen ausfüllen; was übersteht, wird abgeschnitten' },
]

const PICTURES = ['video', 'image'] as const

/** How the chosen clips' pictures lie in the frame. */
export function FitSection() {
  const { clip } = useClip()
  const isPicture = clip.type === 'video' || clip.type === 'image'
  const { count, changeProps } = useChosenClips(isPicture ? PICTURES : [clip.type])
  const { fitMode, flipH, flipV } = clip.props ?? {}
  return (
    <FixedSection
      title="Einpassung"
      icon="fit_screen"
      hasChanges={fitMode === 'cover' || Boolean(flipH || flipV)}
      onReset={() => changeProps({ fitMode: 'contain', fitX: 50, fitY: 50, flipH: false, flipV: false })}
    >
      <ChosenNote count={count} />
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
