import {
  findComp,
  type GraphicDocument,
  type TextStyle,
  textFieldPropertyValue,
  textStyleAt,
} from '@/common/graphics'
import { loadFontSet } from '@/ui/render/graphics'
import type { RunGraphicCommand } from '../../editing'
import { graphicViewStore } from '../../view'
import { editKey } from '../values/editKey'

type Face = Pick<TextStyle, 'font' | 'weight'>

const load = ({ font, weight }: Face) => loadFontSet({ families: [font], weights: [weight], italics: [] })

/** What was chosen last for each text: a font that takes its time must not replace a later one. */
const latest = new Map<string, string>()

/** Gives texts another font or weight once that is there, so that they never jump through a stand-in. */
export function textFontEdits(run: RunGraphicCommand, getDoc: () => GraphicDocument | null) {
  const pick =
    (field: keyof Face) =>
    async (compId: string, layerIds: readonly string[], wanted: Face[typeof field]) => {
      const { time: t } = graphicViewStore.get()
      const coalesceKey = editKey(`text-${field}`)
      const placeOf = (layerId: string) => `${field} ${layerId}`
      const texts = () =>
        (findComp(getDoc(), compId)?.layers ?? []).filter(
          ({ id, kind }) => kind === 'text' && layerIds.includes(id),
        )
      for (const id of layerIds) latest.set(placeOf(id), coalesceKey)
      await Promise.all(texts().map((layer) => load({ ...textStyleAt(layer, t), [field]: wanted })))
      const value = textFieldPropertyValue(field, wanted)
      for (const { id: layerId } of texts())
        if (latest.get(placeOf(layerId)) === coalesceKey)
          run('prop.set', { compId, layerId, path: `text/${field}`, value, t }, { coalesceKey })
    }
  return { pickFont: pick('font'), pickWeight: pick('weight') }
}
