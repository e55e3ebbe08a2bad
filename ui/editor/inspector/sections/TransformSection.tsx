/*
 * Shows where a clip sits and how opaque it is. Position has a row of its own, while the other
 * properties of the 'place' and 'opacity' groups get one generic row each. Values are read from
 * the clip context at the playhead time, and edits go back through that same context. Once posX or
 * posY has keyframes, a check for turning along the path appears below the rows.
 */
import { clipPropertiesOf } from '@/common/project'
import { FixedSection, keyframesInClip, PositionFields, rowsOf } from '@/ui/editor/kit'
import { useStoredChoice } from '@/ui/shell/kit'
import { useClip, useClipTime, valueAtPlayhead } from '../panel/ClipContext'
import { ClipPropertyRow } from '../panel/PropertyRow'

const AXES = [{ value: 'linked' }, { value: 'separate' }]

function PositionRow() {
  const { clip, editClipProperty, toggleKeyframeAtPlayhead, openExpressionEditor } = useClip()
  const time = useClipTime()
  // The hook hands back an entry of AXES rather than a bare string, hence the nested
  // destructuring.
  const [{ value: axes }, setAxes] = useStoredChoice('zq_position_axes', AXES)
  const separate = axes === 'separate'
  return (
    <PositionFields
      separate={separate}
      onToggleSeparate={() => setAxes(separate ? 'linked' : 'separate')}
      x={valueAtPlayhead(clip, 'posX', time, 0)}
      y={valueAtPlayhead(clip, 'posY', time, 0)}
      unit=" px"
      keyframes={keyframesInClip(clip)}
      currentTime={time}
      onChangeX={(x) => editClipProperty('posX', x)}
      onChangeY={(y) => editClipProperty('posY', y)}
      onAddKeyframe={toggleKeyframeAtPlayhead}
      clipId={clip.id}
      expressions={clip.props?.expressions}
      onOpenExpressionEditor={openExpressionEditor}
    />
  )
}

/**
 * PositionRow draws both axes together, so without this filter posX and posY would each show up a
 * second time.
 */
const ROWS = clipPropertiesOf('place', 'opacity').filter((name) => name !== 'posX' && name !== 'posY')

/** Where a clip stands in the picture, and how much of it shows through. */
export function TransformSection() {
  const { clip, changeProps } = useClip()
  return (
    <FixedSection title="Transform" icon="open_with">
      <PositionRow />
      {ROWS.map((name) => (
        <ClipPropertyRow key={name} property={name} scaleType={name === 'scale' ? 'log' : undefined} />
      ))}
      {(clip.keyframes?.posX || clip.keyframes?.posY) &&
        rowsOf(clip.props ?? {}, changeProps).check('autoOrient', 'Entlang des Wegs drehen')}
    </FixedSection>
  )
}
