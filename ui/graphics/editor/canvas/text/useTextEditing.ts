import { useState } from 'react'
import {
  applyGraphicCommand,
  DEFAULT_TEXT_STYLE,
  findComp,
  findLayer,
  type GraphicDocument,
  type GraphicView,
  layerWorldMatrix,
  type Mat3,
  makeGraphicId,
  mat3Translate,
  type TextStyle,
  textStyleAt,
  type Vec2,
} from '@/common/graphics'
import { usePlayheadContext } from '@/ui/editor/state'
import { togglePlayback } from '../../editing'
import { editKey } from '../../properties'
import { graphicViewStore } from '../../view'
import type { Stage } from '../stage'
import type { PlacedText } from './TextPlaceTool'

type TextTarget =
  | { kind: 'layer'; compId: string; layerId: string; original: string }
  | { kind: 'new'; compId: string; layerId: string; position: Vec2; box?: { w: number; h: number } }

/** What writing a text into its place does; none where nothing changes. */
function textCommitCommand(doc: GraphicDocument | null, target: TextTarget, text: string, t: number) {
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
function documentWhileEditing(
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

/** The text that is written on the picture: its beginning, how it looks meanwhile, and its end. */
export function useTextEditing(stage: Stage) {
  const { comp, compId, doc, time } = stage
  const playhead = usePlayheadContext()
  /** Every start has a key of its own, and so gets a fresh editor and one step of undo. */
  const [editing, setEditing] = useState<{ target: TextTarget; key: string } | null>(null)
  const [text, setText] = useState('')

  const start = (target: TextTarget) => {
    if (playhead.playing) togglePlayback(playhead, comp)
    setText(target.kind === 'layer' ? target.original : '')
    setEditing({ target, key: editKey('text') })
  }

  const target = editing?.target
  const layer = target?.kind === 'layer' ? findLayer(comp, target.layerId) : null
  const isOpen = target !== undefined && target.compId === compId && (target.kind === 'new' || layer !== null)

  /** The text may have moved on since the screen was drawn: what is written goes into the latest graphic. */
  const commit = (goesOn: boolean) => {
    if (!editing || !target) return
    if (!goesOn) setEditing((current) => (current?.target === target ? null : current))
    const command = textCommitCommand(stage.getDoc(), target, text, time)
    if (!command || stage.can(command.id, command.params) !== true) return
    stage.run(command.id, command.params, { coalesceKey: editing.key })
    if (goesOn) setEditing({ ...editing, target: { ...target, kind: 'layer', original: text } })
  }

  const styleOf = (edited: TextTarget): TextStyle => {
    if (edited.kind === 'layer') return { ...textStyleAt(layer!, time), content: text }
    return { ...DEFAULT_TEXT_STYLE, content: text, ...(edited.box && { box: edited.box }) } as TextStyle
  }
  const worldOf = (edited: TextTarget): Mat3 =>
    edited.kind === 'layer' ? layerWorldMatrix(comp, edited.layerId, time) : mat3Translate(...edited.position)

  return {
    open: isOpen
      ? { target, key: editing!.key, text, setText, commit, textDoc: styleOf(target), world: worldOf(target) }
      : null,
    /** What the picture shows while somebody writes. */
    shownDoc: (isOpen ? documentWhileEditing(doc, target, text, time) : doc) as GraphicDocument | null,
    edit(layerId: string) {
      const edited = findLayer(findComp(stage.getDoc(), compId) ?? comp, layerId)
      if (edited?.kind !== 'text' || edited.switches.locked) return
      graphicViewStore.set({ selectedLayerIds: [layerId] })
      start({ kind: 'layer', compId, layerId, original: textStyleAt(edited, time).content })
    },
    place: (placed: PlacedText) => start({ kind: 'new', compId, layerId: makeGraphicId('layer'), ...placed }),
  }
}
