/*
 * Joins a labelled setting row with a text input whose saving is left to useSavedText, and shows
 * the failure below it.
 */
import { TextInput } from '@/ui/shell/kit'
import { SettingRow } from './rows'
import { useSavedText } from './useSavedText'

interface ValueFieldProps {
  label: string
  description?: string
  placeholder?: string
  value: string
  /** Raises what is wrong with it. */
  onSave: (value: string) => Promise<void>
}

/** A text that counts once its field is left. */
export function ValueField({ label, description, placeholder, value, onSave }: ValueFieldProps) {
  // The hook supplies the input's props as well as the failure text, so this component keeps no
  // state of its own; placeholder, size and width are added here.
  const { field, failure } = useSavedText(value, onSave)
  return (
    <>
      <SettingRow label={label} description={description}>
        <TextInput {...field} aria-label={label} placeholder={placeholder} size="xs" className="w-72" />
      </SettingRow>
      {failure && (
        <p role="alert" className="py-1 text-xs text-error">
          {failure}
        </p>
      )}
    </>
  )
}
