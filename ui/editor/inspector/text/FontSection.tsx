import { type ClipProps, TEXT_LOOK } from '@/common/project'
import { drawnWeight, isFittedText } from '@/common/text'
import { FixedSection, FontPicker } from '@/ui/editor/kit'
import { namedWeights, weightsOfFont } from '@/ui/shell/fonts'
import { choicesOf, Icon, IconButton, LabeledRow, SegmentedControl, SelectField } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { useTextProps } from './TextProps'

const ALIGNMENTS = Object.entries(TEXT_LOOK.textAlign.choices).map(([value, title]) => ({
  value,
  title,
  label: <Icon name={`format_align_${value}`} size={16} />,
}))

const CASES = choicesOf(TEXT_LOOK.textTransform.choices)

const STYLES = [
  { ...TEXT_LOOK.fontStyle, property: 'fontStyle', value: 'italic', icon: 'format_italic' },
  { ...TEXT_LOOK.textDecoration, property: 'textDecoration', value: 'underline', icon: 'format_underlined' },
  { ...TEXT_LOOK.textDecoration, property: 'textDecoration', value: 'line-through', icon: 'strikethrough_s' },
]

const alignmentOf = (props: ClipProps = {}) =>
  String(props.textAlign || (props.textBoxWidth && !isFittedText(props) ? 'left' : 'center'))

export function FontSection() {
  const { props, change, rows, slider } = useTextProps()
  const { meant } = useClip()
  const weight = drawnWeight(props)
  return (
    <FixedSection title="Schrift" icon="type">
      <FontPicker value={props.fontFamily} onPick={(fontFamily) => change({ fontFamily })} />
      <div className="flex items-center gap-1">
        <SelectField
          title="Schriftstärke"
          value={weight}
          options={namedWeights([...weightsOfFont(props.fontFamily || 'Inter'), weight])}
          onChange={({ target }) => change({ fontWeight: Number(target.value) })}
        />
        {STYLES.map(({ property, value, initial, choices, icon }) => (
          <IconButton
            key={value}
            icon={icon}
            title={choices[value as keyof typeof choices]}
            pressed={props[property] === value}
            onClick={() => change({ [property]: props[property] === value ? initial : value })}
          />
        ))}
      </div>
      {slider('fontSize')}
      <LabeledRow label="Ausrichtung">
        <SegmentedControl
          ariaLabel="Ausrichtung"
          value={alignmentOf(props)}
          options={ALIGNMENTS}
          onChange={(textAlign) =>
            meant().every((one) => alignmentOf(one.props) === textAlign) || change({ textAlign })
          }
          className="[&_button]:px-2"
        />
      </LabeledRow>
      {slider('lineHeight')}
      {slider('letterSpacing')}
      {rows.choice('textTransform', 'Schreibweise', CASES, 'none')}
    </FixedSection>
  )
}
