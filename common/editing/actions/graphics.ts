import {
  applyGraphicCommand,
  asGraphicDocument,
  type GraphicDocument,
  type GraphicView,
  getGraphicCommand,
} from '@/common/graphics'
import type { EditorState } from '@/common/project'
import type { ActionDefinition } from '../reducer/definition'
import { withRecentEffect } from './effects'

interface GraphicCommandPayload {
  /** Names a graphic command. */
  id: string
  params?: object
  view?: GraphicView
  /** Commands in quick succession with the same key make one step. */
  coalesceKey?: string
  label?: string
}

/** The first edit makes a document that was built from a timeline one of its own. */
function asEdited(doc: GraphicDocument): GraphicDocument {
  if (!doc.settings.migratedFromTracks) return doc
  const { migratedFromTracks: _, ...settings } = doc.settings
  return { ...doc, settings }
}

function runCommand(state: EditorState, payload: GraphicCommandPayload | undefined): EditorState {
  if (typeof payload?.id !== 'string') return state
  const old = asGraphicDocument(state.graphicDocument)
  const next = applyGraphicCommand(old, payload, payload.view)
  if (next === old || !next) return state
  const changed = { ...state, graphicDocument: asEdited(next) }
  const effectId = (payload.params as { effectId?: unknown } | undefined)?.effectId
  const isNewEffect = payload.id === 'effect.add' && typeof effectId === 'string' && effectId !== ''
  return isNewEffect ? withRecentEffect(changed, effectId) : changed
}

const graphicCommand: ActionDefinition<GraphicCommandPayload> = {
  reduce: runCommand,
  undo: 'step',
  label: ({ id, label }) => label ?? getGraphicCommand(id)?.label ?? 'Grafik bearbeitet',
  mergeKey: ({ coalesceKey }) => (coalesceKey ? `GFX:${coalesceKey}` : undefined),
}

export const graphicActions = { GFX_COMMAND: graphicCommand }
