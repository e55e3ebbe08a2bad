import { lastPassing } from '@/common/basics'
import type { GraphicCompBody, GraphicLayer } from '@/common/graphics'
import { type PropertyTreeRow, propertyRowsOf } from '../../properties'

const LAYER_HEIGHT = 30
const PROPERTY_HEIGHT = 26

export interface Line {
  layer: GraphicLayer
  row: PropertyTreeRow | null
  top: number
  height: number
}

/** The rows that stand in no closed group. */
function openRows(rows: readonly PropertyTreeRow[], closed: ReadonlySet<string>) {
  if (closed.size === 0) return rows
  let hiddenBelow = Infinity
  return rows.filter(({ kind, depth, uid }) => {
    if (depth > hiddenBelow) return false
    hiddenBelow = kind === 'group' && closed.has(uid) ? depth : Infinity
    return true
  })
}

const NONE: ReadonlySet<string> = new Set()

/** Everything that the panel lists; `closed` are the groups of values that the user has folded up. */
export function timelineLines(
  { layers }: Pick<GraphicCompBody, 'layers'>,
  hideShy: boolean,
  expanded: Readonly<Record<string, boolean>>,
  closed = NONE,
): Line[] {
  const lines: Line[] = []
  let top = 0
  const add = (layer: GraphicLayer, row: PropertyTreeRow | null, height: number) => {
    lines.push({ layer, row, top, height })
    top += height
  }
  for (const layer of layers) {
    if (hideShy && layer.switches.shy) continue
    add(layer, null, LAYER_HEIGHT)
    if (!expanded[layer.id]) continue
    for (const row of openRows(propertyRowsOf(layer), closed)) add(layer, row, PROPERTY_HEIGHT)
  }
  return lines
}

export const heightOf = (lines: readonly Line[]): number => {
  const last = lines.at(-1)
  return last ? last.top + last.height : 0
}

/** Index of the line at a height; the nearest one above or below all. */
export const lineAt = (lines: readonly Line[], y: number): number => lastPassing(lines, ({ top }) => top <= y)

export interface DropEdge {
  layerId: string
  after: boolean
}

/** Where a dragged layer would land; what is open under a layer belongs to it. */
export function dropEdgeAt(lines: readonly Line[], y: number): DropEdge | null {
  const first = lines[0]
  if (!first) return null
  if (y < 0) return { layerId: first.layer.id, after: false }
  const { layer, row, top, height } = lines[lineAt(lines, y)]!
  return { layerId: layer.id, after: row !== null || y >= top + height / 2 }
}

/** The place in the list that a drop means, counted without the dragged ones. */
export function indexAfterDrop(ids: readonly string[], dragged: readonly string[], drop: DropEdge): number {
  const before = ids.slice(0, ids.indexOf(drop.layerId) + Number(drop.after))
  return before.filter((id) => !dragged.includes(id)).length
}
