/*
 * Edits how single words of a text look: fixed ranges of words with their own colour, weight, size
 * and slant, and the word being spoken. Both parts read the clip from the context and write whole
 * values back through changeProps, the ranges as `wordStyles` and the spoken word as `wordActive`.
 * No edit is held here, so each row shows what the clip has now.
 */
import type { ActiveWord, WordStyle } from '@/common/text'
import { ColorInput, FixedSection } from '@/ui/editor/kit'
import {
  ChoiceRow,
  cx,
  InlineNumberField,
  LabeledRow,
  PlainButton,
  SmallButton,
  SmallIconButton,
  Toggle,
} from '@/ui/shell/kit'
import { useClip, useLast } from '../panel/ClipContext'
import { AnimatorNote, hasAnimator } from './TextProps'
import { TimesField } from './TimesField'
import { rangeMoved, SPOKEN_COLOR, scaled, spokenSwitched, spokenTimes, wordsOf } from './wordEdits'

const WEIGHTS = [100, 200, 300, 400, 500, 600, 700]

/**
 * A missing or null `wordActive` means off, and then only the switch is shown.
 */
function SpokenWordRows() {
  const { clip, changeProps } = useClip()
  const active = clip.props?.wordActive as ActiveWord | null | undefined
  const last = useLast('spoken word', active)
  // Replaces the whole object, so callers spread the current one to keep its other fields.
  const change = (next: ActiveWord) => changeProps({ wordActive: next })
  // The empty choice takes `restWeight` out altogether instead of storing a blank, while "300" is
  // stored as the number 300. `active` can't be missing here, as the row exists only while it is
  // set.
  const chooseWeight = (weight: string) => {
    const { restWeight: _, ...rest } = active!
    change(weight ? { ...rest, restWeight: Number(weight) } : rest)
  }
  // If the list of times is emptied, the times from spokenTimes take its place, so clearing the
  // field doesn't switch the colouring off.
  return (
    <>
      <LabeledRow label="Gesprochenes Wort">
        {active && (
          <ColorInput
            label="Farbe des gesprochenen Worts"
            color={active.color}
            fallback={SPOKEN_COLOR}
            onChange={(color) => change({ ...active, color })}
          />
        )}
        <Toggle
          ariaLabel="Gesprochenes Wort färben"
          checked={Boolean(active)}
          onChange={(isOn) => changeProps(spokenSwitched(clip, isOn, last))}
        />
      </LabeledRow>
      {active && (
        <>
          <ChoiceRow
            label="Andere Zeilen"
            title="Schriftstärke der anderen Zeilen"
            value={Number(active.restWeight) > 0 ? String(active.restWeight) : ''}
            options={[
              { value: '', label: 'wie die gesprochene Zeile' },
              ...WEIGHTS.map((weight) => ({ value: String(weight), label: String(weight) })),
            ]}
            onChange={chooseWeight}
          />
          <TimesField
            times={active.times}
            title="Sekunden ab Clipbeginn, eine pro Wort: ab dann ist das Wort gefärbt"
            onCommit={(times) => change({ ...active, times: times.length ? times : spokenTimes(clip) })}
          />
        </>
      )}
    </>
  )
}

/**
 * Word positions in `range` count from 0 and include both ends. `words` is the highest number the
 * two fields accept.
 */
interface RangeRowProps {
  range: WordStyle
  words: number
  onChange: (range: WordStyle) => void
  onRemove: () => void
}

function RangeRow({ range, words, onChange, onRemove }: RangeRowProps) {
  // A range without an end covers just its first word, and one without a scale is shown as 100 %.
  const { from = 0, to = from, scale = 1 } = range
  // These copies lack one key each. Switching bold or italic off hands them on, so the key
  // disappears and no "normal" value is stored.
  const { fontWeight, ...inUsualWeight } = range
  const { fontStyle, ...upright } = range
  // Weights come as words or numbers: 'bold' and 800 light the button, 400 doesn't. A missing
  // weight becomes NaN, which fails the comparison.
  const isBold = fontWeight === 'bold' || Number(fontWeight) >= 600
  const isItalic = fontStyle === 'italic'
  // People count from 1, the data from 0. Typing 3 as the last word passes 2 to rangeMoved, which
  // gets the end that was changed.
  const word = (label: string, end: 'from' | 'to', value: number) => (
    <InlineNumberField
      ariaLabel={label}
      min={1}
      max={words}
      value={value + 1}
      onChange={(next) => onChange(rangeMoved(range, end, next - 1))}
    />
  )
  // `next` is the finished range that a click will store, so the button itself needn't know which
  // property it switches.
  const letter = (text: string, title: string, isOn: boolean, next: WordStyle) => (
    <PlainButton
      label={title}
      aria-pressed={isOn}
      onClick={() => onChange(next)}
      className={cx('size-6 rounded text-xs', isOn ? 'bg-accent/18 text-accent' : 'hover:bg-text/8')}
    >
      {text}
    </PlainButton>
  )
  return (
    <div className="flex h-8 items-center gap-1 text-muted text-xs">
      Wort {word('Erstes Wort', 'from', from)} bis {word('Letztes Wort', 'to', to)}
      <span className="flex-1" />
      <ColorInput
        label="Wortfarbe"
        color={range.color}
        fallback="#ffffff"
        onChange={(color) => onChange({ ...range, color })}
      />
      {letter('F', 'Fett', isBold, fontWeight ? inUsualWeight : { ...range, fontWeight: 800 })}
      <InlineNumberField
        ariaLabel="Wortgröße"
        title="Wortgröße: Größe dieser Wörter, % der Schriftgröße"
        unit="%"
        min={1}
        value={Math.round(scale * 100)}
        onChange={(percent) => onChange(scaled(range, percent))}
      />
      {letter('K', 'Kursiv', isItalic, isItalic ? upright : { ...range, fontStyle: 'italic' })}
      <SmallIconButton icon="close" title="Entfernen" onClick={onRemove} />
    </div>
  )
}

const FIRST_COLOR = '#E0162B'

function WordStyleRows() {
  const { clip, changeProps } = useClip()
  const ranges = (clip.props?.wordStyles ?? []) as WordStyle[]
  // An empty list is stored as null, so removing the last range leaves no empty array behind.
  const change = (next: WordStyle[]) => changeProps({ wordStyles: next.length ? next : null })
  // A new range starts on the first word alone. Its colour is red, or white if the text itself has
  // that red, since the range would otherwise not stand out.
  const add = () => {
    const color = clip.props?.color === FIRST_COLOR ? '#ffffff' : FIRST_COLOR
    change([...ranges, { from: 0, to: 0, color }])
  }
  // Ranges have no id, so their place in the list is the key. `with` and `toSpliced` return new
  // arrays and leave the one in the clip untouched.
  return (
    <>
      <LabeledRow label="Wortfarbe">
        <SmallButton onClick={add}>+ Wörter</SmallButton>
      </LabeledRow>
      {ranges.map((range, index) => (
        <RangeRow
          key={index}
          range={range}
          words={wordsOf(clip)}
          onChange={(next) => change(ranges.with(index, next))}
          onRemove={() => change(ranges.toSpliced(index, 1))}
        />
      ))}
    </>
  )
}

/**
 * An animator replaces only the rows for the spoken word. The word ranges stay editable.
 */
export function WordLookSection() {
  const { clip } = useClip()
  return (
    <FixedSection title="Einzelne Wörter" icon="match_word">
      <WordStyleRows />
      {hasAnimator(clip.props ?? {}) ? <AnimatorNote /> : <SpokenWordRows />}
    </FixedSection>
  )
}
