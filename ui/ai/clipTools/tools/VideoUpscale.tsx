import { useMemo } from 'react'
import { counted, distinct } from '@/common/basics'
import { compositionWith, type EditorAction, piecesOf } from '@/common/editing'
import { isSameSize } from '@/common/geometry'
import { canvasOf, type EditorState, type MediaItem, type TimelineClip } from '@/common/project'
import { inWords } from '@/common/reasons'
import { runsForwards } from '@/common/timeline'
import type { ExcerptsMade } from '@/making/excerpts'
import { type TimelineUpscale, upscaleNeed } from '@/making/upscale'
import { useEditorSelector } from '@/ui/editor/state'
import { SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { AiToolSection } from '../AiToolSection'
import type { TaskContext } from '../job'
import { NOT_FORWARDS } from '../MediaTool'
import { applyNewSource } from '../newSource'
import { markerAction } from '../results'
import { type ToolClip, useClipTool } from '../useClipTool'
import { needsSource } from './picture'

const TOOL = { id: 'video-upscale', title: 'KI-Hochskalierung', icon: 'hd', marker: 'aiUpscale' } as const

function upscaleNote({ done, failed }: TimelineUpscale, kept: number): string {
  const made = `${counted(done.length, 'Clip', 'Clips')} hochskaliert`
  const errors = distinct(failed.map(({ error }) => inWords(error))).join('; ')
  const left = kept > 0 && `${counted(kept, 'Clip', 'Clips')} mit durchsichtigen Stellen oder HDR unverändert`
  return [`${made}${errors && `, ${failed.length} nicht: ${errors}`}`, left].filter(Boolean).join('. ')
}

async function excerptNote({ done, failed }: ExcerptsMade): Promise<string> {
  const { excerptReport } = await import('@/making/excerpts')
  const lines = [...excerptReport(done), ...failed.map(({ name, error }) => `${name}: ${inWords(error)}`)]
  return lines.join(' · ') || 'Keine Clips aus langen Videos — nichts zu tun.'
}

const stepsOf = (context: TaskContext, before: EditorState, label: string = TOOL.title) => ({
  projectPath: context.project.path,
  signal: context.signal,
  onStatus: (text: string, percent?: number) => context.step(text.replace(/…$/, ''), percent),
  onProgress: (share: number) => context.setProgress(Math.floor(100 * share)),
  dispatch: (actions: EditorAction[]) => applyNewSource(context, before, actions, label),
})

export async function upscaleOne(context: TaskContext, clip: TimelineClip) {
  const before = context.project.state()
  const { upscaleTimeline } = await import('@/making/upscale')
  const { done, failed } = await upscaleTimeline(before, {
    ...stepsOf(context, before),
    isMeant: ({ id }) => id === clip.id,
    dispatch(actions) {
      const made = actions.find(({ type }) => type === 'ADD_MEDIA')?.payload as MediaItem
      const marker = { mediaId: made.id, size: `${made.width}×${made.height}` }
      // First: the new source moves what else is kept there.
      const note = markerAction(context.project, clip.id, 'aiUpscale', marker)
      applyNewSource(context, before, [...note, ...actions], TOOL.title)
    },
  })
  if (failed[0]) throw new Error(failed[0].error)
  return done.length > 0 ? null : 'Schon scharf genug — nichts zu tun.'
}

export async function upscaleAll(context: TaskContext) {
  const { upscaleTimeline } = await import('@/making/upscale')
  const before = context.project.state()
  const made = await upscaleTimeline(before, {
    ...stepsOf(context, before),
    isMeant: ({ id }) => piecesOf(compositionWith(context.project, id).state().tracks, id).length > 0,
  })
  const media = new Map(before.media.map((item) => [item.id, item]))
  const kept = before.tracks
    .flatMap(({ clips }) => clips)
    .filter(({ type }) => type === 'video')
    .filter((clip) => upscaleNeed(clip, media.get(clip.mediaId ?? ''), canvasOf(before)).isLeft)
  return upscaleNote(made, kept.length)
}

async function cutWorkingFiles(context: TaskContext) {
  const { makeExcerpts } = await import('@/making/excerpts')
  const before = context.project.state()
  return excerptNote(await makeExcerpts(before, stepsOf(context, before, 'Kurze Arbeitsdatei')))
}

export function VideoUpscaleSection({ clip, media }: ToolClip) {
  const { job, frame, marker, forget, start } = useClipTool(TOOL, clip)
  const canvas = useEditorSelector(canvasOf, isSameSize)
  const need = useMemo(() => upscaleNeed(clip, media, canvas), [clip, media, canvas])
  const blocked =
    needsSource(clip, media) ??
    (need.source ? null : 'Größe der Quelle unbekannt') ??
    (need.isLeft ? `Der Clip ${need.reason}` : null) ??
    (runsForwards(clip) ? null : NOT_FORWARDS)
  const run = async (task: (context: TaskContext) => Promise<string | null>) => {
    const note = await start(task)
    if (note) globalToast.info(note, 10_000)
  }
  const size = need.source && `${need.source.w}×${need.source.h}`
  return (
    <AiToolSection
      {...frame}
      hasResult={Boolean(marker?.mediaId)}
      again={need.needs}
      blockedReason={blocked}
      onStart={() => void run((context) => upscaleOne(context, clip))}
      onDelete={forget}
    >
      {size && !need.isLeft && (
        <p className="text-muted text-xs">
          {need.needs
            ? `${size} → ${need.width}×${need.height} (×${need.factor}, ${need.reason})`
            : `${size} — scharf genug`}
        </p>
      )}
      {marker?.size && <p className="text-xs">Hochskaliert auf {marker.size}.</p>}
      <SmallButton
        title="Jeden Clip der Timeline, der kleiner als 1080p gezeigt wird, hochskalieren"
        disabled={job.running}
        onClick={() => void run(upscaleAll)}
      >
        Alle Clips auf ≥1080p
      </SmallButton>
      <SmallButton
        title="Clips aus sehr langen Videos bekommen eine kurze eigene Datei — die Vorschau muss dann nicht das ganze Original laden"
        disabled={job.running}
        onClick={() => void run(cutWorkingFiles)}
      >
        Kurze Arbeitsdateien erstellen
      </SmallButton>
    </AiToolSection>
  )
}
