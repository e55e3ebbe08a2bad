/*
 * Walks the layer tree and yields a German word for each look that the imported pictures will
 * lack. Words can repeat, so the caller removes duplicates.
 */
import type { Layer } from 'ag-psd'

const hasStyles = ({ effects }: Layer) =>
  Boolean(effects && !effects.disabled) &&
  Object.values(effects!)
    .flat()
    .some((effect) => typeof effect === 'object' && effect.enabled)

const hasPixels = ({ left = 0, right = 0, top = 0, bottom = 0 }: Layer) => right > left && bottom > top

export function* lostIn(layers: readonly Layer[]): Generator<string> {
  for (const layer of layers) {
    if (layer.hidden) continue
    if (hasStyles(layer)) yield 'Ebenenstile'
    if (layer.adjustment) yield 'Einstellungsebenen'
    else if (layer.vectorFill && !hasPixels(layer)) yield 'Füllebenen'
    // A hidden group never gets here, so its children are not reported either.
    yield* lostIn(layer.children ?? [])
  }
}
