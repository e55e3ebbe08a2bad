import { isPropertyGroup } from '../model/tree'
import type { GraphicCompBody, GraphicGroup } from '../model/types'
import type { KeyRef } from './keys'

/** Where keys with these ids stand, in the order of the ids; those that are gone are left out. */
export function keyRefsOf({ layers }: Pick<GraphicCompBody, 'layers'>, ids: readonly string[]): KeyRef[] {
  if (ids.length === 0) return []
  const wanted = new Set(ids)
  const found = new Map<string, KeyRef>()
  const visit = (layerId: string, group: GraphicGroup, above: string) => {
    for (const entry of group.children) {
      const path = above + entry.matchName
      if (isPropertyGroup(entry)) visit(layerId, entry, `${path}/`)
      else
        for (const { id } of entry.keys)
          if (wanted.has(id) && !found.has(id)) found.set(id, { layerId, path, keyId: id })
    }
  }
  for (const { id, root } of layers) visit(id, root, '')
  return ids.flatMap((id) => found.get(id) ?? [])
}
