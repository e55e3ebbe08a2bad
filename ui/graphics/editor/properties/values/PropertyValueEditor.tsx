import type { GraphicValue, ValueFieldSpec } from '@/common/graphics'
import { HEX6_PATTERN } from '@/ui/editor/kit'
import { SelectField } from '@/ui/shell/kit'
import { defaultFieldSpec, MASK_MODE_OPTIONS } from '../rows'
import { ColorValueEditor } from './ColorValueEditor'
import { CommitTextField } from './CommitTextField'
import { editKey } from './editKey'
import { NumberValueEditor } from './NumberValueEditor'
import type { EditorProps } from './types'
import { useShownValue } from './useShownValue'
import { ValueLabel } from './ValueLabel'

/** Texts that are one of a few. */
const TEXT_OPTIONS: Readonly<Record<string, typeof MASK_MODE_OPTIONS>> = { mode: MASK_MODE_OPTIONS }

/** The editor that fits a value, whatever it is. */
export function PropertyValueEditor(
  props: EditorProps & { field?: ValueFieldSpec; held?: boolean; shownAt?: (t: number) => GraphicValue },
) {
  const { property, name, set, locked, field, held, shownAt } = props
  const value = useShownValue(property, held, shownAt)
  if (typeof value === 'string') {
    if (HEX6_PATTERN.test(value)) return <ColorValueEditor {...{ value, name, set, locked }} />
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
