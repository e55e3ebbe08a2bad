import { inWords } from '@/common/reasons'
import { Button, Icon, MenuRow, useTask } from '@/ui/shell/kit'
import type { TimelineVersion } from '../project/openProject'

interface RecoveryProps {
  error: string
  versions: readonly TimelineVersion[]
  onChoose: (id: string) => Promise<void>
  onBack: () => void
}

/** Stands in place of the editor when a project's timeline can't be read, so that nothing overwrites it. */
export function Recovery({ error, versions, onChoose, onBack }: RecoveryProps) {
  const { busy, error: failure, run } = useTask()
  return (
    <main className="flex h-full items-center justify-center bg-surface">
      <section className="w-110 rounded-xl border border-line bg-surface-1 p-5">
        <h1 className="flex items-center gap-2 font-semibold text-sm">
          <Icon name="alertTriangle" className="text-warning" />
          Die Timeline dieses Projekts ist nicht lesbar
        </h1>
        <p className="mt-2 text-muted text-xs">
          Wähle, womit es weitergehen soll. Die beschädigte Datei bleibt im Projektordner liegen.
        </p>
        <p className="mt-2 select-text break-words text-muted text-xs">{inWords(failure || error)}</p>
        <div className="my-3 max-h-[40vh] overflow-y-auto">
          {versions.map(({ id, label }) => (
            <MenuRow key={id} icon="history" disabled={busy} onClick={() => void run(() => onChoose(id))}>
              {label}
            </MenuRow>
          ))}
        </div>
        <Button variant="secondary" onClick={onBack}>
          Zurück zum Dashboard
        </Button>
      </section>
    </main>
  )
}
