/*
 * Runs graphic commands on the document in the editor state and builds that document from timeline
 * clips when a project has none. A command goes through runCommand, which hands back the same
 * state object when nothing changed, and its step is then named from the payload and the state
 * after it. Migration is a silent action; it marks its document with migratedFromTracks, and the
 * first command that changes the document takes the mark away again.
 */
import { counted } from '@/common/basics'
import {
  applyGraphicCommand,
  asGraphicDocument,
  findProperty,
  type GraphicDocument,
  type GraphicView,
  getGraphicCommand,
  graphicDocumentFromTracks,
  hasGraphicConvertibleClips,
  layerIn,
} from '@/common/graphics'
import { canvasOf, type EditorState } from '@/common/project'
import { type ActionDefinition, silent } from '../reducer/definition'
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

/**
 * A missing id, a command without a result and one that returns the very same document all give
 * back the state object itself, so callers can tell by identity that nothing happened.
 */
function runCommand(state: EditorState, payload: GraphicCommandPayload | undefined): EditorState {
  if (typeof payload?.id !== 'string') return state
  const old = asGraphicDocument(state.graphicDocument)
  const next = applyGraphicCommand(old, payload, payload.view)
  if (next === old || !next) return state
  const changed = { ...state, graphicDocument: asEdited(next) }
  // Only effect.add with a non-empty effectId goes on to withRecentEffect; params is untyped,
  // hence the check at run time.
  const effectId = (payload.params as { effectId?: unknown } | undefined)?.effectId
  const isNewEffect = payload.id === 'effect.add' && typeof effectId === 'string' && effectId !== ''
  return isNewEffect ? withRecentEffect(changed, effectId) : changed
}

/**
 * Rounds to two decimals with a comma: 33.333 becomes "33,33", and [50, 33.333] becomes "50 ×
 * 33,33". A string passes as it is; a list with anything but numbers gives null.
 */
const numbers = (value: unknown): string | null => {
  const list = Array.isArray(value) ? value : [value]
  if (!list.every((entry) => typeof entry === 'number')) return typeof value === 'string' ? value : null
  return list.map((entry) => String(Math.round(entry * 100) / 100).replace('.', ',')).join(' × ')
}

/** "Titel: Deckkraft 50" says more than that some property was set. */
function setInWords({ id, params }: GraphicCommandPayload, state?: Pick<EditorState, 'graphicDocument'>) {
  const { compId, layerId, path, value } = (params ?? {}) as Record<string, unknown>
  if (id !== 'prop.set' || typeof layerId !== 'string' || typeof path !== 'string') return null
  // The layer is looked up in the state passed in, which for a step's label is the one after the
  // edit.
  const layer = layerIn(asGraphicDocument(state?.graphicDocument), compId, layerId)
  const property = layer && findProperty(layer, path)
  if (!layer || !property) return null
  const text = numbers(value)
  // A text of 24 characters or more is left out, and the label then ends with the property's name.
  return `${layer.name}: ${property.name}${text && text.length < 24 ? ` ${text}` : ''}`
}

const graphicCommand: ActionDefinition<GraphicCommandPayload> = {
  reduce: runCommand,
  undo: 'step',
  // The first name that is neither null nor undefined wins, so an empty label in the payload would
  // still be used.
  label: (payload, after) =>
    payload.label ??
    setInWords(payload, after) ??
    getGraphicCommand(payload.id)?.label ??
    'Grafik bearbeitet',
  mergeKey: ({ coalesceKey }) => (coalesceKey ? `GFX:${coalesceKey}` : undefined),
  isLook: ({ id }) => id === 'comp.setActive',
}

interface MigratePayload {
  canvas?: { width?: number; height?: number; backgroundColor?: string }
  fps?: number
  duration?: number
}

/** Older graphic projects hold clips; the graphic editor works on a document made from them once. */
function migrateFromTracks(state: EditorState, payload: MigratePayload | undefined): EditorState {
  // Warnings belong to the run that made them. With none to clear, the same state object is
  // returned.
  const unchanged = state.graphicMigrationWarnings?.length
    ? { ...state, graphicMigrationWarnings: [] }
    : state
  if (state.graphicDocument || !hasGraphicConvertibleClips(state.tracks)) return unchanged
  // The payload comes first, then the project's own rate, then 30. A width or height of 0 below
  // counts as not given and falls back to the project's canvas.
  const { canvas = {}, fps = state.fps || 30, duration } = payload ?? {}
  const size = canvasOf(state)
  const { doc, skipped, warnings } = graphicDocumentFromTracks(
    state.tracks,
    {
      width: canvas.width || size.width,
      height: canvas.height || size.height,
      backgroundColor: canvas.backgroundColor || state.canvasSettings?.backgroundColor,
    },
    fps,
    duration,
  )
  // When the first composition has no layers, no document is stored, so a later run can try again.
  if (!doc.items[0]?.comp.layers.length) return unchanged
  const settings = { ...doc.settings, migratedFromTracks: true }
  const lost = skipped.length > 0 ? [counted(skipped.length, 'Medien-Clip fehlt', 'Medien-Clips fehlen')] : []
  return {
    ...state,
    graphicDocument: { ...doc, settings },
    graphicMigrationWarnings: [...lost, ...warnings],
  }
}

export const graphicActions = {
  GFX_COMMAND: graphicCommand,
  GFX_MIGRATE_FROM_TRACKS: silent<MigratePayload | undefined>(migrateFromTracks),
}
