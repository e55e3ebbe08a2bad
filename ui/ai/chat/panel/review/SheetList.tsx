/*
 * Draws a button that opens the whole review from its beginning and, below it, one clickable row
 * per item. The list keeps no state: marks and deletions arrive through `marking`, the flags
 * already sent through `answer`, and a click only hands the item's id to `onView`.
 */
import type { ReviewAnswer, ReviewItem } from '@/making/chat/messages'
import { Button, cx, Icon, PlainButton } from '@/ui/shell/kit'
import { addressOf } from './entries'
import { kindIcon, type Marking, Tag } from './marking'

interface SheetListProps {
  items: readonly ReviewItem[]
  answer: ReviewAnswer | null
  marking: Marking
  /** Without an item, from the beginning. */
  onView: (itemId?: string) => void
}

/** Sheets are looked at in the large view; here stands one row for each. */
export const SheetList = ({ items, answer, marking: { marks, deleted }, onView }: SheetListProps) => (
  <>
    <Button className="self-start" onClick={() => onView()}>
      {`Alle Bögen ansehen (${items.length})`}
    </Button>
    <ul className="flex flex-col">
      {items.map(({ id, kind, title, audio, changed }) => {
        const isDeleted = deleted.includes(id)
        // Once an answer exists, `useMarks` hands out empty marks, so the flags of the answer keep
        // the tag on its rows. A mark with an empty note counts here too, because its entry is an
        // object.
        const isMarked = Boolean(marks[id]) || answer?.flags.some(({ itemId }) => itemId === id)
        return (
          <li key={id}>
            <PlainButton
              title="Im Fenster ansehen, markieren oder löschen"
              onClick={() => onView(id)}
              className="flex h-8 w-full items-center gap-2 rounded-md px-2 text-left hover:bg-text/8"
            >
              <Icon name={kindIcon(kind)} size={16} className="text-muted" />
              <span className={cx('min-w-0 flex-1 truncate', isDeleted && 'line-through')}>{title}</span>
              {addressOf(audio) && <Icon name="graphic_eq" size={16} className="text-muted" />}
              {changed && <Tag>neu</Tag>}
              {isMarked && !isDeleted && <Tag>markiert</Tag>}
              {isDeleted && <Tag>gelöscht</Tag>}
            </PlainButton>
          </li>
        )
      })}
    </ul>
  </>
)
