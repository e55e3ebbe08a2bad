/*
 * Shows the entries of a review round one at a time in a large dialog, with arrows, keys and the
 * filmstrip to move between them. The index belongs to the parent; paging works out the new place
 * and reports it through onIndex. Marks are changed through the same marking object as on the
 * cards, so both views agree. A video can be enlarged once more, and during that time the arrow
 * keys no longer page.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { ReviewItem } from '@/making/chat/messages'
import { cx, ExpandButton, Icon, IconButton, inputClass, listen, Modal, VideoLightbox } from '@/ui/shell/kit'
import type { ReviewEntry } from './entries'
import { Filmstrip, type FilmstripProps } from './Filmstrip'
import { MarkButtons } from './marking'

const KIND_ICONS = { audio: 'graphic_eq', video: 'movie', image: 'image' }
/**
 * Keys that aren't listed give undefined, which the key handler takes as none of its business.
 */
const STEPS: Readonly<Record<string, number>> = { ArrowRight: 1, ArrowLeft: -1 }

/**
 * In a text field the arrow keys have to move the cursor, so paging leaves them alone there.
 */
const isWriting = (target: EventTarget | null) =>
  target instanceof HTMLElement && (target.isContentEditable || /^(INPUT|TEXTAREA)$/.test(target.tagName))

interface StageProps {
  entry: ReviewEntry
  isDeleted: boolean
  onEnlarge: () => void
}

/**
 * The kind decides the element, and what is neither picture nor sound is shown as a video. Sound
 * and video start playing by themselves, and just the video offers to be enlarged. A deleted entry
 * is dimmed only if it is a picture.
 */
function Stage({ entry, isDeleted, onEnlarge }: StageProps) {
  const { kind, address, label } = entry
  if (kind === 'image')
    return (
      <img
        src={address}
        alt={label}
        className={cx('max-h-full max-w-full object-contain', isDeleted && 'opacity-40')}
      />
    )
  if (kind === 'audio')
    return (
      <div className="flex flex-col items-center gap-4">
        <Icon name="graphic_eq" size={96} className="text-accent" />
        <p>{label}</p>
        <audio controls autoPlay src={address} />
      </div>
    )
  return (
    <div className="relative flex max-h-full max-w-full">
      <video controls autoPlay src={address} className="max-h-full max-w-full" />
      <ExpandButton className="absolute top-2 right-2" onClick={onEnlarge} />
    </div>
  )
}

interface ReviewLightboxProps extends FilmstripProps {
  onClose: () => void
  items: readonly ReviewItem[]
}

/** Pages through everything that can be seen or heard in a round; things are marked here, too. */
export function ReviewLightbox({ entries, index, onIndex, onClose, items, marking }: ReviewLightboxProps) {
  const [isEnlarged, setEnlarged] = useState(false)
  // Keeps the place within the list: index 7 of 5 entries becomes 4. An empty list gives -1, for
  // which there is no entry, so nothing is rendered below.
  const shown = Math.min(Math.max(index, 0), entries.length - 1)
  // Wraps around at both ends. The length is added because % keeps a negative sign: going back
  // from 0 of 5 gives (0 - 1 + 5) % 5 = 4.
  const page = (step: number) => onIndex((shown + step + entries.length) % entries.length)
  // Lets the key listener call the page function of the latest render. Without it the listener
  // would either go on from an outdated place or have to be attached anew for each step.
  const turn = useEffectEvent(page)
  useEffect(() => {
    // The enlarged video lies on top, and paging behind it would swap its source, so no listener
    // is attached until it is closed.
    if (isEnlarged) return
    const onKey = (event: KeyboardEvent) => {
      const step = STEPS[event.key]
      if (!step || isWriting(event.target)) return
      // Stops the browser's own use of the arrow keys, such as scrolling; keys that don't page
      // were let through above.
      event.preventDefault()
      turn(step)
    }
    // What listen returns serves as the cleanup of the effect, so the listener goes when the
    // dialog closes or a video is enlarged.
    return listen(window, { keydown: onKey })
  }, [isEnlarged])

  const entry = entries[shown]
  // Several entries can lead to the same item, so a mark set on one picture holds for its siblings
  // as well.
  const item = items.find(({ id }) => id === entry?.itemId)
  // This return has to stay below the hooks, because React needs them called in the same order on
  // each render.
  if (!entry || !item) return null
  const { marks, deleted, readOnly, onMark } = marking
  const isDeleted = deleted.includes(item.id)
  // Undefined for an unmarked item, which hides the note field.
  const mark = marks[item.id]
  // The note field is keyed by the item, so moving to another item mounts it afresh and decides
  // anew whether it takes the focus. The filmstrip gets the corrected place instead of the raw
  // index, so that both show the same entry.
  return (
    <Modal variant="bare" scrim="#000000d9" className="-mx-4 shrink-0" backdropCloses onClose={onClose}>
      <div
        role="dialog"
        aria-modal="true"
        aria-label="Zwischenstand ansehen"
        className="flex h-[94vh] w-[min(1400px,94vw)] flex-col overflow-hidden rounded-xl border border-line bg-surface-1"
      >
        <header className="flex h-12 shrink-0 items-center gap-2 px-3">
          <Icon name={KIND_ICONS[entry.kind]} className="text-accent" />
          <h2 className={cx('min-w-0 flex-1 truncate text-sm font-semibold', isDeleted && 'line-through')}>
            {[entry.group, entry.label].filter(Boolean).join(' — ')}
          </h2>
          <MarkButtons item={item} marking={marking} />
          <span className="text-muted text-xs tabular-nums">{`${shown + 1} / ${entries.length}`}</span>
          <IconButton icon="close" title="Schließen (Esc)" onClick={onClose} />
        </header>
        {mark && !isDeleted && !readOnly && (
          <div className="px-3 pb-2">
            <input
              key={item.id}
              // Whoever pages past what they have said goes on with the arrow keys.
              autoFocus={!mark.note}
              aria-label="Anmerkung"
              placeholder="Was soll an diesem Bogen anders werden? (Pflicht)"
              value={mark.note}
              onChange={(event) => onMark(item.id, { note: event.target.value })}
              className={inputClass({ size: 'sm' })}
            />
          </div>
        )}
        <div className="flex min-h-0 flex-1 items-center gap-2 px-2">
          <IconButton icon="chevron_left" title="Zurück (←)" onClick={() => page(-1)} />
          <div className="flex h-full min-w-0 flex-1 items-center justify-center">
            <Stage entry={entry} isDeleted={isDeleted} onEnlarge={() => setEnlarged(true)} />
          </div>
          <IconButton data-autofocus="" icon="chevron_right" title="Weiter (→)" onClick={() => page(1)} />
        </div>
        <Filmstrip entries={entries} index={shown} onIndex={onIndex} marking={marking} />
      </div>
      {isEnlarged && (
        <VideoLightbox
          src={entry.address}
          title={entry.label || entry.group}
          onClose={() => setEnlarged(false)}
        />
      )}
    </Modal>
  )
}
