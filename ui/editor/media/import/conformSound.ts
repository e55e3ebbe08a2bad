import { messageOf } from '@/common/basics'
import type { MediaItem } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'
import type { EditorContextValue } from '@/ui/editor/state'

/** Has the sound of a new medium brought to the rate of the project, where it has another; its card tells of it. */
export async function conformSound(
  { audioAPI }: DesktopApi,
  { dispatch, view }: Pick<EditorContextValue, 'dispatch' | 'view'>,
  { id: mediaId, name }: MediaItem,
  path: string,
): Promise<void> {
  const folder = view.get().currentProjectPath
  if (!folder) return
  try {
    const { needsConform, reason } = await audioAPI.needsConform(path)
    if (!needsConform) return
    console.log(`[MediaInputPanel] Audio needs conforming: ${name} (${reason})`)
    dispatch({ type: 'AUDIO_CONFORM_START', payload: { mediaId, reason: reason ?? '' } })
    const answer = await audioAPI.conform(mediaId, path, folder)
    dispatch(
      answer.success
        ? { type: 'AUDIO_CONFORM_COMPLETE', payload: { mediaId, conformedPath: answer.conformedPath } }
        : { type: 'AUDIO_CONFORM_ERROR', payload: { mediaId, error: answer.error || 'Unknown error' } },
    )
  } catch (error) {
    console.warn('[MediaInputPanel] Audio conform check failed:', messageOf(error))
  }
}
