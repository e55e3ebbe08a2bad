import { numberOr } from '@/common/basics'
import { ChoiceRow, type DropdownOption, LabeledRow, SegmentedControl } from '@/ui/shell/kit'
import { ColorRow } from '../ColorRow'
import { CheckRow } from './fields'
import { ResettableSlider } from './PropertySlider'

interface NumberOptions {
  min?: number
  max?: number
  step?: number
  unit?: string
  /** Where it begins, and what it is reset to. */
  initial?: number
}

/**
 * Rows that show and change what a record keeps, percent unless `unit` says else. They are no components of their own, so
 * that the inspector's search reads their labels.
 */
export function rowsOf<Values extends object>(values: Values, change: (patch: Partial<Values>) => void) {
  type Name = keyof Values & string
  const set = (name: Name) => (value: unknown) => change({ [name]: value } as Partial<Values>)
  return {
    slider: (name: Name, label: string, options: NumberOptions = {}) => {
      const { initial = 0, ...range } = options
      return (
        <ResettableSlider
          key={name}
          label={label}
          min={0}
          max={100}
          unit="%"
          {...range}
          value={numberOr(values[name], initial)}
          defaultValue={initial}
          onChange={set(name)}
        />
      )
    },
    check: (name: Name, label: string, initial = false) => (
      <CheckRow key={name} label={label} checked={Boolean(values[name] ?? initial)} onChange={set(name)} />
    ),
    choice: (
      name: Name,
      label: string,
      options: readonly DropdownOption[],
      initial: string,
      look?: { fullWidth?: boolean; className?: string },
    ) => (
      <ChoiceRow
        key={name}
        {...look}
        label={label}
        value={String(values[name] || initial)}
        options={options}
        onChange={set(name)}
      />
    ),
    /** A choice of few, all of them in sight. */
    segments: (
      name: Name,
      label: string,
      options: readonly { value: string; label: string; title?: string; disabled?: boolean }[],
    ) => (
      <LabeledRow key={name} label={label}>
        <SegmentedControl
          ariaLabel={label}
          value={String(values[name])}
          options={options}
          onChange={set(name)}
        />
      </LabeledRow>
    ),
    color: (name: Name, label: string, initial = '') => (
      <ColorRow key={name} label={label} color={String(values[name] ?? initial)} onChange={set(name)} />
    ),
  }
}
