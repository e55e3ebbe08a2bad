/*
 * Lays out the rows of a settings dialog, with a label and optional description on the left and
 * the control on the right. The toggle, select and slider rows keep no state of their own: `value`
 * comes in, `onChange` goes out, and the caller has to pass the new value back. They take out what
 * the control needs and spread the rest into `SettingRow`, and the label also names the control
 * for screen readers.
 */
import type { ReactNode } from 'react'
import { Icon, InlineNumberField, SelectField, Slider, Toggle } from '@/ui/shell/kit'

interface SettingRowProps {
  label: string
  description?: string
  /**
   * The controls, side by side; they keep their width while a long label or description gives way.
   */
  children?: ReactNode
}

export function SettingRow({ label, description, children }: SettingRowProps) {
  return (
    <div className="flex min-h-14 items-center justify-between gap-6 border-b border-line py-2.5 last:border-0">
      <span className="flex min-w-0 flex-col">
        <span className="text-[13px]">{label}</span>
        {description && <span className="text-xs text-muted">{description}</span>}
      </span>
      <div className="flex shrink-0 items-center gap-2">{children}</div>
    </div>
  )
}

/**
 * `Value` ties what is shown to what `onChange` reports, so a toggle row can't hand back a string.
 */
interface ValueRowProps<Value> {
  label: string
  description?: string
  value: Value
  onChange: (value: Value) => void
}

export const ToggleSettingRow = ({ value, onChange, ...row }: ValueRowProps<boolean>) => (
  <SettingRow {...row}>
    <Toggle checked={value} onChange={onChange} ariaLabel={row.label} />
  </SettingRow>
)

/**
 * A select reports text, so a caller that keeps a number converts it both ways.
 */
export const SelectSettingRow = ({
  value,
  options,
  onChange,
  ...row
}: ValueRowProps<string> & { options: readonly { value: string; label: string }[] }) => (
  <SettingRow {...row}>
    <SelectField
      fullWidth={false}
      aria-label={row.label}
      value={value}
      options={options}
      onChange={({ target }) => onChange(target.value)}
      className="w-44"
    />
  </SettingRow>
)

interface SliderSettingRowProps extends ValueRowProps<number> {
  min: number
  max: number
  step?: number
  unit?: string
}

export function SliderSettingRow({ value, min, max, step, unit, onChange, ...row }: SliderSettingRowProps) {
  // Slider and number field get the same value, range and `onChange`, so neither can allow what
  // the other doesn't.
  const number = { value, min, max, step, onChange }
  return (
    <SettingRow {...row}>
      <div className="w-56">
        <Slider ariaLabel={row.label} {...number} valueSlot={<InlineNumberField {...number} unit={unit} />} />
      </div>
    </SettingRow>
  )
}

export interface Outcome {
  ok: boolean
  text: string
}

/**
 * A failure is an `alert`, which screen readers announce at once; a success waits its turn as
 * `status`. The text can be selected, so that an error can be copied.
 */
export const OutcomeNote = ({ ok, text }: Outcome) => (
  <span role={ok ? 'status' : 'alert'} className="flex items-start gap-1.5 text-xs select-text">
    <Icon name={ok ? 'check_circle' : 'error'} size={16} className={ok ? 'text-success' : 'text-error'} />
    {text}
  </span>
)

export const SectionTitle = ({ children }: { children: ReactNode }) => (
  <h4 className="mt-6 mb-1 text-xs font-semibold text-muted first:mt-0">{children}</h4>
)
