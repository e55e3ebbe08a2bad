import { compositionWith } from '@/common/editing'
import { isRemapped, mediumOf, type Point, type TimelineClip } from '@/common/project'
import { sourceStretchOf } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { importRender } from '@/ui/editor/media'
import type { EditorContextValue } from '@/ui/editor/state'
import { filledPieces } from './filledSource'

const CHANGED = 'Der Clip wurde inzwischen geändert oder gesperrt. Der neue Film liegt bei den Medien.'

interface Hole {
  /** Source seconds of the picture in which it was drawn. */
  from: number
  /** Percent of the picture. */
  outline: Point[]
}

/** Has a clip play a copy of its film in which something is gone; the film itself stays in the pool. */
export async function fillClip(
  editor: EditorContextValue,
  clip: TimelineClip,
  { from, outline }: Hole,
  { signal, onProgress }: { signal: AbortSignal; onProgress(percent: number): void },
) {
  const project = compositionWith(currentProject.get()!, clip.id)
  const medium = mediumOf(clip, editor.getState().media)
  const found = sourceStretchOf(clip, medium)
  if (medium?.traits?.hasAlpha) throw new Error('Durchsichtige Stellen gingen dabei verloren.')
  if (!found) throw new Error('Die Datei dieses Clips liegt nicht auf diesem Computer.')
  // Times that were drawn freely mean the whole film.
  const stretch = isRemapped(clip) ? { ...found, start: 0 } : found
  const projectPath = editor.view.get().currentProjectPath
  const title = (clip.title || medium?.name || 'Clip').replace(/\.\w{2,4}$/, '')
  const name = `${title} ohne Entferntes`
  const place = await desktop().exportAPI.renderPath(name, projectPath)
  if (!place.success) throw new Error(place.error)
  const output = place.path
  const part = await desktop().motion.fill(
    { ...stretch, from, hole: outline, output },
    { signal, onProgress },
  )
  const filled = await importRender(editor, { path: output, name: `${name}.mp4`, type: 'video/mp4' })
  if (!filled) throw new Error('Der fertige Film konnte nicht ins Projekt übernommen werden.')
  const { actions, isWhole } = filledPieces(project.state().tracks, clip, medium, filled, part)
  project.apply(actions, { label: 'Aus dem Bild entfernen' })
  if (!isWhole) throw new Error(CHANGED)
}
