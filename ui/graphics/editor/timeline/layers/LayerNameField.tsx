/*
 * Shows a layer's name as a button that gives way to a text field while the name is typed.
 */
import { useState } from 'react'
import type { GraphicLayer } from '@/common/graphics'
import { TextEntry } from '@/ui/editor/kit'
import { PlainButton } from '@/ui/shell/kit'
import { useDesk } from '../desk'

export function LayerNameField({ layer }: { layer: GraphicLayer }) {
  const { compId, run } = useDesk()
  const [isTyping, setTyping] = useState(false)
  const { id, name, switches } = layer
  // Enter or Space on the button arrives as a click with detail 0 and opens the field at once,
  // while a mouse has to click twice. The button of a locked layer is disabled.
  if (!isTyping)
    return (
      <PlainButton
        data-grabs=""
        title={`${name} — Doppelklick zum Umbenennen`}
        disabled={switches.locked}
        onDoubleClick={() => setTyping(true)}
        onClick={(event) => event.detail === 0 && setTyping(true)}
        className="min-w-0 flex-1 truncate text-left text-xs"
      >
        {name}
      </PlainButton>
    )
  return (
    <TextEntry
      initial={name}
      label="Ebenenname"
      onCommit={(text) => run('layer.rename', { compId, layerId: id, name: text })}
      onClose={() => setTyping(false)}
      className="h-6 min-w-0 flex-1 px-1 text-xs"
    />
  )
}
