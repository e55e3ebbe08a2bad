/*
 * Holds what the views of a review share: the shape of the user's marks and deletions, the icon of
 * a kind, a small tag and the buttons for one item. The buttons keep no state; they read `marking`
 * and report the item's id, so whoever builds `marking` decides what a click changes.
 */
import type { ReviewItem } from '@/making/chat/messages'
import { Icon, SmallButton } from '@/ui/shell/kit'
import type { Mark, Marks } from './answers'

/** What the user has said so far, and how to say more. */
export interface Marking {
  /**
   * Keyed by item id; an entry that is present counts as a mark even while its note is empty.
   */
  marks: Marks
  deleted: readonly string[]
  readOnly: boolean
  onToggle: (itemId: string) => void
  onMark: (itemId: string, change: Partial<Mark>) => void
  onDelete: (itemId: string) => void
}

const KIND_ICONS: Readonly<Record<string, string>> = {
  character: 'person',
  object: 'category',
  place: 'landscape',
  sentence: 'short_text',
  scene: 'movie',
  plan: 'list_alt',
  note: 'add_circle',
}

/**
 * A kind that is not listed, or none at all, gets the icon 'label'.
 */
export const kindIcon = (kind = ''): string => KIND_ICONS[kind] ?? 'label'

export const Tag = ({ children }: { children: string }) => (
  <span className="shrink-0 rounded-full bg-text/8 px-2 py-px text-[11px] text-muted">{children}</span>
)

/** Takes an item out of the film, or asks for another one. */
export function MarkButtons({ item, marking }: { item: ReviewItem; marking: Marking }) {
  const { marks, deleted, readOnly, onDelete, onToggle } = marking
  if (readOnly) return null
  // Deleting hides the flag button but leaves the mark in place, so an item that is kept after all
  // shows its mark again.
  const isDeleted = deleted.includes(item.id)
  const isMarked = Boolean(marks[item.id])
  return (
    <>
      {item.deletable && (
        <SmallButton
          variant="ghost"
          title={isDeleted ? 'Doch behalten' : 'Diesen Bogen löschen — er kommt im Film nicht mehr vor'}
          onClick={() => onDelete(item.id)}
        >
          {isDeleted ? 'Behalten' : 'Löschen'}
        </SmallButton>
      )}
      {!isDeleted && (
        <SmallButton
          variant={isMarked ? 'danger' : 'secondary'}
          aria-pressed={isMarked}
          onClick={() => onToggle(item.id)}
        >
          <Icon name="flag" size={14} />
          Markieren
        </SmallButton>
      )}
    </>
  )
}
