/*
 * Draws the entries of a review round as a row of small buttons, with a line above that names the
 * next one. It holds no state of its own: the parent owns the index, a click reports the chosen
 * place, and the new index comes back as a prop and scrolls the matching button into view. Marks
 * and deletions are read from the shared marking and only shown here.
 */
import { useEffect, useRef } from 'react'
import { cx, Icon, PlainButton, scrollsBy } from '@/ui/shell/kit'
import { type ReviewEntry, VOICE_SAMPLE } from './entries'
import type { Marking } from './marking'

function comingUp({ kind, group, label }: ReviewEntry): string {
  const own = label || (kind === 'audio' ? VOICE_SAMPLE : 'Bild')
  return `Als Nächstes: ${group ? `${group} — ` : ''}${own}`
}

export interface FilmstripProps {
  entries: readonly ReviewEntry[]
  index: number
  onIndex: (index: number) => void
  marking: Marking
}

/** All pictures of the round in a row, and what comes next. */
export function Filmstrip({ entries, index, onIndex, marking }: FilmstripProps) {
  // Held by the button at the current index alone. React moves the ref before it runs effects, so
  // the effect below already finds the new button.
  const current = useRef<HTMLButtonElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the current picture comes into view
  useEffect(() => {
    current.current?.scrollIntoView({ behavior: scrollsBy(), inline: 'center', block: 'nearest' })
  }, [index])
  // The next entry wraps around, as paging does: at index 2 of 3 entries, (2 + 1) % 3 is 0, the
  // first one. A single entry would announce itself, so the line is left out then.
  return (
    <footer className="flex shrink-0 flex-col gap-2 p-3">
      {entries.length > 1 && (
        <p className="text-center text-muted text-xs">{comingUp(entries[(index + 1) % entries.length]!)}</p>
      )}
      <div className="flex justify-center-safe gap-1 overflow-x-auto p-1">
        {entries.map((entry, place) => {
          // Deletion outranks a mark, so a deleted entry loses its flag although the mark itself
          // is kept.
          const isDeleted = marking.deleted.includes(entry.itemId)
          const isMarked = Boolean(marking.marks[entry.itemId]) && !isDeleted
          // One item may have several entries, hence the key of item and address. The accent
          // outline of the current entry wins over the red one of a mark, but the flag icon still
          // shows. A wider gap appears where the group differs from that of the entry before.
          return (
            <PlainButton
              key={`${entry.itemId} ${entry.address}`}
              ref={place === index ? current : undefined}
              title={[entry.group, entry.label].filter(Boolean).join(' — ')}
              aria-current={place === index}
              onClick={() => onIndex(place)}
              className={cx(
                'relative flex size-14 shrink-0 items-center justify-center overflow-hidden rounded-md bg-surface-3 outline-2 outline-offset-1',
                place === index ? 'outline-accent' : isMarked ? 'outline-error' : 'outline-transparent',
                isDeleted && 'opacity-40 grayscale',
                place > 0 && entries[place - 1]!.group !== entry.group && 'ml-3',
              )}
            >
              {entry.kind === 'image' ? (
                <img src={entry.address} alt="" loading="lazy" className="size-full object-cover" />
              ) : (
                <Icon name={entry.kind === 'audio' ? 'graphic_eq' : 'movie'} size={20} />
              )}
              {isMarked && <Icon name="flag" size={14} className="absolute top-0.5 right-0.5 text-error" />}
            </PlainButton>
          )
        })}
      </div>
    </footer>
  )
}
