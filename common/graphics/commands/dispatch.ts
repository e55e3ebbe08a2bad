/*
 * Finds a command by its id and either asks whether it would run or runs it. Both ways go through
 * mayFail, and an empty result falls back to a general refusal or to the document as it was.
 */
import { mayFail } from '@/common/basics'
import type { GraphicDocument } from '../model/types'
import { type GraphicView, getGraphicCommand, graphicViewAt, type Verdict } from './registry'

interface GraphicCommandCall {
  id: string
  params?: object
}

type MaybeDocument = GraphicDocument | null | undefined

const defaultView = (doc: MaybeDocument) => graphicViewAt(doc?.settings?.activeCompId ?? null)

/** Whether a command would run, or why not, for people. */
export function canRunGraphicCommand(
  doc: MaybeDocument,
  { id, params = {} }: GraphicCommandCall,
  view: GraphicView = defaultView(doc),
): Verdict {
  const command = getGraphicCommand(id)
  if (!command) return 'Unbekannter Befehl'
  // Without a document, enabled is not asked at all, so a command that creates one has to check
  // its parameters in run.
  if (!doc) return command.createsDocument ? true : 'Kein Dokument'
  const verdict = mayFail(
    `[gfx] command enabled check failed ${id}`,
    () => command.enabled?.(doc, view, params) ?? true,
  )
  return verdict ?? 'Befehl nicht verfügbar'
}

/** The document after a command; the very same one when the command is refused, fails or does nothing. */
export function applyGraphicCommand(
  doc: MaybeDocument,
  { id, params = {} }: GraphicCommandCall,
  view: GraphicView = defaultView(doc),
): GraphicDocument | null {
  const kept = doc ?? null
  const command = getGraphicCommand(id)
  if (!command || (!doc && !command.createsDocument)) return kept
  const changed = mayFail(`[gfx] command failed ${id}`, () => {
    // Anything but true refuses, including a reason given as text.
    if (doc && command.enabled && command.enabled(doc, view, params) !== true) return kept
    return command.run(doc as GraphicDocument, params, view)
  })
  return changed ?? kept
}
