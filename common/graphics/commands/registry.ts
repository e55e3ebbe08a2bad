import type { GraphicDocument } from '../model/types'

/** What a command may know of the screen besides its parameters. */
export interface GraphicView {
  activeCompId: string | null
  selectedLayerIds: readonly string[]
  selectedKeyIds: readonly string[]
  /** Ticks of the active composition. */
  time: number
}

/** What is seen of a composition at a time, with nothing selected. */
export const graphicViewAt = (activeCompId: string | null, time = 0): GraphicView => ({
  activeCompId,
  selectedLayerIds: [],
  selectedKeyIds: [],
  time,
})

/** Yes, or the reason why not, for people. */
export type Verdict = true | string

/** What has to hold for a command; later checks run only when the earlier ones passed. */
export type Needs = Verdict | boolean | readonly (() => Needs)[]

export const INVALID_VALUE = 'Ungültiger Wert'

/** The first reason against it, or yes. */
function verdictOf(needs: Needs): Verdict {
  if (!Array.isArray(needs)) return (needs as Verdict | boolean) || INVALID_VALUE
  for (const check of needs) {
    const verdict = verdictOf(check())
    if (verdict !== true) return verdict
  }
  return true
}

/** Parameters as they come in: from menus, but also from an assistant. */
export type Unchecked<Params> = { readonly [Name in keyof Params]?: unknown }

export interface GraphicChange<Params = object> {
  id: string
  /** In menus and in the history. */
  label: string
  /** Menu and, if it has one, the group in it, where these are others than those of its family. */
  menu?: readonly string[]
  shortcut?: string
  /** Works without a document. */
  createsDocument?: boolean
  enabled?(doc: GraphicDocument, view: GraphicView, params: Unchecked<Params>): Verdict
  /** Gives the very same document when there is nothing to do. Called only with parameters that `enabled` accepts. */
  run(doc: GraphicDocument, params: Params, view: GraphicView): GraphicDocument
}

export interface GraphicCommand extends GraphicChange {
  menu: readonly string[]
}

interface Definition<Params> extends Omit<GraphicChange<Params>, 'enabled'> {
  enabled(doc: GraphicDocument, view: GraphicView, params: Unchecked<Params>): Needs
}

/** Lets a command of a list state its own parameters. */
export const command = <Params>(definition: Definition<Params>) =>
  ({
    ...definition,
    enabled: (doc, view, params) => verdictOf(definition.enabled(doc, view, params as Unchecked<Params>)),
  }) as GraphicChange

const commands = new Map<string, GraphicCommand>()

export function registerGraphicCommand(definition: GraphicCommand): GraphicCommand {
  if (commands.has(definition.id)) throw new Error(`Befehl bereits registriert: ${definition.id}`)
  commands.set(definition.id, definition)
  return definition
}

export const getGraphicCommand = (id: string): GraphicCommand | undefined => commands.get(id)

export const listGraphicCommands = (): GraphicCommand[] => [...commands.values()]
