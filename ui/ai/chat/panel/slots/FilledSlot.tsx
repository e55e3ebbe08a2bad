/*
 * Shows the attachment that a slot holds, with its thumbnail, state and buttons to retry or remove
 * it, and opens it at full size on a click. The address for the large view is made at that click
 * and held in state while the view is open. Closing goes through `close`, which also releases an
 * address made from memory.
 */
import { useState } from 'react'
import { toLocalMediaUrl } from '@/common/media'
import { cx, Icon, ImageLightbox, PlainButton, SmallIconButton, Spinner, VideoLightbox } from '@/ui/shell/kit'
import type { AttachmentSlotItem, AttachmentSlotProps } from './types'

/**
 * A stored `sourcePath` goes first, then the path that the desktop window knows for the file.
 * Where there is no such window, the optional call yields undefined and the result is null.
 */
const pathOf = ({ file, sourcePath }: AttachmentSlotItem): string | null =>
  sourcePath || (file && globalThis.zerquillWindow?.pathOf(file)) || null

/** Where the file is shown at full size; a video that lies nowhere is shown from memory. */
function addressOf(item: AttachmentSlotItem): string {
  const path = pathOf(item)
  // Without a path there must be a file: the viewing button is disabled when both are missing,
  // which is what `item.file!` relies on.
  return path ? toLocalMediaUrl(path)! : URL.createObjectURL(item.file!)
}

/**
 * An image keeps its icon even when it is a saved editing style; the saved kind matters only for
 * the rest.
 */
function iconOf({ kind, saved }: AttachmentSlotItem): string {
  if (kind === 'image') return 'image'
  return saved?.kind === 'editing_style' ? 'palette' : 'movie'
}

/**
 * Narrows `video` to an item that is present, since `AttachmentSlot` draws this only for a filled
 * slot.
 */
type FilledSlotProps = AttachmentSlotProps & { video: AttachmentSlotItem }

export function FilledSlot({ video: item, hint, disabled, onRetry, onRemove }: FilledSlotProps) {
  // Null keeps the large view closed. The address is made in the click handler, not while
  // rendering, because each call of `createObjectURL` makes a new one that has to be released.
  const [address, setAddress] = useState<string | null>(null)
  const { fileName, kind, state, thumbnailUrl, saved, errorMessage } = item
  const isWorking = state === 'optimizing'
  // An item without a `kind` is treated as a video, here as well as in the icon and the title of
  // the remove button.
  const View = kind === 'image' ? ImageLightbox : VideoLightbox
  const close = () => {
    // Lets the browser free the file behind an object URL; for an address made from a path this
    // call has no effect. The address is set here, as only the open view calls `close`.
    URL.revokeObjectURL(address!)
    setAddress(null)
  }
  return (
    <div className="flex h-10 max-w-72 items-center gap-2 overflow-hidden rounded-lg border border-line bg-surface-1 pr-1 text-xs">
      <PlainButton
        title="Ansehen"
        aria-label={`${fileName} ansehen`}
        disabled={!pathOf(item) && !item.file}
        onClick={() => setAddress(addressOf(item))}
        className="relative flex h-full w-14 shrink-0 items-center justify-center bg-text/5 text-muted"
      >
        {thumbnailUrl ? (
          <img
            src={thumbnailUrl}
            alt=""
            className={cx('size-full object-cover', isWorking && 'opacity-40')}
          />
        ) : (
          !isWorking && <Icon name={iconOf(item)} />
        )}
        {(isWorking || state === 'error') && (
          <span className="absolute inset-0 grid place-items-center">
            {isWorking ? <Spinner inline size={16} /> : <Icon name="error" className="text-error" />}
          </span>
        )}
      </PlainButton>
      {saved && (
        <span title={hint} className="grid shrink-0">
          <Icon name="bookmark" size={14} className="text-accent" />
        </span>
      )}
      <span
        className="min-w-0 flex-1 truncate"
        title={saved ? `${hint ?? 'Gespeichert'}: ${saved.name ?? ''}` : fileName}
      >
        {fileName}
      </span>
      {isWorking && <span className="shrink-0 text-muted">wird angesehen…</span>}
      {state === 'ready' && <Icon name="check" size={16} className="text-success" />}
      {state === 'error' && onRetry && (
        <PlainButton
          title={errorMessage || 'Vorbereitung fehlgeschlagen'}
          aria-label={`${fileName} erneut vorbereiten`}
          className="shrink-0 text-error underline"
          onClick={onRetry}
        >
          Wiederholen
        </PlainButton>
      )}
      <SmallIconButton
        icon="close"
        disabled={disabled}
        title={kind === 'image' ? 'Bild entfernen' : 'Video entfernen'}
        onClick={onRemove}
      />
      {address && <View src={address} title={fileName} onClose={close} />}
    </div>
  )
}
