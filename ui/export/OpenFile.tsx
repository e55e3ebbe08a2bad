import type { HandlerResult } from '@/common/results'
import { desktop } from '@/host/bridge'
import { SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

const tellFailure = async (opening: Promise<HandlerResult>) => {
  const answer = await opening
  if (!answer.success) globalToast.error(answer.error)
}

export const OpenFile = ({ path }: { path: string }) => (
  <div className="mt-2 flex gap-2">
    <SmallButton onClick={() => void tellFailure(desktop().shell.openPath(path))}>Datei öffnen</SmallButton>
    <SmallButton onClick={() => void tellFailure(desktop().shell.openFolderOf(path))}>
      Ordner öffnen
    </SmallButton>
  </div>
)
