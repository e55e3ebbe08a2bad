/*
 * Puts an editable number into the value slot of a slider. Both get the same value and onChange,
 * so the caller cannot tell which was used.
 */
import type { ComponentProps } from 'react'
import { InlineNumberField } from './InlineNumberField'
import { Slider } from './Slider'

interface NumberSliderProps extends Omit<ComponentProps<typeof Slider>, 'label' | 'valueSlot'> {
  label: string
  unit?: string
}

/** A slider with its value beside it, which can also be typed. */
export function NumberSlider({ unit, ...slider }: NumberSliderProps) {
  // These defaults bound the number field, which has no limits without them.
  const { label, value, min = 0, max = 100, step, disabled, onChange } = slider
  return (
    <Slider
      {...slider}
      valueSlot={
        <InlineNumberField
          ariaLabel={`${label}: Wert`}
          {...{ value, unit, min, max, step, disabled, onChange }}
        />
      }
    />
  )
}
