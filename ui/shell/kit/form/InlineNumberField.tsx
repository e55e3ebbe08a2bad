import { createContext, type KeyboardEvent, useContext, useEffect, useRef, useState } from 'react'
import type { Gesture } from '@/common/editing'
import { PlainButton } from '../buttons'
import { cx } from '../classes'
import { leaveBeforePress } from './leaveBeforePress'
import { type NumberFormat, shownNumber, typedNumber } from './numberText'

const STOPS = 'a[href], button, input, select, textarea, [tabindex]'

/** The number that the Tab key leads to from a field: also where bars that are one stop leave it out. */
function nextNumber(field: HTMLElement, step: 1 | -1): HTMLElement | null {
  const all = [...document.querySelectorAll<HTMLElement>(STOPS)]
  for (let at = all.indexOf(field) + step; all[at]; at += step) {
    const element = all[at]!
    if (element.matches(':disabled') || !element.checkVisibility({ visibilityProperty: true })) continue
    if (element.matches('[data-number]')) return element
    if (element.tabIndex >= 0) return null
  }
  return null
}

/** Begins one step of undo for what arrows try out in a field: Escape gives each of several targets its own back. */
export const TrialContext = createContext<((label?: string) => Gesture) | null>(null)

interface InlineNumberFieldProps extends Partial<NumberFormat> {
  value: number | null | undefined
  unit?: string
  onChange: (value: number) => void
  className?: string
  editClassName?: string
  title?: string
  disabled?: boolean
  /** Stands in place of 0. */
  zeroLabel?: string
  /** Several targets with different values. */
  mixed?: boolean
  ariaLabel?: string
  /** Written as sums of money are. */
  comma?: boolean
}

/** A number that reads as text and becomes a field on a click. */
export function InlineNumberField(props: InlineNumberFieldProps) {
  const { value, unit = '', onChange, title = 'Klicken zum Bearbeiten', disabled, mixed } = props
  const format: NumberFormat = {
    min: props.min ?? Number.NEGATIVE_INFINITY,
    max: props.max ?? Number.POSITIVE_INFINITY,
    step: props.step ?? 1,
    decimals: props.decimals,
    pad: props.pad,
  }
  const [text, setText] = useState<string | null>(null)
  /** Null once the field was left. Who only looked at the number means nothing by that, nor by Enter. */
  const isTyped = useRef<boolean | null>(null)
  const begin = useContext(TrialContext)
  /** What the field started from and what the arrows made of it, once they did. */
  const stepped = useRef<{ from: typeof value; to: number; trial?: Gesture } | null>(null)
  useEffect(() => () => stepped.current?.trial?.end(), [])
  const returnFocus = useRef(false)
  const number = shownNumber(value, format)
  const written = (text: string) => (props.comma ? text.replace('.', ',') : text)
  const shown = written(number)

  /** Without a key it was left or saved. */
  const end = (key?: string, goesOn = false) => {
    if (isTyped.current === null) return
    const isMeant = isTyped.current && key !== 'Escape'
    isTyped.current = goesOn ? false : null
    if (!goesOn) setText(null)
    const last = stepped.current
    stepped.current = null
    const next = isMeant && text !== null ? typedNumber(text, format) : null
    if (next !== null && next !== last?.to) onChange(next)
    if (key === 'Escape' && typeof last?.from === 'number') onChange(last.from)
    last?.trial?.[key === 'Escape' ? 'cancel' : 'end']()
  }

  /** An arrow changes the number at once, so that one sees what it does. */
  const stepBy = (steps: number) => {
    const start = text === null ? null : typedNumber(text, format)
    const next = typedNumber(
      String((start ?? value ?? 0) + steps * (format.step > 0 ? format.step : 1)),
      format,
    )
    if (next === null || next === start) return
    stepped.current ??= { from: mixed ? null : value, to: next, trial: begin?.() }
    stepped.current.to = next
    setText(written(shownNumber(next, format)))
    onChange(next)
  }

  if (text === null)
    return (
      <PlainButton
        ref={(button) => {
          if (returnFocus.current) button?.focus()
          returnFocus.current = false
        }}
        title={disabled ? undefined : title}
        aria-label={props.ariaLabel}
        disabled={disabled}
        data-number
        onClick={() => {
          isTyped.current = false
          setText(mixed ? '' : shown)
        }}
        className={cx(
          'rounded px-1 text-right text-xs tabular-nums whitespace-nowrap text-text disabled:opacity-40',
          'not-disabled:cursor-text not-disabled:hover:bg-text/8',
          props.className,
        )}
      >
        {mixed ? '—' : Number(number) === 0 && props.zeroLabel ? props.zeroLabel : `${shown}${unit}`}
      </PlainButton>
    )

  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    // The keys belong to the field, not to the dialog or the editor around it.
    event.stopPropagation()
    if (event.key === 'ArrowUp' || event.key === 'ArrowDown') {
      event.preventDefault()
      stepBy((event.key === 'ArrowUp' ? 1 : -1) * (event.shiftKey ? 10 : 1))
      return
    }
    const next = event.key === 'Tab' && nextNumber(event.currentTarget, event.shiftKey ? -1 : 1)
    if (next) {
      event.preventDefault()
      end()
      next.click()
    }
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    // The rest of this key press would click the button that takes the focus.
    event.preventDefault()
    returnFocus.current = true
    end(event.key)
  }
  return (
    <input
      ref={leaveBeforePress}
      autoFocus
      type="text"
      inputMode="decimal"
      aria-label={props.ariaLabel ?? title}
      value={text}
      onFocus={(event) => event.target.select()}
      onChange={(event) => {
        isTyped.current = true
        setText(event.target.value)
      }}
      onBlur={({ target }) => end(undefined, document.activeElement === target)}
      onKeyDown={onKeyDown}
      className={cx(
        'w-14 rounded border border-accent bg-surface px-1 text-right text-xs tabular-nums outline-none',
        props.editClassName,
      )}
    />
  )
}
