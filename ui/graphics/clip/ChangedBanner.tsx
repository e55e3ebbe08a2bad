import { useCallback, useEffect, useState } from 'react'
import { inWords } from '@/common/reasons'
import { useEditor } from '@/ui/editor/state'
import { SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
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
  const refresh = () =>
    changed
      .refresh()
      .catch((error) => globalToast.error(`Grafik: ${inWords(error)}`))
      .then(look)
  return (
    <div className="flex items-center gap-3 rounded-lg border border-warning/40 p-3">
      <p className="flex-1 text-xs">{changed.message}</p>
      <SmallButton onClick={() => void refresh()}>Neu laden</SmallButton>
    </div>
  )
}
