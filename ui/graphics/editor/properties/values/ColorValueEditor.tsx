/*
 * Edits a colour as text or with the browser's own picker, which is a hidden input opened by a
 * click on the swatch. Changes from the picker share the key of one transaction, which ends on
 * blur or at the next press of a pointer or key elsewhere.
 */
import { useEffect, useRef } from 'react'
import { ColorSwatchRow, HEX6_PATTERN } from '@/ui/editor/kit'
import { listen } from '@/ui/shell/kit'
import { useGestureTransaction } from '../../editing'
import { editKey } from './editKey'
import type { EditorProps } from './types'

interface ColorValueEditorProps extends Omit<EditorProps, 'property'> {
  value: string
  /** Several targets with different colours. */
  mixed?: boolean
}

/** Everything that is tried out in one opening of the colour picker is one step. */
export function ColorValueEditor({ value, name, set, locked, mixed = false }: ColorValueEditorProps) {
  const chooser = useRef<HTMLInputElement>(null)
  // The first change from the picker begins the transaction, and later ones reuse its key.
  const transaction = useGestureTransaction()
  useEffect(() => {
    const end = (event: Event) => {
      // Events of the picker's own input must not end it, or one opening would fall into several
      // steps.
      if (event.target !== chooser.current) transaction.end()
    }
    return listen(window, { pointerdown: end, keydown: end }, true)
  }, [transaction])
  return (
    <fieldset disabled={locked} className="min-w-0 flex-1 disabled:opacity-40">
      <ColorSwatchRow
        label={name}
        color={mixed ? '—' : value}
        onColorChange={(hex) => set(hex, editKey('color'))}
        onSwatchClick={() => {
          // Ends first, so that opening the picker again starts a new step.
          transaction.end()
          chooser.current?.click()
        }}
      >
        <input
          ref={chooser}
          type="color"
          tabIndex={-1}
          aria-hidden="true"
          value={HEX6_PATTERN.test(value) ? value : '#ffffff'}
          onChange={(event) => set(event.target.value, transaction.key ?? transaction.begin('picker').key)}
          onBlur={transaction.end}
          className="pointer-events-none absolute right-24 bottom-0 size-0 opacity-0"
        />
      </ColorSwatchRow>
    </fieldset>
  )
}
