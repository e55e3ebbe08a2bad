/*
 * Shows one item of a review round with its text, pictures, video and voice, and lets the user
 * mark or delete it. The card itself stores nothing: marks are read from the marking and changes
 * go back through its callbacks. A part with media reports the item id and the address when it is
 * to be seen large, and the parent finds the place in the lightbox from these two. The fields for
 * a note appear while the item is marked, not deleted and still open to change.
 */
import { useRef } from 'react'
import { preciseTime } from '@/common/time'
import type { ReviewItem } from '@/making/chat/messages'
import { cx, Icon, IconButton, inputClass, PlainButton, SmallButton } from '@/ui/shell/kit'
import { addressOf } from './entries'
import { kindIcon, MarkButtons, type Marking, Tag } from './marking'

interface ReviewItemCardProps {
  item: ReviewItem
  marking: Marking
  /** It was marked in the answer that was sent. */
  flagged: boolean
  /**
   * The id alone would not do, since an item can hold several pictures besides a video and a
   * voice.
   */
  onView: (itemId: string, address: string) => void
}

function Pictures({ item, onView }: Pick<ReviewItemCardProps, 'item' | 'onView'>) {
  const { id, images = [] } = item
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(120px,1fr))] gap-2">
      {images.map((image) => {
        const address = addressOf(image)
        // A picture without a usable address is left out, since it could be neither loaded nor
        // found again in the lightbox.
        if (!address) return null
        // A wide picture takes the full row of the grid in 16:9, the others are cropped to
        // squares.
        return (
          <PlainButton
            key={address}
            title="Im Großformat ansehen"
            className={cx('text-left', image.wide && 'col-span-full')}
            onClick={() => onView(id, address)}
          >
            <img
              src={address}
              alt={image.label ?? ''}
              className={cx('w-full rounded-md object-cover', image.wide ? 'aspect-video' : 'aspect-square')}
            />
            {image.label && <span className="text-[11px] text-muted">{image.label}</span>}
          </PlainButton>
        )
      })}
    </div>
  )
}

function Clip({ item, onView }: Pick<ReviewItemCardProps, 'item' | 'onView'>) {
  // Stays null while the item has no video address, since the player isn't rendered then.
  const player = useRef<HTMLVideoElement>(null)
  const { id, video, times = [] } = item
  const address = addressOf(video)
  // Relies on the player being there. The time buttons that call it are disabled without an
  // address, which is the same condition under which the video is rendered.
  const play = (seconds: number) => {
    // Jumps first and then plays, so that playback begins at the chosen spot: an atS of 12.5
    // starts 12.5 seconds into the clip.
    player.current!.currentTime = seconds
    // The promise that play returns is deliberately not awaited.
    void player.current!.play()
  }
  // The times are listed even without a video, as information; their buttons just can't be pressed
  // then.
  return (
    <>
      {address && (
        <>
          <video
            ref={player}
            controls
            controlsList="nofullscreen"
            preload="metadata"
            src={address}
            className="max-h-80 w-full rounded-md bg-black"
          />
          <div className="flex items-center gap-2 text-[11px] text-muted">
            <span className="flex-1">{video?.label}</span>
            <SmallButton
              variant="ghost"
              title="Im großen Fenster ansehen"
              onClick={() => onView(id, address)}
            >
              Groß ansehen
            </SmallButton>
          </div>
        </>
      )}
      {times.length > 0 && (
        <div className="flex flex-wrap gap-1">
          {times.map(({ atS, label }) => (
            <SmallButton
              key={atS}
              disabled={!address}
              onClick={() => play(atS)}
            >{`${preciseTime(atS)}${label ? ` ${label}` : ''}`}</SmallButton>
          ))}
        </div>
      )}
    </>
  )
}

function Voice({ item, onView }: Pick<ReviewItemCardProps, 'item' | 'onView'>) {
  const address = addressOf(item.audio)
  // The card mounts this for every item, so an item without a voice is sorted out here.
  if (!address) return null
  return (
    <div>
      <div className="flex items-center gap-2">
        <audio controls preload="metadata" src={address} className="h-8 min-w-0 flex-1" />
        <IconButton
          icon="open_in_full"
          iconSize={16}
          title="Im großen Fenster anhören und weiterblättern"
          onClick={() => onView(item.id, address)}
        />
      </div>
      {item.audio?.label && <span className="text-[11px] text-muted">{item.audio.label}</span>}
    </div>
  )
}

function MarkFields({ item, marking: { marks, onMark } }: Pick<ReviewItemCardProps, 'item' | 'marking'>) {
  const { id, allowTime } = item
  // The assertion holds because the card mounts these fields only while the item has a mark.
  // Rendered for an unmarked item, this line would throw.
  const { note, time } = marks[id]!
  // The fields are mounted when a mark is set, so autoFocus puts the cursor into the note right
  // away. The time is passed on as the text that was typed, not as a number, and is asked for only
  // where the item allows one.
  return (
    <div className="flex flex-wrap gap-2">
      <input
        autoFocus
        aria-label={`Anmerkung zu ${item.title ?? 'diesem Teil'}`}
        placeholder="Was soll anders werden? (Pflicht)"
        value={note}
        onChange={(event) => onMark(id, { note: event.target.value })}
        className={cx(inputClass({ size: 'sm', fullWidth: false }), 'min-w-48 flex-1')}
      />
      {allowTime && (
        <input
          inputMode="decimal"
          aria-label="Zeit (s, optional)"
          placeholder="Zeit (s, optional)"
          value={time}
          onChange={(event) => onMark(id, { time: event.target.value })}
          className={cx(inputClass({ size: 'sm', fullWidth: false }), 'w-36')}
        />
      )}
    </div>
  )
}

/** One thing that the run has made, to be judged. */
export function ReviewItemCard({ item, marking, flagged, onView }: ReviewItemCardProps) {
  const { id, kind, title, subtitle, text, changed } = item
  const isDeleted = marking.deleted.includes(id)
  // A mark is an object, so it counts even while its note is still empty. Deleting hides it
  // without removing it, and restoring the item brings the note back.
  const isMarked = Boolean(marking.marks[id]) && !isDeleted
  // The red border has two sources: the draft mark before sending, and flagged afterwards, when
  // the marking no longer holds marks. Pictures need the check for an empty list here, whereas the
  // clip and the voice decide for themselves whether they have something to show.
  return (
    <article
      aria-label={title}
      className={cx(
        'flex flex-col gap-2 rounded-lg border p-2.5',
        isMarked || flagged ? 'border-error/50 bg-error/5' : 'border-line',
        isDeleted && 'opacity-50',
      )}
    >
      <header className="flex items-center gap-2">
        <Icon name={kindIcon(kind)} className="text-muted" />
        <div className="min-w-0 flex-1">
          <h4 className={cx('font-medium wrap-anywhere', isDeleted && 'line-through')}>{title}</h4>
          {subtitle && <p className="text-muted text-xs">{subtitle}</p>}
        </div>
        {isDeleted && <Tag>gelöscht</Tag>}
        {changed && <Tag>neu</Tag>}
        <MarkButtons item={item} marking={marking} />
      </header>
      {text && <p className="whitespace-pre-wrap select-text wrap-anywhere">{text}</p>}
      {item.images && item.images.length > 0 && <Pictures item={item} onView={onView} />}
      <Clip item={item} onView={onView} />
      <Voice item={item} onView={onView} />
      {isMarked && !marking.readOnly && <MarkFields item={item} marking={marking} />}
    </article>
  )
}
