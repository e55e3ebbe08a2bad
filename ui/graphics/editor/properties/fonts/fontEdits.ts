import { findComp, type GraphicDocument, textFieldPropertyValue, textStyleAt } from '@/common/graphics'
import { loadFontSet } from '@/ui/graphics/draw'
import type { RunGraphicCommand } from '../../editing'
import { graphicViewStore } from '../../view'
import { editKey } from '../values/editKey'
import { nearestWeight, weightsOfFont } from './weights'

const families = (fonts: readonly string[], weights: readonly number[]) => ({
  families: [...new Set(fonts)],
  weights: [...new Set(weights)],
  italics: [],
})

/** Gives texts another font or weight once that is there, so that they never jump through a stand-in. */
export function textFontEdits(run: RunGraphicCommand, getDoc: () => GraphicDocument | null) {
  const targetsOf = (compId: string, layerIds: readonly string[], t: number) =>
    (findComp(getDoc(), compId)?.layers ?? [])
      .filter((layer) => layer.kind === 'text' && layerIds.includes(layer.id))
      .map((layer) => ({ layerId: layer.id, style: textStyleAt(layer, t) }))
  const write = (
    compId: string,
    layerId: string,
    field: 'font' | 'weight',
    value: string | number,
    t: number,
    coalesceKey: string,
  ) =>
    run(
      'prop.set',
      { compId, layerId, path: `text/${field}`, value: textFieldPropertyValue(field, value), t },
      { coalesceKey },
    )
  return {
    async pickFont(compId: string, layerIds: readonly string[], font: string) {
      const { time } = graphicViewStore.get()
      const key = editKey('text-font')
      const available = weightsOfFont(font)
      const targets = targetsOf(compId, layerIds, time).map(({ layerId, style }) => ({
        layerId,
        weight: nearestWeight(available, style.weight),
      }))
      await loadFontSet(
        families(
          [font],
          targets.map(({ weight }) => weight),
        ),
      )
      for (const { layerId } of targets) write(compId, layerId, 'font', font, time, key)
      for (const { layerId, weight } of targets) write(compId, layerId, 'weight', weight, time, key)
    },
    async pickWeight(compId: string, layerIds: readonly string[], wanted: number) {
      const { time } = graphicViewStore.get()
      const key = editKey('text-weight')
      const targets = targetsOf(compId, layerIds, time).map(({ layerId, style }) => ({
        layerId,
        font: style.font,
        weight: nearestWeight(weightsOfFont(style.font), wanted),
      }))
      await Promise.all(targets.map(({ font, weight }) => loadFontSet(families([font], [weight]))))
      for (const { layerId, weight } of targets) write(compId, layerId, 'weight', weight, time, key)
    },
  }
}
