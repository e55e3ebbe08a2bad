/*
 * Shows one number field for each part of a value and writes the whole value back when one part
 * changes.
 */
import type { ValueFieldSpec } from '@/common/graphics'
import { InlineNumberField } from '@/ui/shell/kit'
import type { EditorProps } from './types'
import { useVisitKey } from './useVisitKey'

interface NumberValueEditorProps extends Omit<EditorProps, 'property'> {
  value: number | readonly number[]
  field: ValueFieldSpec
}

const AXES = ['X', 'Y', 'Z']

export function NumberValueEditor({ value, name, set, locked, field }: NumberValueEditorProps) {
  const parts = typeof value === 'number' ? [value] : value
  // One key maker serves all the parts, so they share its visits.
  const keyOfVisit = useVisitKey('value')
  return (
    <span className="flex shrink-0 items-center gap-1">
      {parts.map((part, dim) => (
        <InlineNumberField
          key={dim}
          {...field}
          value={part}
          disabled={locked}
          ariaLabel={parts.length > 1 ? `${name} ${AXES[dim] ?? dim + 1}` : name}
          onChange={(next) => {
            // A list also reports the part that changed: 35 typed as Y of [10, 20] sets [10, 35]
            // with `dim` 1 and `dimValue` 35. `with` makes a copy, so the shown list isn't
            // altered.
            if (typeof value === 'number') set(next, keyOfVisit())
            else set(value.with(dim, next), keyOfVisit(), { dim, dimValue: next })
          }}
        />
      ))}
    </span>
  )
}
