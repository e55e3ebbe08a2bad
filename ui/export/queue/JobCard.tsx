import { withComma } from '@/common/basics'
import type { ExportQueueJob } from '@/common/export'
import { desktop } from '@/host/bridge'
import { useEditor } from '@/ui/editor/state'
import { IconButton, ProgressBar, SmallButton } from '@/ui/shell/kit'
import { useRenewal } from '../OldFilmNote'
import { OpenFile } from '../OpenFile'
import { FilmWarnings } from './FilmWarnings'
import {
  addOutput,
  changeOutput,
  progressOf,
  type RenderQueueJob,
  removeJob,
  removeOutput,
  STATUS_WORDS,
} from './jobs'
import { OutputModuleRow } from './OutputModuleRow'
import { withoutOrders } from './orders'

const TONES = { error: 'text-error', complete: 'text-success', rendering: 'text-text', queued: 'text-muted' }

/** A job on the list: to be changed while it waits, to be watched afterwards. */
export function JobCard({ job, queue }: { job: RenderQueueJob; queue: readonly ExportQueueJob[] }) {
  const { absorb } = useEditor()
  const renewal = useRenewal()
  const progress = progressOf(job, queue)
  const { status, percent } = progress
  const { outputModules, timeRange, renderPasses } = job
  const range = timeRange && ` [${withComma(timeRange.start, 1)}s–${withComma(timeRange.end, 1)}s]`
  const last = queue.findLast(({ id, status }) => status === 'complete' && job.films?.includes(id))
  const remove = () => {
    for (const id of job.films ?? []) void desktop().exportAPI.cancelQueued(id)
    removeJob(job.id)
    absorb(withoutOrders([job]))
  }
  return (
    <li className="flex flex-col gap-2 rounded-lg border border-line p-3 text-xs">
      <div className="flex items-center gap-2">
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium text-[13px]">{job.preset.label}</p>
          <p className="truncate text-muted">
            {job.compositionName}
            {range}
          </p>
          {renderPasses.length > 1 && <p className="text-muted">Passes: {renderPasses.join(', ')}</p>}
        </div>
        <span className={TONES[status]}>
          {status === 'rendering' ? `${Math.round(percent)}%` : STATUS_WORDS[status]}
        </span>
        <IconButton
          icon="close"
          title={status === 'rendering' ? 'Export abbrechen' : 'Auftrag entfernen'}
          onClick={remove}
        />
      </div>
      {status === 'rendering' && (
        <>
          <p className="truncate text-muted">
            {progress.unit
              ? [`Rendering: ${progress.unit}`, progress.step, progress.frames].filter(Boolean).join(' · ')
              : 'Wartet auf andere Exporte…'}
          </p>
          <ProgressBar value={percent / 100} label={`Fortschritt von ${job.preset.label}`} />
        </>
      )}
      <FilmWarnings warnings={progress.warnings} />
      {status !== 'rendering' && last && (
        <OpenFile path={last.outputPath} onRenew={renewal(last.outputPath)} />
      )}
      {progress.error && <p className="select-text text-error">{progress.error}</p>}
      {status === 'queued' && (
        <>
          <p className="text-muted">Output Modules ({outputModules.length})</p>
          {outputModules.map((module, i) => (
            <OutputModuleRow
              key={module.id}
              module={module}
              place={i + 1}
              onChange={(changed) => changeOutput(job.id, module.id, changed)}
              onRemove={outputModules.length > 1 ? () => removeOutput(job.id, module.id) : undefined}
            />
          ))}
          <SmallButton variant="ghost" className="self-start" onClick={() => addOutput(job.id)}>
            + Add Output
          </SmallButton>
        </>
      )}
    </li>
  )
}
