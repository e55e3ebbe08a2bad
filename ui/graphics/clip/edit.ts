import { actionWith } from '@/common/editing'
import {
  buildGraphicClip,
  type GraphicClip,
  graphicDocumentOfState,
  resolveGraphicComp,
  withFreshGraphic,
} from '@/common/graphics'
import { takenNames } from '@/common/names'
import { createEditorState, findClip, type TimelineClip, timelineStateOf } from '@/common/project'
import { desktop } from '@/host/bridge'
import { loadSavedGraphic, uniqueName } from '@/making/world/projects'
import type { EditorContextValue } from '@/ui/editor/state'
import { openOtherProject } from '@/ui/menu'
import { findGraphicProject, type GraphicPlace } from './project'

/** Changes a clip as it is and where it lies by now. */
function changeClip(
  { getState, apply }: EditorContextValue,
  id: string,
  change: (clip: GraphicClip) => TimelineClip,
  label: string,
) {
  const place = findClip(getState().tracks, id)
  if (!place) return
  const clips = place.track.clips.map((one) => (one.id === id ? change(one as GraphicClip) : one))
  apply([actionWith('BATCH_UPDATE_TRACKS', { updates: { [place.track.id]: { clips } } })], { label })
}

/** A drawn graphic gets a project of its own when somebody wants to work on it, and not before. */
async function saveAsProject(clip: GraphicClip, filmName: string): Promise<GraphicPlace> {
  const { projectAPI, timelineAPI } = desktop()
  const { comp, meta } = resolveGraphicComp(clip)!
  const resolution = { width: comp.width, height: comp.height }
  const name = uniqueName(`${filmName || 'Grafik'} – ${clip.title}`, takenNames(await projectAPI.listAll()))
  const options = {
    projectType: 'graphic' as const,
    resolution,
    fps: meta.fpsValue,
    keepCurrentProject: true,
  }
  const made = await projectAPI.create(name, options)
  if (!made.success) throw new Error(made.error)
  const empty = createEditorState()
  const state = {
    ...empty,
    projectName: name,
    fps: meta.fpsValue,
    canvasSettings: { ...empty.canvasSettings, ...resolution },
    graphicDocument: clip.graphicDocument,
  }
  const saved = await timelineAPI.save(made.projectPath, timelineStateOf(state), true)
  if (!saved.success) throw new Error(saved.error)
  return { graphicProjectId: made.projectId, graphicProjectPath: made.projectPath }
}

/** Opens the graphic that a clip shows, in place of the film. */
export async function editGraphic(editor: EditorContextValue, clip: GraphicClip): Promise<void> {
  const known = await findGraphicProject(clip)
  if (known) return openOtherProject(known)
  const place = await saveAsProject(clip, editor.getState().projectName)
  changeClip(editor, clip.id, (now) => ({ ...now, ...place }), 'Grafik als Projekt')
  openOtherProject(place.graphicProjectPath!)
}

/** Has a clip show its graphic as it was saved last. */
export async function refreshGraphic(editor: EditorContextValue, clip: GraphicClip): Promise<void> {
  const path = await findGraphicProject(clip)
  if (!path) throw new Error('Das Projekt dieser Grafik gibt es nicht mehr.')
  const doc = graphicDocumentOfState(await loadSavedGraphic(path))
  const fresh = buildGraphicClip({ doc })
  if (!fresh) throw new Error('Die Grafik hat keine Komposition.')
  changeClip(editor, clip.id, (now) => withFreshGraphic(now, fresh), 'Grafik neu geladen')
}
