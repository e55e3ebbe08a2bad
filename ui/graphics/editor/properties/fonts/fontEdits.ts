import { nearestFontWeight } from '@/common/fonts'
import {
  findComp,
  type GraphicDocument,
  type TextStyle,
  textFieldPropertyValue,
  textStyleAt,
} from '@/common/graphics'
import { loadFontSet } from '@/ui/render/graphics'
import { weightsOfFont } from '@/ui/shell/fonts'
import type { RunGraphicCommand } from '../../editing'
import { graphicViewStore } from '../../view'
import { editKey } from '../values/editKey'

type Face = Pick<TextStyle, 'font' | 'weight'>

const load = ({ font, weight }: Face) => loadFontSet({ families: [font], weights: [weight], italics: [] })

/** What was chosen last for each text: a font that takes its time must not replace a later one. */
const latest = new Map<string, string>()

/** Gives texts another font or weight once that is there, so that they never jump through a stand-in. */
export function textFontEdits(run: RunGraphicCommand, getDoc: () => GraphicDocument | null) {
  async function pick(field: keyof Face, compId: string, layerIds: readonly string[], wanted: Partial<Face>) {
    const { time: t } = graphicViewStore.get()
    const coalesceKey = editKey(`text-${field}`)
    const faceOf = (style: TextStyle): Face => {
      const { font, weight } = { ...style, ...wanted }
      return { font, weight: nearestFontWeight(weightsOfFont(font), weight) }
    }
    const placeOf = (layerId: string) => `${field} ${layerId}`
    const faces = () =>
      (findComp(getDoc(), compId)?.layers ?? [])
        .filter(({ id, kind }) => kind === 'text' && layerIds.includes(id))
        .map((layer) => ({ layerId: layer.id, ...faceOf(textStyleAt(layer, t)) }))
    const write = (layerId: string, name: keyof Face, value: string | number) =>
      run(
        'prop.set',
        { compId, layerId, path: `text/${name}`, value: textFieldPropertyValue(name, value), t },
        { coalesceKey },
      )
    for (const id of layerIds) latest.set(placeOf(id), coalesceKey)
    await Promise.all(faces().map(load))
    const chosen = faces().filter(({ layerId }) => latest.get(placeOf(layerId)) === coalesceKey)
    if (field === 'font') for (const { layerId, font } of chosen) write(layerId, 'font', font)
    for (const { layerId, weight } of chosen) write(layerId, 'weight', weight)
  }
  return {
    pickFont: (compId: string, layerIds: readonly string[], font: string) =>
      pick('font', compId, layerIds, { font }),
    pickWeight: (compId: string, layerIds: readonly string[], weight: number) =>
      pick('weight', compId, layerIds, { weight }),
  }
}
