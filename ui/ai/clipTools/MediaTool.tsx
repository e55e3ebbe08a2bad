import type { ReactNode } from 'react'
import { type EditorAction, piecesOfTake } from '@/common/editing'
import { isOfClip, type MediaItem, type MediaKind, type TimelineClip } from '@/common/project'
import { createStore, type ReadableStore } from '@/common/store'
import { runsForwards } from '@/common/timeline'
import { addAIResultToMediaLibrary } from '@/making/generation'
import { useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { AddToTimelineButton, AiToolSection, ResultNote } from './AiToolSection'
import type { TaskContext } from './job'
import { ownSound, type Placing, spokenWith } from './place'
import { type AiResultMarker, everMadeOf, inOneStep, markerAction, markerOf, sameLooks } from './results'
import { asRecorded, heardMedium, recordedBeside } from './source'
import { type ClipTool, type ToolClip, useClipTool } from './useClipTool'

export interface ToolTask extends TaskContext, ToolClip {}

export interface MadeByTool {
  url?: string | null
  /** The new medium's. */
  name: string
  marker?: Partial<AiResultMarker>
  /** Where the tool has put it into the media already. */
  kept?: Awaited<ReturnType<typeof addAIResultToMediaLibrary>>
}

/** A tool whose result is a new medium of the project. */
export interface MediaTool extends ClipTool, Placing {
  kind: MediaKind
  /** Its results say in another language what was recorded. */
  isTranslation?: boolean
  /** Its results show something else than the clip. */
  isNewPicture?: boolean
  /** A second try is made of what the first one was, not of its result. */
  isAnew?: boolean
  /** Why it can't run for this clip. */
  blocked(clip: TimelineClip, media: MediaItem | null): string | null
  /** Makes the result. */
  work(task: ToolTask): Promise<MadeByTool>
  /** What was chosen for it; another choice may free the start button. */
  choice?: ReadableStore<unknown>
  /** A further control before the start button. */
  Leading?: () => ReactNode
  /** What it does, and what it sends where. */
  about?(): ReactNode
  /** What the section says about a result. */
  note?(marker: AiResultMarker): ReactNode
}

/** Why a clip gets no sound or film that goes along with its source. */
export const NOT_FORWARDS = 'Der Clip läuft rückwärts, steht still oder hat eine Zeitkurve'

const NO_CHOICE = createStore<unknown>(null)

/** Runs a tool and takes its result into the project; a stopped one leaves nothing. */
export async function runTool(tool: MediaTool, task: ToolTask) {
  const { clip, signal, setPhase, throwIfCancelled } = task
  const project = inOneStep(task.project, tool.title, Date.now())
  const spoken = tool.isSpokenAnew ? spokenWith(project, clip, tool.choice?.get()) : clip
  const heard = tool.isInstead ? ownSound(project, clip) : spoken
  const { translationOf, changeOf } = task.media ?? {}
  const madeOf =
    (tool.isTranslation && translationOf) ||
    (tool.isAnew && changeOf?.tool === tool.id && changeOf) ||
    (tool.isInstead && recordedBeside(project.state(), clip)) ||
    undefined
  const { from, ...shown } = asRecorded(project.state().media, heard, task.media, madeOf)
  const { media } = shown
  const { url, name, marker, kept: ready } = await tool.work({ ...task, ...shown, project })
  throwIfCancelled()
  if (!url) throw new Error('Kein Ergebnis erhalten.')
  setPhase('Speichern')
  const kept = ready ?? (await addAIResultToMediaLibrary(project, url, tool.kind, name, signal))
  if (kept.url !== url && url.startsWith('blob:')) URL.revokeObjectURL(url)
  const [take] = piecesOfTake(project.state(), clip)
  const later = from + (take?.later ?? 0)
  const begins =
    (tool.isBeside || tool.kind !== 'audio') && later ? { begins: (marker?.begins ?? 0) - later } : {}
  const earlier = everMadeOf(take ? markerOf(take.clip, tool.marker) : null)
  const value = {
    ...marker,
    ...begins,
    ...(earlier.length > 0 && { earlier }),
    mediaId: kept.mediaId,
    url: kept.url ?? url,
  }
  const looks = tool.isNewPicture ? [] : sameLooks(media, { ...value, type: tool.kind })
  const notes = take ? markerAction(project, clip.id, tool.marker, value) : []
  const source = media && { mediaId: media.id, from: marker?.begins ?? 0 }
  const updates = source && {
    ...(tool.isTranslation && { translationOf: source }),
    // Once more it is made of its own result: that stands where the film runs.
    ...((tool.kind !== 'audio' || tool.isAnew) &&
      !clip.isFreezeFrame && { changeOf: { ...source, tool: tool.id } }),
  }
  const origin: EditorAction[] = updates
    ? [{ type: 'UPDATE_MEDIA', payload: { mediaId: kept.mediaId, updates } }]
    : []
  project.apply([...looks, ...origin, ...notes])
  if (notes.length === 0)
    throw new Error(
      `Der Clip wurde inzwischen gelöscht oder zeigt etwas anderes. „${name}“ liegt bei den Medien.`,
    )
  return value
}

export function MediaToolSection({ tool, clip, media }: ToolClip & { tool: MediaTool }) {
  const { job, frame, marker, remove, start, place } = useClipTool(tool, clip)
  useStoreSelector(tool.choice ?? NO_CHOICE)
  const isInStep = tool.isBeside || tool.kind === 'video'
  const losesAlpha = tool.kind === 'video' && media?.traits?.hasAlpha
  const heard = useEditorSelector((state) => heardMedium(state, clip, media))
  const blocked =
    tool.blocked(clip, heard) ??
    (losesAlpha ? 'Durchsichtige Stellen gingen verloren' : null) ??
    (isInStep && !runsForwards(clip) ? NOT_FORWARDS : null)
  const begin = () => void start((context) => runTool(tool, { ...context, clip, media }))
  const note = marker?.mediaId && tool.note?.(marker)
  // While its last step is written, the section still changes its height under the pointer.
  const isReady = Boolean(marker?.mediaId) && !(job.running && isOfClip(clip.id, job.clipId))
  return (
    <AiToolSection
      {...frame}
      hasResult={Boolean(marker?.mediaId)}
      again
      blockedReason={blocked}
      onStart={begin}
      onDelete={() => void remove()}
      leading={tool.Leading && <tool.Leading />}
    >
      {!marker?.mediaId && blocked === null && tool.about && (
        <p className="text-muted text-xs">{tool.about()}</p>
      )}
      {note && <ResultNote onRedo={blocked === null && !job.running ? begin : undefined}>{note}</ResultNote>}
      {isReady && <AddToTimelineButton onClick={() => place(tool)} />}
    </AiToolSection>
  )
}
