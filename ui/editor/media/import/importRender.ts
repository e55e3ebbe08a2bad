import type { MediaItem } from '@/common/project'
import { desktop } from '@/host/bridge'
import type { EditorContextValue } from '@/ui/editor/state'
import { importSources } from './importFiles'

/** Takes a film that was just made into the media, and from where it was made. */
export async function importRender(
  editor: EditorContextValue,
  { path, name, type }: { path: string; name: string; type: string },
): Promise<MediaItem | undefined> {
  const file = await desktop().fs.stat(path)
  if (!file.success) throw new Error(file.error)
  const [medium] = await importSources([{ name, type, path, size: file.size, isPassing: true }], editor)
  return medium
}
