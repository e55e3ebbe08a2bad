import { GRAPHIC_CLIP_TYPE, type GraphicClip, graphicDocumentOfState, valuesEqual } from '@/common/graphics'
import { wholeCompositions } from '@/common/project'
import { loadSavedGraphic } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'
import { refreshGraphic } from './edit'
import { findGraphicProject } from './project'

type Film = Pick<EditorContextValue, 'getState'>

/** One clip of each graphic whose project was saved with another look since it came into the film. */
async function changedGraphics({ getState }: Film): Promise<GraphicClip[]> {
  const clips = wholeCompositions(getState()).flatMap(({ tracks }) => tracks.flatMap((track) => track.clips))
  const graphics = new Map<string, GraphicClip>()
  for (const clip of clips as GraphicClip[]) {
    const place = clip.graphicProjectId ?? clip.graphicProjectPath
    if (clip.type === GRAPHIC_CLIP_TYPE && place && !graphics.has(place)) graphics.set(place, clip)
  }
  const found: GraphicClip[] = []
  for (const clip of graphics.values()) {
    const path = await findGraphicProject(clip)
    const saved = path && graphicDocumentOfState(await loadSavedGraphic(path))
    const { items } = clip.graphicDocument as { items?: unknown }
    if (saved && !valuesEqual(JSON.parse(JSON.stringify(saved.items)), items)) found.push(clip)
  }
  return found
}

export interface ChangedGraphics {
  message: string
  /** Brings them into the film as they were saved last. */
  refresh(): Promise<void>
}

/** What to say of graphics that were changed in their projects; null where the film shows them all as they are. */
export async function tellChanged(editor: EditorContextValue): Promise<ChangedGraphics | null> {
  const clips = await changedGraphics(editor)
  if (clips.length === 0) return null
  return {
    message:
      clips.length === 1
        ? `Die Grafik „${clips[0]!.title}“ sieht in ihrem Projekt anders aus als im Film.`
        : `${clips.length} Grafiken sehen in ihren Projekten anders aus als im Film.`,
    async refresh() {
      for (const clip of clips) await refreshGraphic(editor, clip)
    },
  }
}
