/*
 * Puts a saved graphic project into the open film, either as one clip that holds the graphic's
 * document or as layers on tracks of their own. Both ways load the project first and read the
 * editor's state only after that wait, so the actions fit the film as it is by then. Both throw
 * before anything is applied when there is nothing to insert, and both select what they inserted
 * within the same apply call.
 */
import { counted } from '@/common/basics'
import { buildInsertGraphicActions, insertGraphicClipActions } from '@/common/editing'
import { graphicDocumentOfState } from '@/common/graphics'
import { findClip, type ProjectListEntry } from '@/common/project'
import { loadSavedGraphic } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'

export type GraphicProject = Pick<ProjectListEntry, 'id' | 'path' | 'name'>

interface Place {
  /** Seconds. */
  start: number
  trackId?: string | null
}

/** Lays a graphic project on the timeline of the open project, chosen and in sight: it may land behind others. */
export async function placeGraphic(
  editor: EditorContextValue,
  { id: projectId, path, name }: GraphicProject,
  place: Place,
): Promise<void> {
  const doc = graphicDocumentOfState(await loadSavedGraphic(path), (count) =>
    globalToast.warning(`„${name}“: ${counted(count, 'Medien-Clip fehlt', 'Medien-Clips fehlen')}`),
  )
  const { actions, clip } = insertGraphicClipActions(editor.getState(), {
    ...place,
    doc,
    name,
    projectId,
    projectPath: path,
  })
  if (!clip) throw new Error(`„${name}" hat keine Komposition.`)
  editor.apply([...actions, { type: 'SELECT_CLIP', payload: clip.id }])
  // The clip may lie elsewhere than at the start that was asked for, so it is looked up again in
  // the new state before the view moves to it.
  const landed = findClip(editor.getState().tracks, clip.id)
  if (landed) editor.zoom.bringIntoView(landed.clip.start)
}

/** Lays what a graphic consists of on tracks of their own. Answers what could not come along. */
export async function placeGraphicLayers(
  editor: EditorContextValue,
  { path, name }: GraphicProject,
  start: number,
): Promise<string[]> {
  const plan = buildInsertGraphicActions(await loadSavedGraphic(path), editor.getState(), { start, name })
  if (plan.actions.length === 0) throw new Error(`„${name}" enthält keine Formen oder Texte.`)
  editor.apply([...plan.actions, { type: 'SELECT_CLIPS', payload: plan.clipIds }], {
    label: 'Grafik als Ebenen eingefügt',
  })
  const left = plan.skipped > 0 ? [`${plan.skipped} Medien-Clip(s) der Grafik wurden nicht übernommen.`] : []
  return [...left, ...plan.lostFeatures]
}
