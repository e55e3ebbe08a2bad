import { type ClipProps, TEXT_LOOK } from '@/common/project'
import { isFittedText, normalizeFontWeight } from '@/common/text'
import { FixedSection, FontPicker } from '@/ui/editor/kit'
import { namedWeights, snapFontWeight, weightsOfFont } from '@/ui/shell/fonts'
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

const weightOf = ({ fontWeight }: ClipProps) => normalizeFontWeight(fontWeight || 'bold', 700)

export function FontSection() {
  const { editClipProperties } = useClip()
  const { props, change, rows, slider } = useTextProps()
  const weight = weightOf(props)
  const isParagraph = Boolean(props.textBoxWidth) && !isFittedText(props)
  return (
    <FixedSection title="Schrift" icon="type">
      <FontPicker
        value={props.fontFamily}
        // A font without that weight would be thickened by the page.
        onPick={(fontFamily) =>
          editClipProperties(({ props = {} }) => ({
            fontWeight: snapFontWeight(fontFamily, weightOf(props)),
            fontFamily,
          }))
        }
      />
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
            active={props[property] === value}
            aria-pressed={props[property] === value}
            onClick={() => change({ [property]: props[property] === value ? initial : value })}
          />
        ))}
      </div>
      {slider('fontSize')}
      <LabeledRow label="Ausrichtung">
        <SegmentedControl
          ariaLabel="Ausrichtung"
          value={String(props.textAlign || (isParagraph ? 'left' : 'center'))}
          options={ALIGNMENTS}
          onChange={(textAlign) => change({ textAlign })}
          className="[&_button]:px-2"
        />
      </LabeledRow>
      {slider('lineHeight')}
      {slider('letterSpacing')}
      {rows.choice('textTransform', 'Schreibweise', CASES, 'none')}
    </FixedSection>
  )
}
