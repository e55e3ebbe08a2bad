import { sleep } from '@/common/basics'
import { syncedReducer } from '@/common/editing'
import { type MediaItem, mediaItemOfAsset } from '@/common/project'
import { inWords } from '@/common/reasons'
import { orThrow } from '@/common/results'
import type { DesktopApi } from '@/host/bridge'
import type { EditorContextValue } from '@/ui/editor/state'
import { forgetDrawn } from '@/ui/editor/waveforms'
import { globalToast } from '@/ui/shell/toast'

/** Recorders write in pieces, and what holds little every few seconds only. */
const CHECK_EVERY_MS = 10_000
/** Most are known much sooner: whoever closes the project right away still gets all of them. */
export const LOOK_EVERY_MS = 1500
const AWAY_MOST_MS = 60_000

/** Nothing where it is gone. */
export async function sizeOf(api: DesktopApi, path: string): Promise<number> {
  const answer = await api.fs.stat(path)
  return answer.success ? answer.size : 0
}

/** How large a file is, and once it has grown: a recording that is still written can't be read yet, but it grows. */
export async function growthOf(api: DesktopApi, path: string, within = CHECK_EVERY_MS) {
  const first = await sizeOf(api, path)
  let now = first
  for (let waited = 0; now <= first && waited < within; waited += LOOK_EVERY_MS) {
    await sleep(LOOK_EVERY_MS)
    now = await sizeOf(api, path)
  }
  return [first, now] as const
}

type Editor = Pick<EditorContextValue, 'absorb' | 'dispatch' | 'getState' | 'view'>

/**
 * Follows a file that is still being recorded. Until it is whole the project plays the file itself, since the
 * copy lacks what came later; then it is copied again.
 */
export async function followGrowingFile(api: DesktopApi, editor: Editor, item: MediaItem, source: string) {
  const { absorb, dispatch, getState, view } = editor
  const mediaId = item.id
  const folder = view.get().currentProjectPath
  /** Neither is its project closed nor another file linked in its place. */
  const isOpen = () => view.get().currentProjectPath === folder && getState().growingFiles[mediaId]?.isGrowing
  let [first, known] = await growthOf(api, source)
  // One that was growing when the project was closed may have ended since; its copy is still the short one.
  if (!known || (known <= first && !item.isGrowing)) return
  try {
    console.log(`[MediaInputPanel] Growing file detected: ${item.name} (${first} → ${known})`)
    /** Whatever is undone, it stays so. */
    const use = (path: string, updates?: Partial<MediaItem>) =>
      absorb((state) =>
        syncedReducer(state, { type: 'REPLACE_MEDIA_FILE', payload: { mediaId, path, updates } }),
      )
    dispatch({ type: 'SET_MEDIA_GROWING', payload: { mediaId, isGrowing: true, lastKnownSize: known } })
    use(source, { isGrowing: true })

    // What is taken out of the project may come back.
    for (let wait = CHECK_EVERY_MS; ; ) {
      const facts = await api.ffmpeg.getMetadata(source)
      const payload = { mediaId, newDuration: facts.success ? facts.duration : 0, newSize: known }
      if (facts.success) dispatch({ type: 'UPDATE_GROWING_MEDIA', payload })
      await sleep(wait)
      if (!isOpen()) return
      const size = await sizeOf(api, source)
      // A drive that is away may come back.
      wait = size ? CHECK_EVERY_MS : Math.min(2 * wait, AWAY_MOST_MS)
      if (size && size <= known) break
      known = size
    }
    const path = item.path ?? source
    if (path !== source) orThrow(await api.fs.copyFile(source, path))
    if (!folder || !isOpen()) return
    // Some recorders write how long a film is when they end, and all that was made of it ends too early.
    const { metadata } = orThrow(await api.assetAPI.relink(folder, mediaId, path, false))
    const now = getState().media.find(({ id }) => id === mediaId) ?? item
    const updates = mediaItemOfAsset(mediaId, metadata, folder, now)
    globalThis.zerquillWindow?.noteChange(updates.path!)
    use(updates.path!, { ...updates, isGrowing: false })
    forgetDrawn(mediaId)
    dispatch({ type: 'SET_MEDIA_GROWING', payload: { mediaId, isGrowing: false } })
    console.log(`[MediaInputPanel] File stopped growing: ${item.name}`)
  } catch (error) {
    // It stays a growing one, so that the next opening copies it again.
    globalToast.warning(
      `„${item.name}“ wurde nicht ganz ins Projekt kopiert: ${inWords(error)} Lass die Aufnahme, wo sie ist: Beim nächsten Öffnen des Projekts wird sie wieder kopiert.`,
    )
  }
}

/** Goes on with recordings that were still growing when the project was closed. */
export function followRecordings(editor: Editor) {
  const api = globalThis.desktopApi
  for (const item of editor.getState().media.filter(({ isGrowing }) => isGrowing)) {
    const source = item.original_path || item.path
    if (api && source) void followGrowingFile(api, editor, item, source)
  }
}
