import { inWords } from '@/common/reasons'
import { Button, DialogFooter, Icon, ProgressBar, Spinner } from '@/ui/shell/kit'

interface ExportFooterProps {
  error: string | null
  /** How far the film is, while it is made. */
  progress: { percent: number; status: string } | null
  disabled: boolean
  onClose: () => void
  onStop: () => void
  onExport: () => void
  /** Makes the film while people go on editing; absent for files that take no time. */
  onQueue?: () => void
}

/** What went wrong or how far the film is, always in sight, over the dialog's buttons. */
export const ExportFooter = ({
  error,
  progress,
  disabled,
  onClose,
  onStop,
  onExport,
  onQueue,
}: ExportFooterProps) => (
  <>
    {error && !progress && (
      <div role="alert" className="flex gap-2 border-line border-t px-5 pt-3 text-[13px] text-error">
        <Icon name="close" className="shrink-0" />
        <div className="min-w-0 select-text wrap-anywhere">
          <p className="font-medium">Export fehlgeschlagen</p>
          <p className="max-h-24 overflow-y-auto text-xs">{inWords(error)}</p>
        </div>
      </div>
    )}
    {progress && (
      <div className="flex flex-col gap-2 border-line border-t px-5 pt-3 text-xs">
        <p className="flex justify-between gap-3 text-muted">
          <span role="status" className="truncate">
            {progress.status}
          </span>
          <span className="font-mono">{Math.round(progress.percent)}%</span>
        </p>
        <ProgressBar value={progress.percent / 100} label="Fortschritt des Exports" />
      </div>
    )}
    <DialogFooter justify="between" className="border-t-0">
      <Button variant="ghost" size="md" onClick={progress ? onStop : onClose}>
        {progress ? 'Export abbrechen' : 'Abbrechen'}
      </Button>
      <span className="flex-1" />
      {onQueue && (
        <Button
          variant="ghost"
          size="md"
          title="Wird im Hintergrund exportiert, sobald die Exporte davor fertig sind"
          disabled={disabled && !progress}
          onClick={progress ? onClose : onQueue}
        >
          {progress ? 'Im Hintergrund weiter' : 'Zur Warteschlange'}
        </Button>
      )}
      <Button size="md" disabled={disabled} onClick={onExport}>
        {progress ? <Spinner size={14} tone="current" inline /> : <Icon name="export" size={16} />}
        {progress ? 'Exportiere...' : 'Exportieren'}
      </Button>
    </DialogFooter>
  </>
)
