/*
 * Shows a video with the browser's controls and covers it with a message when its source was taken
 * away or could not be loaded. The `src` attribute on the element is the shared state: cleanup
 * removes it, and the handlers compare it with the `src` prop to tell a release from a failure.
 * Playback pauses when the box leaves the view or the page is hidden, and it does not resume by
 * itself.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { endingAll } from '@/common/store'
import { IconButton, PlainButton } from '../buttons'
import { cx } from '../classes'
import { alone, listen } from '../events'
import { Icon } from '../icons/Icon'
import { cleanupVideoElement } from './cleanupVideoElement'

export const ExpandButton = ({ onClick, className }: { onClick: () => void; className?: string }) => (
  <IconButton
    icon="open_in_full"
    title="Im Großformat ansehen"
    size="xs"
    iconSize={16}
    className={cx('bg-surface/70! text-text!', className)}
    onClick={alone(() => onClick())}
  />
)

interface VideoPreviewBoxProps {
  src?: string | null
  poster?: string
  height?: number | string
  autoPlay?: boolean
  onExpand?: () => void
  cornerAction?: ReactNode
  label?: string
  className?: string
}

export function VideoPreviewBox(props: VideoPreviewBoxProps) {
  const { src, poster, height = 360, autoPlay = false, onExpand, cornerAction, label } = props
  const video = useRef<HTMLVideoElement>(null)
  // `released` offers a button that loads again, `failed` just a message. Either one hides the
  // corner buttons.
  const [trouble, setTrouble] = useState<'released' | 'failed' | null>(null)

  const load = () => {
    const element = video.current!
    setTrouble(null)
    // Set by hand, because React does not write a prop again that has not changed since the last
    // render.
    element.src = src!
    element.load()
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new source is a new start
  useEffect(() => {
    // On a change of source React has already written the new `src` when the old effect's cleanup
    // strips it from the same element. Without the check below, the new video would stay empty.
    const element = video.current!
    setTrouble(null)
    // Shown again after the page let go of it.
    if (src && !element.hasAttribute('src')) load()
    return () => cleanupVideoElement(element)
  }, [src])

  useEffect(() => {
    const element = video.current!
    // The observer also reports once right after `observe`, so a box that starts out of view is
    // paused too.
    const watcher = new IntersectionObserver(([entry]) => entry!.isIntersecting || element.pause())
    watcher.observe(element)
    const visibilitychange = () => document.hidden && element.pause()
    return endingAll(listen(document, { visibilitychange }), () => watcher.disconnect())
  }, [])

  return (
    <div className={cx('relative overflow-hidden rounded-lg bg-surface', props.className)} style={{ height }}>
      <video
        ref={video}
        src={src ?? undefined}
        poster={poster}
        controls
        controlsList="nofullscreen"
        playsInline
        preload="metadata"
        autoPlay={autoPlay}
        aria-label={label}
        className="size-full object-contain"
        onEmptied={(event) => {
          // A change of source empties the element as well, but by then the attribute is back.
          // Without a `src` prop there is nothing to load again.
          if (src && !event.currentTarget.hasAttribute('src')) setTrouble('released')
        }}
        onError={(event) => {
          // An element without a source has nothing that could fail, so errors around a release
          // are ignored.
          if (event.currentTarget.hasAttribute('src')) setTrouble('failed')
        }}
      />
      {trouble === 'released' && (
        <PlainButton
          onClick={load}
          className="absolute inset-0 flex flex-col items-center justify-center gap-2 bg-surface/80 text-[13px] text-muted hover:text-text"
        >
          <Icon name="refresh" size={24} />
          Wiedergabe wurde angehalten — erneut laden
        </PlainButton>
      )}
      {trouble === 'failed' && (
        <div className="absolute inset-0 flex flex-col items-center justify-center gap-2 bg-surface px-4 text-center text-[13px] text-muted">
          <Icon name="error" size={24} className="text-error" />
          Das Video konnte nicht geladen werden.
          {label && <span className="max-w-full text-[11px] wrap-anywhere select-text">{label}</span>}
        </div>
      )}
      {!trouble && (onExpand || cornerAction) && (
        <div className="absolute top-2 right-2 flex gap-1">
          {cornerAction}
          {onExpand && <ExpandButton onClick={onExpand} />}
        </div>
      )}
    </div>
  )
}
