/*
 * Draws the head of a layer's row: fold button, colour, switches, name, and the choices of blend
 * mode, matte and parent. The row itself takes two gestures: a press beside its controls goes to
 * `onReorderStart`, and an effect dropped on it goes to `dropEffect`. The names of matte and
 * parent come in as strings from `namesOf`, because they belong to other layers: the memoised row
 * then redraws when such a name changes, even if its own layer object stays the same.
 */
import { type DragEvent, memo, type PointerEvent, useState } from 'react'
import { type GraphicCompBody, type GraphicLayer, takesEffects } from '@/common/graphics'
import { TextEntry } from '@/ui/editor/kit'
import { consume, cx, FoldButton, PlainButton, whileHeld } from '@/ui/shell/kit'
import { graphicViewStore, hasEffect } from '../../view'
import { dropEffect } from '../addEffect'
import { useDesk } from '../desk'
import {
  blendModeEntries,
  blendModeLabel,
  matteEntries,
  matteLabel,
  parentEntries,
  parentLabel,
} from './choices'
import { LayerSwitches } from './LayerSwitches'
import { LazySelect } from './LazySelect'
import { labelColor } from './labels'

/**
 * The button carries `data-grabs`, so a press on the name can still start a reorder of the row;
 * other buttons in the row keep their presses to themselves.
 */
function LayerNameField({ layer }: { layer: GraphicLayer }) {
  const { compId, run } = useDesk()
  const [isTyping, setTyping] = useState(false)
  const { id, name, switches } = layer
  if (!isTyping)
    return (
      <PlainButton
        data-grabs=""
        title={`${name} — Doppelklick zum Umbenennen`}
        disabled={switches.locked}
        onDoubleClick={() => setTyping(true)}
        onClick={(event) => event.detail === 0 && setTyping(true)}
        className="min-w-0 flex-1 truncate text-left text-xs"
      >
        {name}
      </PlainButton>
    )
  return (
    <TextEntry
      initial={name}
      label="Ebenenname"
      onCommit={(text) => run('layer.rename', { compId, layerId: id, name: text })}
      onClose={() => setTyping(false)}
      className="h-6 min-w-0 flex-1 px-1 text-xs"
    />
  )
}

/**
 * The panel's column headings use these three classes too, so heads and cells stay lined up only
 * while both take their widths from here. The lead keeps its 230px, the name grows into free room,
 * and the other cells can shrink from 112px but not grow.
 */
export const LEAD_CLASS = 'flex w-[230px] shrink-0 items-center gap-0.5 pl-1'
export const NAME_CLASS = 'min-w-18 flex-[1_0_104px] px-1'
export const CELL_CLASS = 'min-w-16 flex-[0_1_112px] px-1'

export interface LayerRowHeaderProps {
  layer: GraphicLayer
  matte: string
  parent: string
  selected: boolean
  expanded: boolean
  dropEdge: 'before' | 'after' | null
  onReorderStart: (layerId: string, event: PointerEvent) => void
}

/**
 * The results are handed over as two separate props: strings are compared by value in `memo`,
 * where an object would be new at each render.
 */
export const namesOf = (comp: GraphicCompBody, layer: GraphicLayer) => ({
  matte: matteLabel(comp, layer),
  parent: parentLabel(comp, layer),
})

/** Everything of a layer that isn't a value over time. */
export const LayerRowHeader = memo(function LayerRowHeader(props: LayerRowHeaderProps) {
  const { layer, matte, parent, selected, expanded, dropEdge, onReorderStart } = props
  const desk = useDesk()
  const [isOver, setOver] = useState(false)
  const { id, switches } = layer
  // Asked while an effect hovers and again when it drops. Other drags are left unconsumed and
  // bubble on to the panel, which has drop handlers of its own.
  const takesDrop = ({ dataTransfer }: DragEvent) =>
    hasEffect(dataTransfer) && !switches.locked && takesEffects(layer)
  // The map is read from the store at the click and copied, so that the entries of other layers
  // survive, also those changed since this row was last drawn.
  const toggle = () =>
    graphicViewStore.set({ expanded: { ...graphicViewStore.get().expanded, [id]: !expanded } })
  const label = expanded ? 'Eigenschaften schließen' : 'Eigenschaften öffnen'
  // `isPlain` is true for the value that amounts to no choice: normal blending, no matte or no
  // parent. Such a value is shown muted.
  const choice = (name: string, shown: string, isPlain: boolean, entries: typeof matteEntries) => (
    <div className={CELL_CLASS}>
      <LazySelect
        label={name}
        shown={shown}
        isPlain={isPlain}
        disabled={switches.locked}
        entries={() => entries(desk, layer)}
      />
    </div>
  )
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: its controls and the bar beside it do the same by keyboard
    <div
      data-layer={id}
      onPointerDown={(event) => {
        // Finds out whether the press began inside a control. `closest` also catches presses on an
        // icon within a button, which a look at the target alone would miss.
        if (
          event.button === 0 &&
          !(event.target as Element).closest('button:not([data-grabs]), input, [role="menu"]')
        )
          onReorderStart(id, event)
      }}
      {...whileHeld((event: DragEvent<HTMLElement>) => {
        if (!takesDrop(event)) return
        consume(event)
        event.dataTransfer.dropEffect = 'copy'
        setOver(true)
      })}
      onDragLeave={() => setOver(false)}
      onDrop={(event) => {
        // Cleared before the check, because a drop isn't followed by a dragleave: a refused drop
        // would otherwise leave the ring on.
        setOver(false)
        if (!takesDrop(event)) return
        consume(event)
        dropEffect(event.dataTransfer, id, desk)
      }}
      className={cx(
        'relative flex h-full items-center border-line/60 border-b',
        selected ? 'bg-accent/15' : 'hover:bg-text/4',
        !switches.visible && 'text-muted',
        isOver && 'ring-2 ring-accent ring-inset',
      )}
    >
      <div className={LEAD_CLASS}>
        <FoldButton isOpen={expanded} title={label} onClick={toggle} />
        <span className="mx-1 size-3 shrink-0 rounded-sm" style={{ background: labelColor(layer.label) }} />
        <LayerSwitches layer={layer} />
      </div>
      <div className={cx('flex items-center', NAME_CLASS)}>
        <LayerNameField layer={layer} />
      </div>
      {choice('Modus', blendModeLabel(layer), layer.blendMode === 'normal', blendModeEntries)}
      {choice('Matte', matte, !layer.trackMatte, matteEntries)}
      {choice('Übergeordnet', parent, !layer.parentId, parentEntries)}
      {dropEdge && (
        <span
          className={cx(
            'pointer-events-none absolute inset-x-0 z-10 h-0.5 bg-accent',
            dropEdge === 'before' ? 'top-0' : 'bottom-0',
          )}
        />
      )}
    </div>
  )
})
