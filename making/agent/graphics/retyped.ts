import {
  findLayer,
  type GraphicCompBody,
  type GraphicKey,
  layerPropertyAt,
  splitGraphemes,
} from '@/common/graphics'

/** A text that types gets other words as it got the old ones: a part of them at each of its keys. */
export function retyped(
  comp: GraphicCompBody,
  layerId: unknown,
  words: string,
): Pick<GraphicKey, 't' | 'v'>[] {
  const layer = findLayer(comp, layerId)
  const keys = (layer && layerPropertyAt(layer, 'text/content')?.keys) ?? []
  const old = String(keys.at(-1)?.v ?? '')
  const isTyped = keys.length > 1 && keys.every(({ v }) => old.startsWith(String(v)))
  const letters = splitGraphemes(words)
  const shown = (part: unknown) => Math.round((letters.length * String(part).length) / old.length)
  return old && isTyped ? keys.map(({ t, v }) => ({ t, v: letters.slice(0, shown(v)).join('') })) : []
}
