import type { LottieLayer, LottieTextStyle } from './types'

const versionsOf = (layer: LottieLayer | undefined) => layer?.t?.d?.k ?? []

/** Players draw the outline of letters over them: where it belongs under them, the letters get a layer of their own. */
export function withLettersAbove(layer: LottieLayer, ind: () => number): LottieLayer[] {
  const versions = versionsOf(layer)
  if (!versions.some(({ s }) => s?.sw && !s.of)) return [layer]
  const changed = (change: (style: LottieTextStyle) => LottieTextStyle) => ({
    ...layer,
    t: { ...layer.t, d: { k: versions.map(({ s = {}, t }) => ({ s: change(s), t })) } },
  })
  const letters = changed(({ sc: _, sw: __, of: ___, ...style }) => style)
  const outline = changed(({ fc: _, ...style }) => style)
  return [{ ...letters, ind: ind() }, outline]
}

/** Whether a layer holds the letters of an outlined text below it, as `withLettersAbove` writes them. */
function areLettersOf(above: LottieLayer, text: LottieLayer | undefined): boolean {
  const [letters, outlined] = [versionsOf(above), versionsOf(text)]
  return (
    letters.length > 0 &&
    letters.length === outlined.length &&
    above.nm === text!.nm &&
    letters.every(({ s = {} }, i) => {
      const below = outlined[i]!.s ?? {}
      const isOutline = below.sw && !below.of && !below.fc
      return isOutline && !s.sw && s.t === below.t && s.s === below.s
    })
  )
}

/** Layers with each outlined text as one again. */
export const withWholeTexts = (layers: readonly LottieLayer[]): LottieLayer[] =>
  layers.flatMap((layer, index) => {
    if (areLettersOf(layer, layers[index + 1])) return []
    const above = layers[index - 1]
    if (!above || !areLettersOf(above, layer)) return [layer]
    const letters = versionsOf(above)
    const k = versionsOf(layer).map(({ s, t }, i) => ({ s: { ...s, fc: letters[i]!.s?.fc }, t }))
    return [{ ...layer, t: { ...layer.t, d: { k } } }]
  })
