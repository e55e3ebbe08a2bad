import { Spinner } from '@/ui/shell/kit'

export interface ImportProgress {
  done: number
  total: number
}

export const ImportStatus = ({ done, total, className }: ImportProgress & { className: string }) => (
  <p role="status" className={`flex items-center gap-2 text-muted text-xs ${className}`}>
    <Spinner size={12} inline />
    Datei {done + 1} von {total} wird importiert…
  </p>
)
