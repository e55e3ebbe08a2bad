/*
 * Controls for choosing that keep no choice of their own: each draws what its owner passes and
 * hands the wanted value back, so nothing changes on screen until the owner passes the new one.
 * `choicesOf` makes a list of the shape that `SegmentedControl` takes as options, and `toggled`
 * works out the next set for owners that allow several. `LabeledRow` only arranges a label and
 * whatever control it is given.
 */
import { type KeyboardEvent, type ReactNode, useId } from 'react'
import { PlainButton } from '../buttons'
import { cx } from '../classes'
import { consume } from '../events'

/** What can be chosen, from its labels by their values. */
export const choicesOf = <Value extends string>(labels: Readonly<Record<Value, string>>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label })) as { value: Value; label: string }[]

/** What is chosen after a click on one of several: without it if it was chosen, else with it. */
export function toggled<Entry>(chosen: ReadonlySet<Entry>, entry: Entry): ReadonlySet<Entry> {
  // A copy: the owner's set stays as it was, and a state setter gets a new object, without which
  // React would skip the render.
  const next = new Set(chosen)
  // `delete` says whether the entry was there: from a and b, toggling a leaves b; toggling it
  // again finds nothing to delete and adds it.
  if (!next.delete(entry)) next.add(entry)
  return next
}

interface ToggleProps {
  label?: ReactNode
  checked: boolean
  onChange: (checked: boolean) => void
  disabled?: boolean
  className?: string
  title?: string
  /**
   * For a switch without a visible label, as the drawn knob holds no text.
   */
  ariaLabel?: string
}

/**
 * The label is inside the button, so a click on it switches too. It is compared with null, so 0
 * still counts as a label.
 */
export const Toggle = ({
  label,
  checked,
  onChange,
  disabled = false,
  className,
  title,
  ariaLabel,
}: ToggleProps) => (
  <PlainButton
    role="switch"
    aria-checked={checked}
    aria-label={ariaLabel}
    title={title}
    disabled={disabled}
    onClick={() => onChange(!checked)}
    className={cx(
      'flex min-h-7 items-center gap-3 rounded text-left text-[13px] disabled:cursor-not-allowed disabled:opacity-40',
      label != null && 'w-full justify-between',
      className,
    )}
  >
    {label != null && <span className="min-w-0">{label}</span>}
    <span
      className={cx(
        'relative h-4 w-7 shrink-0 rounded-full transition-colors',
        checked ? 'bg-accent' : 'bg-text/20',
      )}
    >
      <span
        className={cx(
          'absolute top-0.5 left-0.5 size-3 rounded-full transition-transform',
          checked ? 'translate-x-3 bg-on-accent' : 'bg-text',
        )}
      />
    </span>
  </PlainButton>
)

interface LabeledRowProps {
  label: ReactNode
  control?: ReactNode
  /**
   * The label doesn't wrap the control, so only this id ties them together for clicks and screen
   * readers.
   */
  htmlFor?: string
  className?: string
  children?: ReactNode
}

/**
 * `children` appear only where `control` is null or undefined.
 */
export const LabeledRow = ({ label, control, htmlFor, className, children }: LabeledRowProps) => (
  // A control that would cut the label off stands below it.
  <div className={cx('flex min-h-8 flex-wrap items-center justify-between gap-x-3 gap-y-1', className)}>
    <label
      htmlFor={htmlFor}
      title={typeof label === 'string' ? label : undefined}
      className="min-w-0 truncate text-xs text-muted"
    >
      {label}
    </label>
    <div className="ml-auto flex max-w-full shrink-0 items-center gap-1">{control ?? children}</div>
  </div>
)

interface SegmentedControlProps<Value extends string | number | boolean> {
  value: Value
  /**
   * Values should differ: of two equal ones only the first is ever marked as chosen.
   */
  options: readonly { value: Value; label: ReactNode; title?: string; disabled?: boolean }[]
  onChange: (value: Value) => void
  disabled?: boolean
  className?: string
  ariaLabel?: string
}

const STEPS: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }

/**
 * The group is one stop for the Tab key: only the chosen option has `tabIndex` 0, or the first
 * when none is chosen. Arrow keys move on from there and choose at once.
 */
export function SegmentedControl<Value extends string | number | boolean>(
  props: SegmentedControlProps<Value>,
) {
  const { value, options, onChange, disabled = false, className, ariaLabel } = props
  const group = useId()
  // -1 when no option has the value; then none is marked.
  const current = options.findIndex((option) => option.value === value)
  const onKeyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    const step = STEPS[event.key]
    // Other keys go on to whoever listens outside. Without options the remainder below would be
    // NaN.
    if (!step || options.length === 0 || event.defaultPrevented) return
    consume(event)
    const from = Math.max(current, 0)
    let next = from
    // Goes round at both ends and passes over disabled options. Adding the length keeps the index
    // from going negative: with three options, left from 0 gives (0 - 1 + 3) % 3 = 2. Coming back
    // to `from` ends the loop even if all the others are disabled.
    do next = (next + step + options.length) % options.length
    while (options[next]!.disabled && next !== from)
    onChange(options[next]!.value)
    // The radios stand in the order of `options`, so the same index finds the button. Focus has to
    // be moved by hand, or the next arrow key would come from the button left behind.
    event.currentTarget.querySelectorAll<HTMLElement>('[role="radio"]')[next]?.focus()
  }
  return (
    <div
      role="radiogroup"
      aria-label={ariaLabel}
      aria-disabled={disabled || undefined}
      onKeyDown={onKeyDown}
      className={cx('inline-flex h-8 rounded-lg bg-text/6 p-0.5', disabled && 'opacity-40', className)}
    >
      {options.map((option, index) => (
        <PlainButton
          key={`${group}${index}`}
          role="radio"
          aria-checked={index === current}
          tabIndex={index === Math.max(current, 0) ? 0 : -1}
          title={option.title}
          disabled={disabled || option.disabled}
          onClick={() => onChange(option.value)}
          className={cx(
            // Wide as its text: equal shares would cut the longest one.
            'inline-flex min-w-0 flex-auto items-center justify-center gap-1.5 rounded-md px-3 text-xs whitespace-nowrap transition-colors',
            index === current
              ? 'bg-text/14 font-medium text-text'
              : 'text-muted not-disabled:hover:text-text',
            option.disabled && 'opacity-40',
          )}
        >
          {option.label}
        </PlainButton>
      ))}
    </div>
  )
}
