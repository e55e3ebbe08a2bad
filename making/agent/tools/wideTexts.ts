import {
  asGraphicDocument,
  type GraphicLayer,
  layerPropertyAt,
  layerValueAt,
  textStyleAt,
} from '@/common/graphics'
import type { EditorState } from '@/common/project'
import { titleWidth } from '@/common/titles'

/** All that a property of a layer is while it is shown. */
const valuesOf = (layer: GraphicLayer, path: string): unknown[] => {
  const keys = layerPropertyAt(layer, path)?.keys ?? []
  return keys.length > 0 ? keys.map(({ v }) => v) : [layerValueAt(layer, path, layer.inPoint)]
}

/** The same from left to right. */
const acrossOf = (layer: GraphicLayer, path: string) =>
  valuesOf(layer, path).map((value) => Number(Array.isArray(value) ? value[0] : value))

/** Shares of a text that lie on the left of its place. */
const BEFORE: Readonly<Record<string, number>> = { left: 0, center: 0.5, right: 1 }

/** From where to where a text reaches when it is largest; null for what has a frame or passes by. */
function reachOf(layer: GraphicLayer, frameWidth: number): { left: number; right: number } | null {
  const { align, box, font, size, weight, italic, tracking } = textStyleAt(layer, layer.inPoint)
  const places = new Set(acrossOf(layer, 'transform/position'))
  if (box || places.size > 1) return null
  const props = {
    fontFamily: font,
    fontSize: size,
    fontWeight: weight,
    fontStyle: italic ? 'italic' : 'normal',
    letterSpacing: (tracking * size) / 1000,
    scale: Math.max(...acrossOf(layer, 'transform/scale')),
    rotation: Number(layerValueAt(layer, 'transform/rotation', layer.inPoint)),
  }
  const clip = { id: layer.id, type: 'text', start: 0, duration: 1 } as const
  const widths = valuesOf(layer, 'text/content').map((text) =>
    titleWidth({ ...clip, props: { ...props, text: String(text) } }),
  )
  const taken = Math.max(...widths)
  // What hangs on another layer has its place there.
  const place = layer.parentId ? frameWidth / 2 : [...places][0]!
  const left = place - taken * (layer.parentId ? 0.5 : (BEFORE[align] ?? 0.5))
  return taken > 0 ? { left: Math.round(left), right: Math.round(left + taken) } : null
}

/** So much of the picture's width may lie outside without being seen. */
const UNNOTICED = 0.01

/** Texts of a graphic that lose letters at the sides, by their layers: nothing breaks their lines. */
export function wideTexts({ graphicDocument }: EditorState): Map<string, string> {
  const found = new Map<string, string>()
  for (const { comp } of asGraphicDocument(graphicDocument)?.items ?? [])
    for (const layer of comp.layers) {
      const reach = layer.kind === 'text' ? reachOf(layer, comp.width) : null
      const isCut = reach && Math.max(-reach.left, reach.right - comp.width) > UNNOTICED * comp.width
      if (isCut)
        found.set(
          layer.id,
          `text ${layer.id} reaches from x ${reach.left} to ${reach.right}, and the picture from 0 to ${comp.width}: it loses letters — move it, make it smaller or break it into lines with \\n`,
        )
    }
  return found
}
