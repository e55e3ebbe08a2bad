import { desktop } from '@/host/bridge'
import { SmallButton } from '@/ui/shell/kit'
import { tellRefusal } from '@/ui/shell/toast'
import { OldFilmNote } from './OldFilmNote'

export const OpenFile = ({ path, onRenew }: { path: string; onRenew?: () => void }) => (
  <>
    <div className="mt-2 flex gap-2">
      <SmallButton onClick={() => void tellRefusal(desktop().shell.openPath(path))}>Datei öffnen</SmallButton>
      <SmallButton onClick={() => void tellRefusal(desktop().shell.openFolderOf(path))}>
        Ordner öffnen
      </SmallButton>
    </div>
    <OldFilmNote film={{ outputPath: path }} onRenew={onRenew} />
  </>
)
