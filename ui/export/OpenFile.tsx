import { desktop } from '@/host/bridge'
import { SmallButton } from '@/ui/shell/kit'
import { tellRefusal } from '@/ui/shell/toast'
import { openFilm } from './queue/made'

export const OpenFile = ({ path }: { path: string }) => (
  <div className="mt-2 flex gap-2">
    <SmallButton onClick={() => void openFilm({ outputPath: path })}>Datei öffnen</SmallButton>
    <SmallButton onClick={() => void tellRefusal(desktop().shell.openFolderOf(path))}>
      Ordner öffnen
    </SmallButton>
  </div>
)
