/*
 * Renders one composition as a row with its name, size, rate and length. A click selects it, a
 * double click or Enter opens it, and dragging puts its id and name into the drag data. The row
 * keeps no state: what is active or highlighted is decided by its parent.
 */
import type { GraphicComp } from '@/common/graphics'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'
import { formatGraphicTimecode } from '../editing'
import { dragComposition } from '../view'

interface CompositionListItemProps {
  item: GraphicComp
  active: boolean
  highlighted: boolean
  onSelect: () => void
  onOpen: () => void
}

/**
 * Rounds to three decimals and writes them the German way: 24000/1001 becomes 23,976p, and 25/1
 * becomes 25p without decimals.
 */
const rateLabel = ({ num, den }: GraphicComp['comp']['fps']) =>
  `${(Math.round((num / den) * 1000) / 1000).toLocaleString('de-DE')}p`

export function CompositionListItem({
  item,
  active,
  highlighted,
  onSelect,
  onOpen,
}: CompositionListItemProps) {
  const { width, height, fps, duration } = item.comp
  return (
    <PlainButton
      draggable
      aria-current={active || undefined}
      aria-pressed={highlighted}
      title="Doppelklick öffnet die Komposition · auf die Timeline ziehen fügt sie als Vorkomposition ein"
      onClick={onSelect}
      onDoubleClick={onOpen}
      onKeyDown={(event) => {
        // Enter on a button would count as a click and only select the row. Stopping that default
        // lets it open the composition, while Space still selects.
        if (event.key !== 'Enter') return
        event.preventDefault()
        onOpen()
      }}
      onDragStart={(event) => dragComposition(event.dataTransfer, item.id, item.name)}
      className={cx(
        'flex h-10 w-full shrink-0 items-center gap-2 rounded-md px-2 text-left -outline-offset-2 hover:bg-text/6',
        highlighted && 'bg-text/10',
        active && 'text-accent',
      )}
    >
      <Icon name="movie" size={16} className="shrink-0" />
      <span className="min-w-0 flex-1">
        <span className="block truncate text-xs">{item.name}</span>
        <span className="block truncate font-mono text-[11px] text-muted tracking-tighter">
          {width}×{height} · {rateLabel(fps)} · {formatGraphicTimecode(duration, fps)}
        </span>
      </span>
    </PlainButton>
  )
}
