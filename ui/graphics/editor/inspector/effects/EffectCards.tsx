/*
 * Lists effect cards and lets one be dragged to another place with native drag events. Starting a
 * drag remembers the card, moving over an item records that item and the half the pointer is on,
 * and the drop works out the new index and runs one reorder command. Both states are cleared on
 * drop and again at the end of the drag, so a cancelled drag leaves no edge mark behind.
 */
import { type DragEvent, useState } from 'react'
import type { GraphicLayer } from '@/common/graphics'
import { onceLeft, whileHeld } from '@/ui/shell/kit'
import { useForm } from '../shared/FormContext'
import { cardIndexAfterDrop, type EffectCard } from './cards'
import { EffectCardView } from './EffectCardView'

const CARD = 'application/x-graphic-effect-card'

interface EffectCardsProps {
  cards: readonly EffectCard[]
  layers: readonly GraphicLayer[]
  canReorder: boolean
}

/** The cards as a list that can be arranged. */
export function EffectCards({ cards, layers, canReorder }: EffectCardsProps) {
  const { compId, run } = useForm()
  const [dragged, setDragged] = useState<EffectCard | null>(null)
  const [over, setOver] = useState<{ index: number; after: boolean } | null>(null)
  // The lower half, its middle included, counts as after the card: with top 100 and height 40, a
  // clientY of 120 is after and 119 is before.
  const edgeOf = ({ clientY, currentTarget }: DragEvent) => {
    const { top, height } = currentTarget.getBoundingClientRect()
    return clientY >= top + height / 2
  }
  const drop = (event: DragEvent, card: EffectCard) => {
    event.preventDefault()
    // Card 0 dropped on the lower half of card 2 gets place 3, less one for the gap it leaves, so
    // index 2. Null means that it stays and no command runs.
    const toIndex = dragged && cardIndexAfterDrop(dragged.index, card.index, edgeOf(event))
    if (dragged && toIndex !== null)
      run('effect.reorder', {
        compId,
        layerId: dragged.targets[0]!.layerId,
        instanceId: dragged.instanceId,
        toIndex,
      })
    setOver(null)
    setDragged(null)
  }
  return (
    <ol className="flex flex-col gap-2" {...onceLeft(() => setOver(null))}>
      {cards.map((card) => (
        <li
          key={card.instanceId}
          {...whileHeld((event: DragEvent<HTMLElement>) => {
            // The browser allows a drop only where dragover is prevented, so drags that did not
            // start on one of these cards get no drop mark.
            if (!dragged) return
            event.preventDefault()
            setOver({ index: card.index, after: edgeOf(event) })
          })}
          onDrop={(event) => drop(event, card)}
        >
          <EffectCardView
            card={card}
            layers={layers}
            canReorder={canReorder}
            dropEdge={over?.index === card.index && dragged ? (over.after ? 'after' : 'before') : null}
            isDragged={dragged?.instanceId === card.instanceId}
            onDragStart={(event) => {
              event.dataTransfer.setData(CARD, card.instanceId)
              event.dataTransfer.effectAllowed = 'move'
              setDragged(card)
            }}
            onDragEnd={() => {
              setDragged(null)
              setOver(null)
            }}
          />
        </li>
      ))}
    </ol>
  )
}
