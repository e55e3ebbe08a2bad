import { FixedSection } from '@/ui/editor/kit'
import { blendModeOf } from '@/ui/render/blend-modes'
import { ChoiceRow } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { BLEND_MODES } from './blendModes'
import { MatteRow } from './MatteRow'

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
