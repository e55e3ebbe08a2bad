import { counted } from '@/common/basics'
import {
  actionWith,
  type EditOptions,
  type EditorAction,
  isClipLocked,
  type OpenProject,
  sourceLimitsOf,
  syncedReducer,
} from '@/common/editing'
import { assetNeedsProxy, withSlashes } from '@/common/media'
import { type EditorState, isRemapped, type MediaItem, SHORTEST_CLIP_S } from '@/common/project'
import { type HandlerResult, orThrow } from '@/common/results'
import { playedPiece, speedAdjustedDuration, speedCurveOf } from '@/common/speed'
import { applyActionsToProjectOnDisk } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'
import { forgetDrawn } from '@/ui/editor/waveforms'
import { globalToast } from '@/ui/shell/toast'

export type Editor = Pick<EditorContextValue, 'absorb' | 'apply' | 'dispatch' | 'getState'>

/** The clips of a medium that go on behind its end, in all compositions, with what they have left in source seconds. */
const pastEnd = (state: EditorState, mediaId: string) =>
  state.compositions.flatMap(({ id: compositionId, tracks }) =>
    tracks.flatMap(({ id: trackId, locked, clips }) =>
      clips.flatMap((clip) => {
        const range = playedPiece(clip)
        // It stays as long, and stands there.
        const hasOwnTime = isRemapped(clip) || speedCurveOf(clip.speed)
        const end = sourceLimitsOf(state, clip).to
        if (clip.mediaId !== mediaId || range.out < end + (hasOwnTime ? 0.1 : 0.001)) return []
        const left = hasOwnTime ? 0 : end - range.in
        return locked || isClipLocked(clip) ? [] : [{ compositionId, trackId, clip, left }]
      }),
    ),
  )

/** Ends clips where their medium does. One that has nothing left would flash, and waits for the right file as it is. */
const shortened = (past: ReturnType<typeof pastEnd>): EditorAction[] =>
  past.flatMap(({ compositionId, trackId, clip: { id: clipId, speed }, left }) => {
    const newDuration = speedAdjustedDuration(left, speed)
    if (newDuration < SHORTEST_CLIP_S) return []
    const action = { type: 'TRIM_CLIP', payload: { clipId, trackId, newDuration } } as const
    return [{ type: 'IN_COMPOSITION', payload: { compositionId, action } }]
  })

/** Shortens clips that are too long for the file that their medium has by now. */
export function endClipsWithFile(
  { apply, getState }: Pick<Editor, 'apply' | 'getState'>,
  item: MediaItem,
  step: EditOptions = { label: 'Clips an Medium anpassen' },
) {
  const past = pastEnd(getState(), item.id)
  if (past.length > 0) apply(shortened(past), { ...step, apart: true })
  // What is locked behind them may hold them.
  const still = pastEnd(getState(), item.id).length
  if (still < past.length) {
    const clips = counted(past.length - still, 'Clip ist', 'Clips sind')
    globalToast.info(`${clips} jetzt kürzer, weil „${item.name}“ früher zu Ende ist.`)
  }
  if (still > 0)
    globalToast.warning(
      `${counted(still, 'Clip geht', 'Clips gehen')} weiter als „${item.name}“: Dahinter läuft nichts mehr.`,
    )
}

interface OtherFile {
  path: string
  /** What the new file says of itself. */
  facts: Partial<Pick<MediaItem, 'duration' | 'fps' | 'codec' | 'pixelFormat' | 'traits'>>
  /** Points the medium and its clips to the file. */
  action: EditorAction
}

/** Pages know transparency in one kind of file only. */
export const copyEnding = (isTransparent: boolean | undefined) => (isTransparent ? '.webm' : '.mp4')

/**
 * What a copy says that was written of a medium. How bright HDR footage is, only a closer look at that has told, and not
 * every file keeps the names of its sounds.
 */
async function writtenFacts({ traits: before }: MediaItem, path: string): Promise<OtherFile['facts']> {
  const { fps, codec, pixelFormat, traits } = orThrow(await globalThis.desktopApi!.ffmpeg.getMetadata(path))
  const lightLevels = traits?.hdr ? before?.lightLevels : undefined
  const { soundTracks } = before ?? {}
  return { fps, codec, pixelFormat, traits: traits && { ...traits, lightLevels, soundTracks } }
}

/** What ends the copies that are written, by their media. */
const stops = new Map<string, AbortController>()
export const giveUpCopy = ({ id }: MediaItem) => stops.get(id)?.abort()

/** Has a copy of a medium's file written, and shows how far that is; answers what it says of itself, too, and null once given up. */
export async function writeCopy<Made extends object>(
  { dispatch }: Editor,
  { signal }: OpenProject,
  item: MediaItem,
  [source, output]: [source: string, output: string],
  write: (source: string, output: string) => Promise<HandlerResult<Made>>,
) {
  const mediaId = item.id
  const api = globalThis.desktopApi!.ffmpegEncodeAPI
  const givenUp = new AbortController()
  stops.set(mediaId, givenUp)
  givenUp.signal.onabort = () => void api.cancelConversion(source)
  dispatch({ type: 'VFR_CONFORM_START', payload: { mediaId } })
  const stop = api.onConformVFRProgress(({ percent, inputPath }) => {
    if (inputPath === source && !signal.aborted)
      dispatch({ type: 'VFR_CONFORM_PROGRESS', payload: { mediaId, percent } })
  })
  const answer = await write(source, output)
    .then(async (made) => (made.success ? { ...made, facts: await writtenFacts(item, output) } : made))
    .catch((error: Error) => ({ success: false as const, error: error.message }))
  stop()
  if (!answer.success) dispatch({ type: 'VFR_CONFORM_ERROR', payload: { mediaId, error: answer.error } })
  return !answer.success && givenUp.signal.aborted ? null : answer
}

/** What a medium was before copies were written of it. */
const ownFile = (item: MediaItem) => item.originalPath ?? item.interpretedFrom ?? item.path

/**
 * Has a medium play another file from now on, also when its project was closed meanwhile. That is no step of work, so
 * undo leaves it; clips that are too long for the new file are shortened in one.
 */
export async function playOtherFile(
  editor: Editor,
  project: OpenProject,
  item: MediaItem,
  { path, facts, action }: OtherFile,
) {
  const { assetAPI } = globalThis.desktopApi!
  const mediaId = item.id
  const folder = withSlashes(project.path)
  const written = withSlashes(path)
  const needsProxy = assetNeedsProxy({ type: 'video', width: item.width, height: item.height, ...facts })
  const replace: EditorAction[] = [
    action,
    actionWith('UPDATE_MEDIA', {
      mediaId,
      updates: {
        // Nobody else asks for a light copy before the old one is gone.
        needsProxy,
        proxyPath: null,
        proxyStatus: 'generating',
      },
    }),
  ]
  const replaced = (state: EditorState) => replace.reduce(syncedReducer, state)
  const isOpen = !project.signal.aborted
  if (isOpen && editor.getState().media.some((one) => one.id === mediaId && ownFile(one) !== ownFile(item))) {
    globalToast.warning(`„${item.name}“ hat inzwischen eine andere Datei. Fang für diese noch einmal an.`)
    return editor.dispatch(actionWith('UPDATE_MEDIA', { mediaId, updates: { vfrConformStatus: null } }))
  }
  if (isOpen) editor.absorb(replaced)
  await assetAPI.update(folder, mediaId, {
    ...facts,
    ...(written.startsWith(`${folder}/`)
      ? { local_path: written.slice(folder.length + 1) }
      : { original_path: written }),
    needs_proxy: needsProxy,
  })
  forgetDrawn(mediaId)
  if (!isOpen) {
    const actions = (state: EditorState) => [...replace, ...shortened(pastEnd(replaced(state), mediaId))]
    await applyActionsToProjectOnDisk({ projectPath: project.path, projectId: project.id, actions })
    return
  }
  // Whoever asks for a small picture earlier is shown the old one, which is deleted then.
  editor.dispatch({ type: 'UPDATE_MEDIA_THUMBNAIL', payload: { mediaId, thumbnail: null } })
  endClipsWithFile(editor, item)
  const payload = { assetId: mediaId, proxyPath: null, proxyStatus: 'pending' as const }
  editor.dispatch({ type: 'SET_ASSET_PROXY', payload })
}
