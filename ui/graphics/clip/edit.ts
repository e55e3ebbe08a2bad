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

const isThere = async (path: string | null) =>
  path !== null && (await desktop().fs.exists(`${path}/project.json`)).exists

/** A drawn graphic gets a project of its own when somebody wants to work on it, and not before. */
async function saveAsProject(clip: GraphicClip, filmName: string): Promise<string> {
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
  return made.projectPath
}

/** Opens the graphic that a clip shows, in place of the film. */
export async function editGraphic(editor: EditorContextValue, clip: GraphicClip): Promise<void> {
  const { graphicProjectPath: known } = clip
  if (await isThere(known)) return void openOtherProject(known!)
  const path = await saveAsProject(clip, editor.getState().projectName)
  const named = (now: GraphicClip) => ({ ...now, graphicProjectPath: path }) as GraphicClip
  changeClip(editor, clip.id, named, 'Grafik als Projekt')
  openOtherProject(path)
}

/** Has a clip show its graphic as it was saved last. */
export async function refreshGraphic(editor: EditorContextValue, clip: GraphicClip): Promise<void> {
  if (!(await isThere(clip.graphicProjectPath)))
    throw new Error('Das Projekt dieser Grafik gibt es nicht mehr.')
  const doc = graphicDocumentOfState(await loadSavedGraphic(clip.graphicProjectPath!))
  const fresh = buildGraphicClip({ doc })
  if (!fresh) throw new Error('Die Grafik hat keine Komposition.')
  changeClip(editor, clip.id, (now) => withFreshGraphic(now, fresh), 'Grafik neu geladen')
}
