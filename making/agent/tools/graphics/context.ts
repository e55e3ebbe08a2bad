import type { OpenProject } from '@/common/editing'
import { asGraphicDocument, findComp, layerIn } from '@/common/graphics'
import { findClip } from '@/common/project'
import { secondsToTicks } from '@/common/time'
import { GraphicEditRunner } from '../../graphics/runner'
import { refuse, withWarnings } from '../input'

/** The graphic that is being edited, and the playhead in it; null in a film. A layer is changed where it lies. */
export function graphicContext(project: OpenProject, layerId?: unknown) {
  const state = project.state()
  const doc = asGraphicDocument(state.graphicDocument)
  if (!doc) return null
  const ids = [doc.settings.activeCompId, ...doc.items.map(({ id }) => id)].filter((id) => findComp(doc, id))
  const holder = ids.find((id) => layerIn(doc, id, layerId))
  const compId = holder ?? ids[0] ?? refuse('the graphic has no composition')
  return { doc, compId, t: secondsToTicks(state.playheadPosition || 0) }
}
export type GraphicContext = NonNullable<ReturnType<typeof graphicContext>>

/** Builds on a working copy of the graphic and hands over what came of it. */
export function editGraphic(
  project: OpenProject,
  { doc, compId }: GraphicContext,
  build: (runner: GraphicEditRunner) => Record<string, unknown>,
) {
  const runner = new GraphicEditRunner(doc, compId)
  const fields = build(runner)
  if (runner.actions.length === 0) refuse(runner.warnings.join(' ') || 'nothing to change')
  project.apply(runner.actions)
  return { ...fields, ...withWarnings(runner.warnings) }
}

/** Ids from before a timeline became a graphic still stand in some conversations. */
export function requireLayer(project: OpenProject, { doc, compId }: GraphicContext, layerId: string) {
  if (findComp(doc, compId)!.layers.some(({ id }) => id === layerId)) return
  const hint = findClip(project.state().tracks, layerId)
    ? ` (${layerId} is a clip id from before the graphic became a composition)`
    : ''
  refuse(`layer ${layerId} not found${hint} — call list_graphic for the layer ids`)
}

export const shapeClip = (project: OpenProject, clipId: string) =>
  findClip(project.state().tracks, clipId) ??
  refuse(`shape ${clipId} not found — call list_graphic for the ids`)
