/*
 * Builds commands that work on layers or on one property, so that each command states only its own
 * needs and its change. The address is checked first, then the command's needs, and only then does
 * run hand each addressed layer to change. Both steps get the same surroundings: document,
 * composition and view. The run functions do not check again and rely on the caller having asked
 * enabled.
 */
import { findComp, findLayer } from '../model/document'
import type { GraphicCompBody, GraphicDocument, GraphicLayer, GraphicLeaf } from '../model/types'
import { checkLayers, layerIdsOf, REFUSALS } from './guards'
import { isPseudoPropertyPath, resolveCommandProperty, resolveUidPath } from './properties'
import { command, type GraphicChange, type GraphicView, type Needs, type Unchecked } from './registry'
import { updateLayer, updateLayers } from './updates'

export interface OneLayer {
  compId: string
  layerId: string
}

export interface SomeLayers {
  compId: string
  layerIds?: readonly string[]
  layerId?: string
}

export interface PropertyOfLayer extends OneLayer {
  path: string
}

/** Where a command works. */
interface Place {
  doc: GraphicDocument
  comp: GraphicCompBody
  view: GraphicView
}

interface LayerChange<Params> extends Omit<GraphicChange, 'enabled' | 'run'> {
  /** What has to hold besides that its layers are there and nobody has locked them. */
  needs?(params: Unchecked<Params>, place: Place & { layers: readonly GraphicLayer[] }): Needs
  change(layer: GraphicLayer, params: Params, place: Place): GraphicLayer
}

/**
 * Called in two steps so that a command can name its own parameters in angle brackets while the
 * address type is already settled.
 */
const onLayers =
  <Address extends { compId: string }>(idsOf: (params: Unchecked<Address>) => readonly unknown[]) =>
  <More extends object = object>({ needs, change, ...frame }: LayerChange<Address & More>): GraphicChange =>
    command<Address & More>({
      ...frame,
      // The second check is a function of its own because it looks up composition and layers
      // without testing for absence, which holds only once the first has passed.
      enabled: (doc, view, params) => [
        () => checkLayers(doc, params.compId, idsOf(params)),
        () => {
          const comp = findComp(doc, params.compId)!
          const layers = idsOf(params).map((id) => findLayer(comp, id)!)
          return needs?.(params, { doc, comp, view, layers }) ?? true
        },
      ],
      run: (doc, params, view) =>
        updateLayers(doc, params.compId, idsOf(params) as string[], (layer, comp) =>
          change(layer, params, { doc, comp, view }),
        ),
    })

export const layerCommand = onLayers<OneLayer>(({ layerId }) => [layerId])

export const layersCommand = onLayers<SomeLayers>(layerIdsOf)

/**
 * As with layers, enabled and run are left out because the factory supplies them.
 */
interface PropertyChange<Params> extends Omit<GraphicChange, 'enabled' | 'run'> {
  /** Works on values, too, that can't have keys. */
  takesStill?: boolean
  needs?(leaf: GraphicLeaf, params: Unchecked<Params>, place: Place): Needs
  change(layer: GraphicLayer, params: Params, place: Place): GraphicLayer
}

/** A command on one property of a layer, whichever way its path is written. */
export const propertyCommand = <More extends object = object>({
  takesStill = false,
  needs,
  change,
  ...frame
}: PropertyChange<PropertyOfLayer & More>): GraphicChange =>
  command<PropertyOfLayer & More>({
    ...frame,
    enabled(doc, view, given) {
      const params = resolveUidPath(doc, given)
      const leaf = resolveCommandProperty(doc, params)
      // A string in place of a property is already the reason for the refusal.
      if (typeof leaf === 'string') return leaf
      if (!takesStill && isPseudoPropertyPath(params.path as string)) return REFUSALS.still
      return needs?.(leaf, params, { doc, comp: findComp(doc, params.compId)!, view }) ?? true
    },
    // Gets the parameters as the caller wrote them, so the path is resolved again. The change then
    // sees the resolved form only.
    run(doc, given, view) {
      const params = resolveUidPath(doc, given)
      return updateLayer(doc, params.compId, params.layerId, (layer, comp) =>
        change(layer, params, { doc, comp, view }),
      )
    },
  })
