/*
 * Shows a stored dash pattern as a list with commas and turns the typed list back into the stored
 * form.
 */
import { dashesFromJson } from '@/common/graphics'
import { CommitTextField } from './CommitTextField'
import { parseDashText } from './dashes'
import { editKey } from './editKey'
import type { EditorProps } from './types'
import { useShownValue } from './useShownValue'
import { ValueLabel } from './ValueLabel'

export function DashPatternField({ property, name, set, locked }: EditorProps) {
  // Read as held, because the stored pattern is a text and has no values in between.
  const stored = useShownValue(property, true)
  return (
    <>
      <ValueLabel name={name} />
      <CommitTextField
        label={name}
        title="Strich und Lücke in px, z. B. 10, 5 (leer: durchgehend)"
        width={96}
        className="font-mono"
        disabled={locked}
        value={dashesFromJson(stored).join(', ')}
        onCommit={(text) => {
          const dashes = parseDashText(text)
          // Null means that the text couldn't be read, and then the old pattern stays. An
          // unchanged pattern isn't written either, which spares an empty edit.
          if (dashes !== null && dashes !== stored) set(dashes, editKey('dashes'))
        }}
      />
    </>
  )
}
