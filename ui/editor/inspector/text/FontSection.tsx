import { type ClipProps, TEXT_LOOK } from '@/common/project'
import { isFittedText, normalizeFontWeight } from '@/common/text'
import { FixedSection, FontPicker } from '@/ui/editor/kit'
import { namedWeights, snapFontWeight, weightsOfFont } from '@/ui/shell/fonts'
import { choicesOf, Icon, IconButton, LabeledRow, SegmentedControl, SelectField } from '@/ui/shell/kit'
import { useClip } from '../panel/ClipContext'
import { useTextProps } from './TextProps'

const ALIGNMENTS = [
  { value: 'left', title: 'Linksbündig', icon: 'format_align_left' },
  { value: 'center', title: 'Zentriert', icon: 'format_align_center' },
  { value: 'right', title: 'Rechtsbündig', icon: 'format_align_right' },
  { value: 'justify', title: 'Blocksatz', icon: 'format_align_justify' },
]

const CASES = choicesOf(TEXT_LOOK.textTransform.choices)

const STYLES = [
  { property: 'fontStyle', value: 'italic', off: 'normal', title: 'Kursiv', icon: 'format_italic' },
  {
    property: 'textDecoration',
    value: 'underline',
    off: 'none',
    title: 'Unterstrichen',
    icon: 'format_underlined',
  },
  {
    property: 'textDecoration',
    value: 'line-through',
    off: 'none',
    title: 'Durchgestrichen',
    icon: 'strikethrough_s',
  },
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
        {STYLES.map(({ property, value, off, title, icon }) => (
          <IconButton
            key={value}
            icon={icon}
            title={title}
            active={props[property] === value}
            aria-pressed={props[property] === value}
            onClick={() => change({ [property]: props[property] === value ? off : value })}
          />
        ))}
      </div>
      {slider('fontSize')}
      <LabeledRow label="Ausrichtung">
        <SegmentedControl
          ariaLabel="Ausrichtung"
          value={String(props.textAlign || (isParagraph ? 'left' : 'center'))}
          options={ALIGNMENTS.map(({ value, title, icon }) => ({
            value,
            title,
            label: <Icon name={icon} size={16} />,
          }))}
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
