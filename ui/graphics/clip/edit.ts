import { doEach } from '@/common/async'
import { generateId } from '@/common/basics'
import { actionWith, type EditOptions, type EditorAction, isHeld, resizedClip } from '@/common/editing'
import {
  buildGraphicClip,
  findComp,
  GRAPHIC_CLIP_TYPE,
  type GraphicClip,
  type GraphicDocument,
  graphicDocumentOfState,
  resolveGraphicComp,
  valuesEqual,
  withFreshGraphic,
} from '@/common/graphics'
import { takenNames } from '@/common/names'
import {
  canvasOf,
  createEditorState,
  type TimelineClip,
  type TimelineTrack,
  timelineStateOf,
  wholeCompositions,
} from '@/common/project'
import { orThrow } from '@/common/results'
import { parentIdOf } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject, loadSavedGraphic, uniqueName, withOwnPictures } from '@/making/world/projects'
import { chosenWith } from '@/ui/editor/commands'
import type { EditorContextValue } from '@/ui/editor/state'
import { openOtherProject } from '@/ui/menu'
import { globalToast } from '@/ui/shell/toast'
import { firstComp } from '../firstComp'
import { findGraphicProject, type GraphicPlace } from './project'

/** Whether two clips show one graphic: that of a project, or one that was drawn into the film and copied there. */
function showSame(one: GraphicClip, other: TimelineClip): other is GraphicClip {
  if (other.type !== GRAPHIC_CLIP_TYPE) return false
  const { graphicProjectId: id, graphicProjectPath: path, graphicDocument } = other as GraphicClip
  if (one.graphicProjectId || id) return one.graphicProjectId === id
  if (one.graphicProjectPath || path) return one.graphicProjectPath === path
  return valuesEqual(one.graphicDocument, graphicDocument)
}

/** Changes a clip, and all others of the film that show the same graphic, as they are and where they lie by now. */
function changeUses(
  { getState, apply }: Pick<EditorContextValue, 'getState' | 'apply'>,
  clip: GraphicClip,
  change: (clip: GraphicClip) => TimelineClip,
  options: EditOptions,
) {
  const actions = wholeCompositions(getState()).flatMap(({ id: compositionId, tracks }): EditorAction[] => {
    const isUse = (track: TimelineTrack, one: TimelineClip) =>
      one.id === clip.id || (!isHeld(track, one) && showSame(clip, one))
    const uses = tracks.flatMap((track) => track.clips.filter((one) => isUse(track, one)) as GraphicClip[])
    const fresh = new Map(uses.map((one) => [one.id, { now: change(one), was: one }]))
    const next = (track: TimelineTrack, one: TimelineClip) => {
      const own = fresh.get(one.id)?.now ?? one
      // A locked one that changed would hold all of it back.
      const leader = isHeld(track, one) ? undefined : fresh.get(parentIdOf(one) ?? '')
      const by = Number(leader?.was.props?.scale) / Number(leader?.now.props?.scale)
      // What hangs on a graphic counts in its scale, too.
      return by > 0 && by !== 1 ? resizedClip(own, { width: 1, height: 1 }, { width: by, height: by }) : own
    }
    const changed = tracks.filter((track) => track.clips.some((one) => next(track, one) !== one))
    const updates = Object.fromEntries(
      changed.map((track) => [track.id, { clips: track.clips.map((one) => next(track, one)) }]),
    )
    const action = actionWith('BATCH_UPDATE_TRACKS', { updates })
    return changed.length > 0 ? [actionWith('IN_COMPOSITION', { compositionId, action })] : []
  })
  if (actions.length > 0) apply(actions, options)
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
  const made = orThrow(await projectAPI.create(name, options))
  const empty = createEditorState()
  const state = {
    ...empty,
    projectName: name,
    fps: meta.fpsValue,
    canvasSettings: { ...empty.canvasSettings, ...resolution },
    graphicDocument: await withOwnPictures(
      clip.graphicDocument,
      currentProject.get()!.path,
      made.projectPath,
    ),
  }
  orThrow(await timelineAPI.save(made.projectPath, timelineStateOf(state), true))
  return { graphicProjectId: made.projectId, graphicProjectPath: made.projectPath }
}

/** Opens the graphic that a clip shows, in place of the film. */
export async function editGraphic(editor: EditorContextValue, clip: GraphicClip): Promise<void> {
  const known = await findGraphicProject(clip)
  if (known) {
    firstComp.set(clip.graphicCompId)
    return openOtherProject(known)
  }
  const place = await saveAsProject(clip, editor.getState().projectName)
  changeUses(editor, clip, (now) => ({ ...now, ...place }), { label: 'Grafik als Projekt' })
  firstComp.set(clip.graphicCompId)
  openOtherProject(place.graphicProjectPath!)
}

/** Whether a clip shows a composition that was deleted in its graphic since: in the film it stays. */
export const hasOnlyFilm = ({ graphicCompId, graphicDocument }: GraphicClip, saved: GraphicDocument) =>
  !findComp(saved, graphicCompId) && graphicDocument.items.some(({ id }) => findComp(saved, id))

async function refreshGraphic(editor: EditorContextValue, clip: GraphicClip, partOf: string): Promise<void> {
  const path = await findGraphicProject(clip)
  if (!path) throw new Error('Das Projekt dieser Grafik gibt es nicht mehr.')
  const doc = graphicDocumentOfState(await loadSavedGraphic(path))
  if (!doc || !buildGraphicClip({ doc })) throw new Error('Die Grafik hat keine Komposition.')
  if (hasOnlyFilm(clip, doc)) throw new Error('Diese Komposition wurde in der Grafik gelöscht.')
  // Each clip keeps the composition that it shows.
  const freshOf = (now: GraphicClip) => buildGraphicClip({ doc, compId: now.graphicCompId })!
  const canvas = canvasOf(editor.getState())
  const refreshed = (now: GraphicClip) =>
    hasOnlyFilm(now, doc) ? now : withFreshGraphic(now, freshOf(now), canvas)
  changeUses(editor, clip, refreshed, { label: 'Grafik neu geladen', partOf })
}

/** Has clips, and wherever else the film uses them, show their graphics as they were saved last; tells of those that can't. */
export async function refreshEach(editor: EditorContextValue, clips: readonly GraphicClip[]): Promise<void> {
  const step = generateId('graphics')
  const { left } = await doEach(clips, (clip) => refreshGraphic(editor, clip, step))
  if (left) globalToast.error(`Grafik: ${left}`)
}

/** The same for each graphic that is chosen with one. */
export function refreshGraphics(editor: EditorContextValue, clip: GraphicClip): Promise<void> {
  const chosen = chosenWith(editor.getState(), clip, ({ type }) => type === GRAPHIC_CLIP_TYPE)
  const graphics = chosen.map((one) => one.clip as GraphicClip).filter((one) => one.graphicProjectPath)
  const isFirst = (one: GraphicClip, at: number) => graphics.findIndex((other) => showSame(other, one)) === at
  return refreshEach(editor, graphics.filter(isFirst))
}
