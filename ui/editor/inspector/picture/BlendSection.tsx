import { BLEND_MODES as MODES } from '@/common/project'
import { FixedSection } from '@/ui/editor/kit'
import { blendModeOf } from '@/ui/render/blend-modes'
import { ChoiceRow } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { MatteRow } from './MatteRow'

/** How a clip mixes with what lies below it, as a list to choose from. */
const BLEND_MODES = Object.entries(MODES).map(([value, { label, group }]) => ({
  value,
  label,
  group,
}))

export function BlendSection() {
  const { clip, changeProps } = useClip()
  const mode = blendModeOf(clip.blendMode)
  return (
    <FixedSection
      title="Mischen"
      icon="layers"
      hasChanges={mode !== 'normal'}
      onReset={() => changeProps({ blendMode: 'normal' })}
    >
      <ChoiceRow
        label="Mischmodus"
        className="h-7! w-44"
        width="w-52"
        value={mode}
        options={BLEND_MODES}
        onChange={(blendMode) => changeProps({ blendMode })}
      />
      <MatteRow />
    </FixedSection>
  )
}
