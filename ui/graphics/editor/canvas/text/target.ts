import {
  applyGraphicCommand,
  findComp,
  findLayer,
  type GraphicDocument,
  type GraphicView,
  type Vec2,
} from '@/common/graphics'

export type TextTarget =
  | { kind: 'layer'; compId: string; layerId: string; original: string }
  | { kind: 'new'; compId: string; layerId: string; position: Vec2; box?: { w: number; h: number } }

/** What writing a text into its place does; none where nothing changes. */
export function textCommitCommand(doc: GraphicDocument | null, target: TextTarget, text: string, t: number) {
  const { compId, layerId } = target
  const comp = findComp(doc, compId)
  if (!comp) return null
  if (target.kind === 'layer') {
    if (text === target.original || !findLayer(comp, layerId)) return null
    return { id: 'prop.set', params: { compId, layerId, path: 'text/content', value: text, t } }
  }
  if (!text.trim()) return null
  const { position, box } = target
  return {
    id: 'layer.new.text',
    params: { compId, layerId, text: { content: text, ...(box && { box: { ...box } }) }, position },
  }
}

/** The graphic as it will be once the text is taken over: what is typed is drawn like every other text. */
export function documentWhileEditing(
  doc: GraphicDocument | null,
  target: TextTarget,
  text: string,
  t: number,
): GraphicDocument | null {
  const command = textCommitCommand(doc, target, text, t)
  if (!command) return doc
  const view: GraphicView = { activeCompId: target.compId, selectedLayerIds: [], selectedKeyIds: [], time: t }
  return applyGraphicCommand(doc, command, view)
}
