/*
 * Offers a button that takes files by click or drop, and hands over to `FilledSlot` as soon as the
 * slot holds something. Both ways in meet in `take`, which sorts out what the slot doesn't accept
 * before `onAttach` hears of it. The files themselves aren't kept here; the caller passes the
 * result back as `video`.
 */
import { type DragEvent, useRef, useState } from 'react'
import { mediaKindOf } from '@/common/media'
import { acceptedMediaKinds } from '@/making/chat/pieces'
import { consume, cx, Icon, PlainButton, whileHeld } from '@/ui/shell/kit'
import { FilledSlot } from './FilledSlot'
import type { AttachmentSlotProps } from './types'

/** Whether a slot takes the file. Systems call some recordings a text, and others nothing at all. */
const isAccepted = ({ name, type }: File, accept: string) =>
  acceptedMediaKinds(accept).some((kind) => `${mediaKindOf(name) ?? (type || kind)}/`.startsWith(kind))

/** Takes a file by a click or a drop, and shows the one that it holds. */
export function AttachmentSlot(props: AttachmentSlotProps) {
  const { label, hint, video, onAttach, multiple, compact, disabled, accept = 'video/*' } = props
  const input = useRef<HTMLInputElement>(null)
  const [isOver, setOver] = useState(false)
  const take = (files: Iterable<File>) => {
    const taken = [...files].filter((file) => isAccepted(file, accept))
    // If no file is accepted, nothing is reported. Three accepted files dropped on a slot without
    // `multiple` attach only the first.
    if (taken.length > 0) onAttach(multiple ? taken : taken.slice(0, 1))
  }
  // This return must stay below the hooks: a slot changes between empty and filled while mounted,
  // and React needs the same hooks on each render.
  if (video) return <FilledSlot {...props} video={video} />
  return (
    <>
      <input
        ref={input}
        type="file"
        hidden
        accept={accept}
        multiple={multiple}
        onChange={({ target }) => {
          // `take` copies the files into an array before the reset below empties the input's own
          // list.
          take(target.files ?? [])
          // The same file can be chosen again.
          target.value = ''
        }}
      />
      <PlainButton
        aria-label={`${label} hochladen`}
        title={hint}
        disabled={disabled}
        onClick={() => input.current?.click()}
        {...whileHeld((event: DragEvent<HTMLElement>) => {
          // During a drag the browser tells only that files are held, so files of the wrong kind
          // light the slot up too; they are sorted out on the drop.
          if (disabled || !event.dataTransfer.types.includes('Files')) return
          // Browsers allow a drop only where the drag event is cancelled.
          event.preventDefault()
          setOver(true)
        })}
        onDragLeave={() => setOver(false)}
        onDrop={(event) => {
          consume(event)
          // A drop isn't followed by a dragleave, so the highlight has to be cleared here.
          setOver(false)
          if (!disabled) take(event.dataTransfer.files)
        }}
        className={cx(
          'inline-flex items-center gap-1.5 rounded-full border border-dashed text-xs transition-colors disabled:opacity-50',
          compact ? 'h-7 px-2.5' : 'h-8 px-3',
          isOver ? 'border-accent bg-accent/15' : 'border-line not-disabled:hover:border-text/30',
        )}
      >
        <Icon name="add" size={16} className={props.accent === 'cyan' ? 'text-accent' : 'text-muted'} />
        {label}
        {hint && <span className="max-w-40 truncate text-muted hidden @xl:inline">{hint}</span>}
      </PlainButton>
    </>
  )
}
