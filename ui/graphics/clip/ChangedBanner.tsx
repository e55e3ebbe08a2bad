import { useCallback, useEffect, useState } from 'react'
import { useEditor } from '@/ui/editor/state'
import { SmallButton } from '@/ui/shell/kit'
import { tellChanged } from './changed'

/** Before a film leaves with graphics that have been changed since. */
export function ChangedBanner() {
  const editor = useEditor()
  const [changed, setChanged] = useState<Awaited<ReturnType<typeof tellChanged>>>(null)
  const look = useCallback(
    () => tellChanged(editor).then(setChanged, (error) => console.warn('[Graphics] Not compared:', error)),
    [editor],
  )
  useEffect(() => void look(), [look])
  if (!changed) return null
  return (
    <div className="flex items-center gap-3 rounded-lg border border-warning/40 p-3">
      <p className="flex-1 text-xs">{changed.message}</p>
      <SmallButton onClick={() => void changed.refresh().then(look)}>Neu laden</SmallButton>
    </div>
  )
}
