import type { EditorContextValue } from '@/ui/editor/state'
import { insertGraphicClipActions } from './insert'
import { loadGraphic } from './saved'

export interface GraphicProject {
  path: string
  name: string
}

interface Place {
  /** Seconds. */
  start: number
  trackId?: string | null
}

/** Lays a graphic project on the timeline of the open project. */
export async function placeGraphic(
  editor: EditorContextValue,
  { path, name }: GraphicProject,
  place: Place,
): Promise<void> {
  const doc = await loadGraphic(path)
  const { actions } = insertGraphicClipActions(editor.getState(), { ...place, doc, name, projectPath: path })
  if (actions.length === 0) throw new Error(`„${name}" hat keine Komposition.`)
  editor.apply(actions)
}
