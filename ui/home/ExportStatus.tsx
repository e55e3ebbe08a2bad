/*
 * Shows one pill for the exports that are still running or waiting, with a button to cancel the
 * one it reports on, and nothing when the queue holds none.
 */
import { useEffect } from 'react'
import { isUnfinished } from '@/common/export'
import { desktop } from '@/host/bridge'
import { exportQueue, followExportQueue } from '@/ui/export'
import { IconButton, Spinner } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'

/** Films are still being made after their project was left; this says how far they are. */
export function ExportStatus() {
  // The void drops what the call returns, since React would take a returned value for a cleanup
  // function.
  useEffect(() => void followExportQueue(), [])
  const unfinished = useStoreSelector(exportQueue).filter(isUnfinished)
  if (unfinished.length === 0) return null
  // A running export goes before a waiting one. The list is not empty here, so its first entry
  // exists.
  const current = unfinished.find(({ status }) => status === 'processing') ?? unfinished[0]!
  const what = unfinished.length === 1 ? 'Export' : `${unfinished.length} Exporte`
  return (
    <span
      title={unfinished.map(({ outputPath }) => outputPath).join('\n')}
      className="flex h-9 shrink-0 items-center gap-2 rounded-full border border-line px-3 text-xs font-medium text-muted tabular-nums"
    >
      <Spinner size={14} tone="current" inline />
      {`${what} · ${Math.round(current.percent)} %`}
      <IconButton
        icon="close"
        size="xs"
        className="-mr-2"
        title="Export abbrechen"
        onClick={() => void desktop().exportAPI.cancelQueued(current.id)}
      />
    </span>
  )
}
