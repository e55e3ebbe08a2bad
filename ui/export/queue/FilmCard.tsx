import { fileNameOf } from '@/common/basics'
import type { ExportQueueJob } from '@/common/export'
import { inWords } from '@/common/reasons'
import { desktop } from '@/host/bridge'
import { IconButton, ProgressBar } from '@/ui/shell/kit'
import { useRenewal } from '../OldFilmNote'
import { OpenFile } from '../OpenFile'
import { FilmWarnings } from './FilmWarnings'
import { STATUS_WORDS } from './jobs'

export function FilmCard({ film }: { film: ExportQueueJob }) {
  const { id, outputPath, status, percent, step, result, error } = film
  const renewal = useRenewal()
  return (
    <li className="flex flex-col gap-2 rounded-lg border border-line p-3 text-xs">
      <div className="flex items-center gap-2">
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium text-[13px]">{fileNameOf(outputPath)}</p>
          <p className="truncate text-muted" title={outputPath}>
            {status === 'processing' ? step : outputPath}
          </p>
        </div>
        <span className="text-muted">
          {status === 'processing' ? `${Math.round(percent)}%` : STATUS_WORDS[status]}
        </span>
        <IconButton
          icon="close"
          title={status === 'processing' ? 'Export abbrechen' : 'Auftrag entfernen'}
          onClick={() => void desktop().exportAPI.cancelQueued(id)}
        />
      </div>
      {status === 'processing' && (
        <ProgressBar value={percent / 100} label={`Fortschritt von ${fileNameOf(outputPath)}`} />
      )}
      <FilmWarnings warnings={result?.warnings} />
      {status === 'complete' && <OpenFile path={outputPath} onRenew={renewal(outputPath)} />}
      {error && <p className="select-text text-error">{inWords(error)}</p>}
    </li>
  )
}
