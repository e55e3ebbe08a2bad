import {
  effectIdOf,
  type GraphicLayer,
  type GraphicProperty,
  isPropertyGroup,
  itemKind,
  layerPropertyAt,
  withMigratedContents,
} from '@/common/graphics'

/** What an effect, a mask or a part of a shape is: its id differs from layer to layer. */
const kindOf = (entry: GraphicProperty) =>
  itemKind(entry) ??
  ((isPropertyGroup(entry) && effectIdOf(entry)) || entry.matchName.replace(/(?<=.)_.*/, ''))

/** Where another layer has what lies at a path of one, such as the colour of its second fill for that of the second one here. */
function alikePath(layer: GraphicLayer, path: string, other: GraphicLayer): string | null {
  if (layerPropertyAt(other, path)) return path
  let [here, there]: (GraphicProperty | undefined)[] = [layer, other].map(
    (one) => withMigratedContents(one).root,
  )
  const steps = path.split('/').map((step) => {
    const [own, theirs] = [here, there].map((group) => (isPropertyGroup(group) ? group.children : []))
    const named = (name: string) => (entry: GraphicProperty) => entry.matchName === name
    here = own!.find(named(step))
    const kind = here && kindOf(here)
    // A copied layer keeps the ids: what both have belongs to nothing else.
    const isAlike = (entry: GraphicProperty) =>
      kindOf(entry) === kind && ![own, theirs].every((all) => all!.some(named(entry.matchName)))
    there = here && (theirs!.find(named(step)) ?? theirs!.filter(isAlike)[own!.filter(isAlike).indexOf(here)])
    return there?.matchName
  })
  return there ? steps.join('/') : null
}

/** The same value of several layers, of those that have it. */
export const alikePlaces = (layer: GraphicLayer, path: string, layers: readonly GraphicLayer[]) =>
  layers.flatMap((other) => {
    const own = alikePath(layer, path, other)
    const property = own && layerPropertyAt(other, own)
    return property ? { layerId: other.id, path: own, property } : []
  })
