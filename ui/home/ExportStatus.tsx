import { useEffect, useState } from 'react'
import { type ExportQueueJob, isUnfinished } from '@/common/export'
import { desktop } from '@/host/bridge'
import { Spinner } from '@/ui/shell/kit'

/** Films are still being made after their project was left; this says how far they are. */
export function ExportStatus() {
  const [jobs, setJobs] = useState<readonly ExportQueueJob[]>([])
  useEffect(() => {
    const { exportAPI } = desktop()
    void exportAPI.getQueue().then(setJobs)
    return exportAPI.onQueueChanged(setJobs)
  }, [])
  const unfinished = jobs.filter(isUnfinished)
  if (unfinished.length === 0) return null
  const percent = Math.round(unfinished.find(({ status }) => status === 'processing')?.percent ?? 0)
  const what = unfinished.length === 1 ? 'Export' : `${unfinished.length} Exporte`
  return (
    <span
      title={unfinished.map(({ outputPath }) => outputPath).join('\n')}
      className="flex h-9 shrink-0 items-center gap-2 rounded-full border border-line px-3 text-xs font-medium text-muted tabular-nums"
    >
      <Spinner size={14} tone="current" inline />
      {`${what} · ${percent} %`}
    </span>
  )
}
