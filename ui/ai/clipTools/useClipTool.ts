import { messageOf } from '@/common/basics'
import { clipsOfFilm, findClip, type MediaItem, type TimelineClip } from '@/common/project'
import { currentProject } from '@/making/world/projects'
import { keyStatus } from '@/making/world/proxy'
import { askConfirm } from '@/ui/editor/kit'
import { removeMedia } from '@/ui/editor/media'
import { useEditor, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { type TaskContext, useAiJob } from './job'
import { type Placing, placeResult } from './place'
import { forgetActions, type MarkerKey, markerOf, mediaOf } from './results'

export interface ToolClip {
  clip: TimelineClip
  media: MediaItem | null
}

/** The clip that the inspector shows, with its medium. */
export function useToolClip(): ToolClip | null {
  const clip = useEditorSelector(({ tracks, selectedClipId }) =>
    selectedClipId ? (findClip(tracks, selectedClipId)?.clip ?? null) : null,
  )
  const media = useEditorSelector((state) => state.media.find(({ id }) => id === clip?.mediaId) ?? null)
  return clip && { clip, media }
}

export interface ClipTool {
  id: string
  title: string
  icon: string
  marker: MarkerKey
}

/** What the tools have in common: a job, a memory on the clip, and how a result goes. */
export function useClipTool({ id, title, icon, marker: key }: ClipTool, clip: TimelineClip) {
  const editor = useEditor()
  const job = useAiJob(id)
  useStoreSelector(keyStatus)
  const marker = markerOf(clip, key)

  /** What the tool makes of another clip goes on. */
  const endOwn = () => {
    if (job.clipId === clip.id) job.reset()
  }

  const made = mediaOf(marker)

  const removed = { label: `${title}: Ergebnis entfernt` }
  /** Its media go too, unless clips play them. */
  const remove = async () => {
    const isPlayed = clipsOfFilm(editor.getState()).some(({ mediaId }) => mediaId && made.includes(mediaId))
    const question = {
      title: `${title}-Ergebnis entfernen?`,
      text: 'Es verschwindet auch aus den Medien und müsste neu gemacht werden.',
      confirmLabel: 'Entfernen',
    }
    if (isPlayed) globalToast.info('Ergebnis liegt auf der Timeline — Medien bleiben erhalten.')
    else if (made.length > 0 && !(await askConfirm(question))) return
    editor.inOneStep(() => {
      if (!isPlayed) void removeMedia(editor, made)
      forget()
    }, removed)
  }
  const forget = () => {
    editor.apply(forgetActions({ state: editor.getState }, clip, key), removed)
    endOwn()
  }

  return {
    job,
    /** What its section begins with. */
    frame: { title, icon, job, clipId: clip.id },
    marker,
    remove,
    forget,
    endOwn,
    start: <Result>(task: (context: TaskContext) => Promise<Result>) =>
      job.run(task, { clipId: clip.id, title }),
    place(how: Placing = {}) {
      const project = currentProject.get()
      if (!project || !marker?.mediaId) return
      try {
        const start = placeResult(project, clip, marker, how)
        if (start !== null) return editor.zoom.bringIntoView(start)
        globalToast.info('Das Ergebnis liegt nicht mehr in den Medien.')
        forget()
      } catch (error) {
        globalToast.info(messageOf(error))
      }
    },
  }
}
