import { Button, DialogFooter, Icon, ProgressBar, Spinner } from '@/ui/shell/kit'
import type { ExportPhase } from './use-export'

export interface ExportFooterProps {
  phase: Exclude<ExportPhase, { kind: 'done' }>
  onClose: () => void
  onStop: () => void
  onExport: () => void
}

/** What went wrong or how far the film is, always in sight, over the dialog's buttons. */
export function ExportFooter({ phase, onClose, onStop, onExport }: ExportFooterProps) {
  const isBusy = phase.kind === 'busy'
  return (
    <>
      {phase.kind === 'form' && phase.error && (
        <div role="alert" className="flex gap-2 border-line border-t px-5 pt-3 text-[13px] text-error">
          <Icon name="close" size={18} className="shrink-0" />
          <div className="min-w-0 select-text wrap-anywhere">
            <p className="font-medium">Export fehlgeschlagen</p>
            <p className="max-h-24 overflow-y-auto text-xs">{phase.error}</p>
          </div>
        </div>
      )}
      {isBusy && (
        <div className="flex flex-col gap-2 border-line border-t px-5 pt-3 text-xs">
          <p className="flex justify-between gap-3 text-muted">
            <span role="status" className="truncate">
              {phase.status}
            </span>
            <span className="font-mono">{Math.round(phase.percent)}%</span>
          </p>
          <ProgressBar value={phase.percent / 100} label="Fortschritt des Exports" />
        </div>
      )}
      <DialogFooter justify="between" className="border-t-0">
        <Button variant="ghost" size="md" onClick={isBusy ? onStop : onClose}>
          {isBusy ? 'Export abbrechen' : 'Abbrechen'}
        </Button>
        <Button size="md" disabled={isBusy} onClick={onExport}>
          {isBusy ? <Spinner size={14} tone="current" inline /> : <Icon name="export" size={16} />}
          {isBusy ? 'Exportiere...' : 'Exportieren'}
        </Button>
      </DialogFooter>
    </>
  )
}
