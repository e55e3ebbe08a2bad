import { useState } from 'react'
import { cx, SmallButton } from '@/ui/shell/kit'
import type { CardProps } from '../useChatActions'
import { CardFrame } from './CardFrame'

const SHOWN = 5

export function TurnChangesCardView({ message, onUndoTurn }: CardProps<'turn_changes'>) {
  const [isOpen, setOpen] = useState(false)
  const { id, lines, undone } = message
  const shown = isOpen ? lines : lines.slice(0, SHOWN)
  return (
    <CardFrame
      icon={undone ? 'undo' : 'edit_note'}
      title={undone ? 'Zurückgenommen' : 'Das hat sich geändert'}
      aside={
        !undone && (
          <SmallButton
            title="Diesen Schritt zurücknehmen; spätere Schritte bleiben, wenn sie nicht daran hängen (/undo)"
            onClick={() => onUndoTurn(id)}
          >
            Rückgängig
          </SmallButton>
        )
      }
    >
      <ul className={cx('flex flex-col gap-0.5 text-xs', undone && 'text-muted line-through')}>
        {shown.map((line, index) => (
          <li key={index} className="wrap-anywhere">
            {line}
          </li>
        ))}
      </ul>
      {lines.length > SHOWN && (
        <SmallButton variant="ghost" className="-ml-3 self-start" onClick={() => setOpen(!isOpen)}>
          {isOpen ? 'Weniger zeigen' : `Alle ${lines.length} zeigen`}
        </SmallButton>
      )}
    </CardFrame>
  )
}
