import { isUnfinished } from '@/common/export'
import { useEditor, useStoreSelector } from '@/ui/editor/state'
import { Button, Spinner } from '@/ui/shell/kit'
import { exportQueue } from './store'

/** Shows that films are being made, and leads to them. */
export function QueueButton() {
  const { setShowRenderQueue } = useEditor()
  const text = useStoreSelector(exportQueue, (jobs) => {
    const unfinished = jobs.filter(isUnfinished)
    const current = unfinished.find(({ status }) => status === 'processing')
    if (unfinished.length === 0) return null
    const more = unfinished.length > 1 ? ` · ${unfinished.length} Exporte` : ''
    return `${Math.round(current?.percent ?? 0)}%${more}`
  })
  if (!text) return null
  return (
    <Button
      variant="ghost"
      title="Exporte im Hintergrund: anzeigen"
      className="ml-1.5 font-mono"
      onClick={() => setShowRenderQueue(true)}
    >
      <Spinner size={14} tone="current" inline />
      {text}
    </Button>
  )
}
