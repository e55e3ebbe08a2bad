/*
 * Shows one effect as a card that folds, with a handle, a switch, a menu and the lines of its
 * parameters. The card may stand for the same effect on several layers, so each action runs its
 * command once for every target. Dragging is steered from outside: the parent gets the drag events
 * and passes back whether this card is dragged and where a drop would land. Only the folding is
 * kept here.
 */
import { type DragEvent, useState } from 'react'
import type { GraphicLayer } from '@/common/graphics'
import { cx, FoldButton, Icon, MenuButton, type MenuEntry, Toggle } from '@/ui/shell/kit'
import { editKey } from '../../properties'
import { useForm } from '../shared/FormContext'
import { Lines } from '../shared/MultiLayerParamRow'
import type { EffectCard } from './cards'

interface EffectCardViewProps {
  card: EffectCard
  layers: readonly GraphicLayer[]
  canReorder: boolean
  /**
   * The side on which the drop line is drawn; null draws none.
   */
  dropEdge: 'before' | 'after' | null
  isDragged: boolean
  onDragStart: (event: DragEvent) => void
  onDragEnd: () => void
}

export function EffectCardView(props: EffectCardViewProps) {
  const { card, layers, canReorder, dropEdge, isDragged } = props
  const { compId, run, locked } = useForm()
  const [isOpen, setOpen] = useState(true)
  const { label, supported, enabled, reason, params, targets } = card
  // Answers a handler and runs nothing yet, so it can be given to a menu entry as it is. The
  // switch has a value to pass on and therefore calls the handler at once.
  const forAll =
    (id: string, more: object = {}) =>
    () => {
      // Fetched once per action and before the loop: commands that follow each other with the same
      // key make one step, so a single undo covers all layers.
      const coalesceKey = editKey('fx')
      for (const { layerId, instanceId } of targets)
        run(id, { compId, layerId, instanceIds: [instanceId], ...more }, { coalesceKey })
    }
  // An effect that isn't supported can only be removed. Its other entries become false, and its
  // switch is left out of the header as well.
  const actions: MenuEntry[] = [
    supported && { label: 'Zurücksetzen', icon: 'restart_alt', onSelect: forAll('effect.reset') },
    supported && { label: 'Duplizieren', icon: 'content_copy', onSelect: forAll('effect.duplicate') },
    { label: 'Entfernen', icon: 'delete', danger: true, onSelect: forAll('effect.remove') },
  ]
  // Names what a click will do, not the present state: an enabled effect offers to be switched
  // off.
  const title = enabled ? 'Effekt ausschalten' : 'Effekt einschalten'
  return (
    <article
      aria-label={label}
      className={cx('relative rounded-lg border border-line bg-surface-2/50', isDragged && 'opacity-50')}
    >
      <header className="flex h-9 items-center gap-0.5 px-1">
        <span
          role="img"
          aria-label="Anordnen"
          draggable={canReorder}
          title={canReorder ? 'Ziehen zum Anordnen' : 'Anordnen nur bei einer Ebene'}
          onDragStart={props.onDragStart}
          onDragEnd={props.onDragEnd}
          className={cx(
            'grid size-6 shrink-0 place-items-center text-muted',
            canReorder ? 'cursor-grab' : 'opacity-30',
          )}
        >
          <Icon name="drag_indicator" size={16} />
        </span>
        <FoldButton isOpen={isOpen} onClick={() => setOpen(!isOpen)} />
        <h4
          title={label}
          className={cx('min-w-0 flex-1 truncate font-medium text-xs', !enabled && 'text-muted')}
        >
          {label}
        </h4>
        {supported && (
          <Toggle
            checked={enabled}
            disabled={locked}
            title={title}
            ariaLabel={title}
            onChange={(next) => forAll('effect.toggle', { enabled: next })()}
          />
        )}
        <MenuButton
          size="xs"
          iconSize={16}
          title={`${label}: Aktionen`}
          disabled={locked}
          entries={actions}
          className="size-6!"
        />
      </header>
      {isOpen && (
        <div className={cx('border-line border-t px-2 py-1', !enabled && 'opacity-60')}>
          {reason && <p className="py-1 text-muted text-xs">{reason}</p>}
          <Lines lines={params} layers={layers} />
        </div>
      )}
      {dropEdge && (
        <span
          className={cx(
            'pointer-events-none absolute inset-x-0 h-0.5 bg-accent',
            dropEdge === 'before' ? '-top-1' : '-bottom-1',
          )}
        />
      )}
    </article>
  )
}
