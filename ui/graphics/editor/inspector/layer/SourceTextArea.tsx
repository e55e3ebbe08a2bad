import { useRef, useState } from 'react'
import { type GraphicLeaf, TEXT_FIELD_LABELS } from '@/common/graphics'
import { inputClass, leaveBeforePress } from '@/ui/shell/kit'
import { editKey, type SetValue, useShownValue } from '../../properties'

interface SourceTextAreaProps {
  property: GraphicLeaf
  set: SetValue
  locked: boolean
}

/** Writes the text when it is left; Escape leaves it as it was. */
export function SourceTextArea({ property, set, locked }: SourceTextAreaProps) {
  const text = String(useShownValue(property, true))
  const [typed, setTyped] = useState<string | null>(null)
  const isCancelled = useRef(false)
  return (
    <textarea
      ref={leaveBeforePress}
      rows={3}
      aria-label={TEXT_FIELD_LABELS.content}
      disabled={locked}
      value={typed ?? text}
      onFocus={() => {
        isCancelled.current = false
        setTyped(text)
      }}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={() => {
        if (!isCancelled.current && typed !== null && typed !== text) set(typed, editKey('text'))
        setTyped(null)
      }}
      onKeyDown={(event) => {
        event.stopPropagation()
        const isDone = event.key === 'Enter' && (event.ctrlKey || event.metaKey)
        if (!isDone && event.key !== 'Escape') return
        isCancelled.current = !isDone
        event.currentTarget.blur()
      }}
      className={`${inputClass({ size: 'xs' })} h-auto! resize-y py-1.5`}
    />
  )
}
