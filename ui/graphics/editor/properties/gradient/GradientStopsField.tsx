/*
 * Shows a gradient value as a small swatch button and opens a popover in which its stops are
 * edited. The value travels as text: it is parsed just for painting the swatch, while the editor
 * gets the text itself and hands changed text back through `set`. The key that comes with each
 * change is passed on as a string, and the start of a gesture goes to the shared gesture
 * transaction.
 */
import { gradientCss, parseGradientStops } from '@/common/graphics'
import { GradientEditor } from '@/ui/editor/kit'
import { PlainButton, PopoverSurface, usePopover } from '@/ui/shell/kit'
import { useGestureTransaction } from '../../editing'
import type { EditorProps } from '../values/types'
import { useShownValue } from '../values/useShownValue'
import { ValueLabel } from '../values/ValueLabel'

/**
 * Painted beneath the gradient as the last background layer, so that stops with less than full
 * opacity show squares through them.
 */
const CHECKERS =
  'repeating-conic-gradient(var(--color-surface-3) 0 25%, var(--color-muted) 0 50%) 0 0 / 8px 8px'

export function GradientStopsField({ property, name, set, locked }: EditorProps) {
  const value = String(useShownValue(property, true))
  const transaction = useGestureTransaction()
  const { popover, trigger } = usePopover({ estimatedHeight: 150 })
  const label = `${name} bearbeiten`
  return (
    <>
      <ValueLabel name={name} />
      <PlainButton
        {...trigger}
        label={label}
        aria-haspopup="dialog"
        disabled={locked}
        className="h-4! w-28 shrink-0 rounded! border border-line disabled:opacity-40"
        style={{ background: `${gradientCss(parseGradientStops(value))}, ${CHECKERS}` }}
      />
      <PopoverSurface popover={popover} role="dialog" label={name} width={280} className="p-2.5">
        <h3 className="mb-2 font-medium text-xs">{name}</h3>
        <GradientEditor
          value={value}
          onChange={(next, key) => set(next, String(key))}
          beginGesture={transaction.begin}
        />
      </PopoverSurface>
    </>
  )
}
