import {
  compsWithin,
  findComp,
  GRAPHIC_CLIP_TYPE,
  type GraphicClip,
  type GraphicDocument,
  graphicDocumentOfState,
  valuesEqual,
} from '@/common/graphics'
import { inNewPlace } from '@/common/media'
import { wholeCompositions } from '@/common/project'
import { currentProject, loadSavedGraphic } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'
import { hasOnlyFilm, refreshEach } from './edit'
import { findGraphicProject } from './project'

/** All that the picture of a composition is made of. */
const looksOf = (doc: GraphicDocument, compId: string) =>
  JSON.parse(JSON.stringify([compId, ...compsWithin(doc, compId)].map((id) => findComp(doc, id))))

/** One clip of each graphic whose project was saved with another look of what a clip shows since it came into the film. */
async function changedGraphics({ getState }: Pick<EditorContextValue, 'getState'>): Promise<GraphicClip[]> {
  const clips = wholeCompositions(getState()).flatMap(({ tracks }) => tracks.flatMap((track) => track.clips))
  const film = currentProject.get()?.path
  const projects = new Map<string, { path: string; doc: GraphicDocument | null }>()
  const found = new Map<string, GraphicClip>()
  for (const clip of clips as GraphicClip[]) {
    const { graphicDocument, graphicCompId } = clip
    const place = clip.graphicProjectId ?? clip.graphicProjectPath
    if (clip.type !== GRAPHIC_CLIP_TYPE || !place || found.has(place)) continue
    if (!projects.has(place)) {
      const path = await findGraphicProject(clip)
      const doc = path ? graphicDocumentOfState(await loadSavedGraphic(path, null)) : null
      projects.set(place, { path: path ?? '', doc })
    }
    const { path, doc } = projects.get(place)!
    if (!doc || hasOnlyFilm(clip, doc)) continue
    // The film may have the same pictures in its own folder.
    const shown = film ? inNewPlace(graphicDocument, film, path) : graphicDocument
    if (!valuesEqual(looksOf(doc, graphicCompId), looksOf(shown, graphicCompId))) found.set(place, clip)
  }
  return [...found.values()]
}

/** What to say of graphics that were changed in their projects; null where the film shows them all as they are. */
export async function tellChanged(editor: EditorContextValue) {
  const clips = await changedGraphics(editor)
  if (clips.length === 0) return null
  return {
    message:
      clips.length === 1
        ? `Die Grafik „${clips[0]!.title}“ sieht in ihrem Projekt anders aus als im Film.`
        : `${clips.length} Grafiken sehen in ihren Projekten anders aus als im Film.`,
    /** Brings them into the film as they were saved last. */
    refresh: () => refreshEach(editor, clips),
  }
}
