/*
 * Edits the look of the captions: size, words per line, position and colour. The fields show the
 * defaults overlaid with the user's choices, but the brief stores the choices alone. That
 * difference lets a style from other footage fill whatever was left untouched.
 */
import type { ReactNode } from 'react'
import { CAPTION_DEFAULTS, CAPTION_POSITIONS, type SubtitleStyle } from '@/common/captions'
import { ColorRow } from '@/ui/editor/kit'
import { ChoiceRow, InlineNumberField, Slider } from '@/ui/shell/kit'
import { CHOICE_CLASS, type RowProps } from './rows'

/**
 * The ids are widened to string to serve as plain values of the choice row.
 */
const POSITIONS = CAPTION_POSITIONS.map(({ id, label }) => ({ value: id as string, label }))

interface AmountProps {
  label: string
  min: number
  max: number
  value: number
  disabled: boolean
  onChange: (value: number) => void
}

/**
 * The slider's value is held within its range while the field shows the real one: a font size of
 * 120 puts the slider at 96 and still reads 120.
 */
const Amount = ({ label, min, max, value, disabled, onChange }: AmountProps): ReactNode => (
  <Slider
    layout="inline"
    {...{ label, min, max, disabled, onChange }}
    value={Math.min(max, Math.max(min, value))}
    valueSlot={
      <InlineNumberField min={1} step={1} ariaLabel={`${label}: Wert`} {...{ value, disabled, onChange }} />
    }
  />
)

/** How the film's captions look; what nobody has chosen here is as in the footage that comes along. */
export function SubtitleStyleRows({ brief, onChange, disabled }: RowProps) {
  // For display only. Writing this merged object back would turn every default into a choice of
  // the user.
  const style = { ...CAPTION_DEFAULTS, ...brief.subtitleStyle }
  // Adds to the choices made so far. The position row also sends an empty at, so that an exact
  // spot from the footage does not win over the chosen position.
  const change = (part: SubtitleStyle) => onChange({ subtitleStyle: { ...brief.subtitleStyle, ...part } })
  return (
    <details>
      <summary className="h-8 cursor-pointer text-muted text-xs leading-8 hover:text-text">
        Untertitel-Stil
      </summary>
      <div className="pl-5">
        <Amount
          label="Schriftgröße"
          min={16}
          max={96}
          value={style.fontSize}
          disabled={disabled}
          onChange={(fontSize) => change({ fontSize })}
        />
        <Amount
          label="Wörter/Zeile"
          min={3}
          max={10}
          value={style.wordsPerLine}
          disabled={disabled}
          onChange={(wordsPerLine) => change({ wordsPerLine })}
        />
        <ChoiceRow
          label="Position"
          className={CHOICE_CLASS}
          disabled={disabled}
          value={style.position}
          options={POSITIONS}
          onChange={(position) => change({ position, at: null })}
        />
        <fieldset disabled={disabled}>
          <ColorRow label="Textfarbe" color={style.color} onChange={(color) => change({ color })} />
        </fieldset>
      </div>
    </details>
  )
}
