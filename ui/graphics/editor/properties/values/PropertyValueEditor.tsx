/*
 * Picks an editor from the value itself, for rows that don't name one. A text in the form of a
 * six-digit hex colour gets the colour editor, another text a choice or a text field, and numbers
 * or lists of numbers get number fields. All of them write through the same `set`, each with an
 * edit key for its sort of change.
 */
import type { GraphicValue, ValueFieldSpec } from '@/common/graphics'
import { HEX6_PATTERN } from '@/ui/editor/kit'
import { InlineNumberField, SelectField } from '@/ui/shell/kit'
import { defaultFieldSpec, MASK_MODE_OPTIONS } from '../rows'
import { ColorValueEditor } from './ColorValueEditor'
import { CommitTextField } from './CommitTextField'
import { editKey } from './editKey'
import type { EditorProps } from './types'
import { useShownValue } from './useShownValue'
import { useVisitKey } from './useVisitKey'
import { ValueLabel } from './ValueLabel'

interface NumberValueEditorProps extends Omit<EditorProps, 'property'> {
  value: number | readonly number[]
  field: ValueFieldSpec
}

/**
 * Parts beyond the third are named by their number, so a fourth one is read out as 4.
 */
const AXES = ['X', 'Y', 'Z']

function NumberValueEditor({ value, name, set, locked, field }: NumberValueEditorProps) {
  // A single number is treated as a list of one, so both cases share the fields below.
  const parts = typeof value === 'number' ? [value] : value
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
            // A plain number is set as it is. For a list the other parts are kept in a copy, and
            // the extra argument names the part that was touched, so that `set` can tell it from
            // the rest.
            if (typeof value === 'number') set(next, keyOfVisit())
            else set(value.with(dim, next), keyOfVisit(), { dim, dimValue: next })
          }}
        />
      ))}
    </span>
  )
}

/** Texts that are one of a few. */
const TEXT_OPTIONS: Readonly<Record<string, typeof MASK_MODE_OPTIONS>> = { mode: MASK_MODE_OPTIONS }

export function PropertyValueEditor(
  props: EditorProps & { field?: ValueFieldSpec; held?: boolean; shownAt?: (t: number) => GraphicValue },
) {
  const { property, name, set, locked, field, held, shownAt } = props
  // With `shownAt` the row can show something other than the stored value, and the choice of
  // editor below goes by what is shown.
  const value = useShownValue(property, held, shownAt)
  if (typeof value === 'string') {
    // Any text of this form counts as a colour, whatever the property is called. The colour editor
    // gets the name as its own label, so no `ValueLabel` is put before it.
    if (HEX6_PATTERN.test(value)) return <ColorValueEditor {...{ value, name, set, locked }} />
    // Looked up by match name alone: a text property called `mode` gets the mask modes, while
    // other names give undefined and so a free text field.
    const options = TEXT_OPTIONS[property.matchName]
    return (
      <>
        <ValueLabel name={name} />
        {options ? (
          <SelectField
            fullWidth={false}
            aria-label={name}
            value={value}
            options={options}
            disabled={locked}
            onChange={({ target }) => set(target.value, editKey('enum'))}
          />
        ) : (
          <CommitTextField
            label={name}
            value={value}
            width={140}
            disabled={locked}
            onCommit={(text) => set(text, editKey('text'))}
          />
        )}
      </>
    )
  }
  // What is neither text nor number, such as a path, only shows a word and can't be edited here.
  // Numbers without a field spec from their row get the default one for their match name.
  const isNumeric = typeof value === 'number' || Array.isArray(value)
  return (
    <>
      <ValueLabel name={name} />
      {isNumeric ? (
        <NumberValueEditor
          value={value as number | readonly number[]}
          field={field ?? defaultFieldSpec(property.matchName)}
          {...{ name, set, locked }}
        />
      ) : (
        <span className="text-muted text-xs">Pfad</span>
      )}
    </>
  )
}
