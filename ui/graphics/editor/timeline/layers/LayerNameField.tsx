import { useState } from 'react'
import type { GraphicLayer } from '@/common/graphics'
import { useDesk } from '../desk'

export function LayerNameField({ layer }: { layer: GraphicLayer }) {
  const { compId, run } = useDesk()
  const [typed, setTyped] = useState<string | null>(null)
  const { id, name, switches } = layer
  if (typed === null)
    return (
      <button
        type="button"
        data-grabs=""
        title={`${name} — Doppelklick zum Umbenennen`}
        disabled={switches.locked}
        onDoubleClick={() => setTyped(name)}
        onClick={(event) => event.detail === 0 && setTyped(name)}
        className="min-w-0 flex-1 truncate text-left text-xs"
      >
        {name}
      </button>
    )
  const end = (text: string | null) => {
    setTyped(null)
    if (text !== null && text !== name) run('layer.rename', { compId, layerId: id, name: text })
  }
  return (
    <input
      autoFocus
      aria-label="Ebenenname"
      spellCheck={false}
      value={typed}
      onFocus={(event) => event.target.select()}
      onChange={(event) => setTyped(event.target.value)}
      onBlur={() => end(typed)}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter') event.currentTarget.blur()
        if (event.key === 'Escape') setTyped(null)
      }}
      className="h-6 min-w-0 flex-1 rounded border border-accent bg-surface px-1 text-xs outline-none"
    />
  )
}
