/*
 * Edits the source text of a layer in a field of several lines. The shown value is turned into a
 * string for the typing hook, whose result goes to the setter with an edit key. Enter counts for
 * the hook only with Ctrl or Cmd, because a plain Enter has to make a new line.
 */
import { type GraphicLeaf, TEXT_FIELD_LABELS } from '@/common/graphics'
import { inputClass, useTypedText } from '@/ui/shell/kit'
import { editKey, type SetValue, useShownValue } from '../../properties'

interface SourceTextAreaProps {
  property: GraphicLeaf
  set: SetValue
  locked: boolean
}

/** Writes the text when it is left; Escape leaves it as it was. */
export function SourceTextArea({ property, set, locked }: SourceTextAreaProps) {
  const text = String(useShownValue(property, true))
  const field = useTypedText(
    text,
    (typed) => set(typed, editKey('text')),
    ({ key, ctrlKey, metaKey }) => key === 'Enter' && (ctrlKey || metaKey),
  )
  return (
    <textarea
      {...field}
      rows={3}
      aria-label={TEXT_FIELD_LABELS.content}
      disabled={locked}
      className={`${inputClass({ size: 'xs' })} h-auto! resize-y py-1.5`}
    />
  )
}
