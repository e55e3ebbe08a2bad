/*
 * Decides whether a precomposition can hand its layers to the frame around it, and does so.
 * collapseBlockers joins the names of whatever speaks against it, an empty string meaning nothing
 * does; warnOfBlockers puts such a list into a console warning. foldCollapsedPrecomp returns
 * changed copies whose ids carry the precomposition's id.
 */
import { mat3Multiply, mat3Translate } from '../evaluate/matrix'
import type { CompFrame, FrameLayer } from './types'

/** Why a precomposition must be drawn as one picture although its layers should join those around it. */
export function collapseBlockers(layer: Omit<FrameLayer, 'source'>): string {
  const blockers: [name: string, blocks: boolean][] = [
    ['Masken', layer.masks.some(({ mode }) => mode !== 'none')],
    ['Effekte', layer.effects.length > 0],
    ['Ebenenstile', layer.styles.length > 0],
    ['Spurmatte', layer.matte !== null || layer.isMatteSource],
    ['Mischmodus', layer.blendMode !== 'normal'],
  ]
  return blockers
    .filter(([, blocks]) => blocks)
    .map(([name]) => name)
    .join(', ')
}

const warned = new Set<string>()

export function warnOfBlockers(layerId: string, blockers: string) {
  const words = `graphics: Transformationen falten für Ebene ${layerId} nicht möglich (${blockers}); die Vorkomposition wird als Bild gerendert`
  // The whole sentence is the key, so redrawing stays quiet while a changed list of blockers warns
  // again.
  if (warned.has(words)) return
  warned.add(words)
  console.warn(words)
}

/** The layers of a precomposition as layers of the frame around it. */
export function foldCollapsedPrecomp(
  precomp: Pick<FrameLayer, 'id' | 'world' | 'opacity'>,
  { width, height, layers }: CompFrame,
): FrameLayer[] {
  // World places the middle of the picture, but layers count from its corner: at 100 px square,
  // (50, 50) must land on the precomposition's origin.
  const place = mat3Multiply(precomp.world, mat3Translate(-width / 2, -height / 2))
  const idOf = (id: string) => `${precomp.id}/${id}`
  return layers.map((layer) => ({
    ...layer,
    id: idOf(layer.id),
    world: mat3Multiply(place, layer.world),
    opacity: layer.isMatteSource ? layer.opacity : precomp.opacity * layer.opacity,
    matte: layer.matte && { ...layer.matte, layerId: idOf(layer.matte.layerId) },
    collapsedFrom: { id: precomp.id, world: precomp.world, width, height },
    ...(layer.kind === 'adjustment' && {
      compSize: layer.compSize ?? ([width, height] as const),
      compPlace: layer.compPlace ? mat3Multiply(place, layer.compPlace) : place,
    }),
  }))
}
