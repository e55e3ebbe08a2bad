/*
 * Opens a video or an image large in a modal dialog. Both variants share one frame with a title
 * bar, optional details and actions, and a close button; the media goes in as its children. The
 * same `onClose` serves the modal and the button, so the caller has one place to remove the
 * lightbox.
 */
import type { ReactNode } from 'react'
import { IconButton } from '../buttons'
import { Modal } from '../dialog/Modal'
import { Icon } from '../icons/Icon'
import { VideoPreviewBox } from './VideoPreviewBox'

interface LightboxProps {
  src: string
  title?: string
  meta?: ReactNode
  actions?: ReactNode
  onClose: () => void
}

/**
 * `src` stays out, since the frame never touches the media itself.
 */
interface FrameProps extends Omit<LightboxProps, 'src'> {
  icon: string
  className: string
  children: ReactNode
}

const Frame = ({ icon, title, meta, actions, onClose, className, children }: FrameProps) => (
  <div role="dialog" aria-modal="true" aria-label={title} className={className}>
    <div className="flex h-12 shrink-0 items-center gap-2.5 px-3">
      <Icon name={icon} className="text-accent" />
      <span className="min-w-0 flex-1 truncate text-sm font-semibold" title={title}>
        {title}
      </span>
      {meta && <span className="shrink-0 font-mono text-[11px] text-muted">{meta}</span>}
      {actions}
      <IconButton icon="close" title="Schließen" onClick={onClose} />
    </div>
    {children}
  </div>
)

/**
 * `title` also becomes the player's label, which names the video when it fails to load.
 */
export const VideoLightbox = ({ src, poster, ...frame }: LightboxProps & { poster?: string }) => (
  <Modal variant="bare" scrim="#000" className="-mx-4 shrink-0" onClose={frame.onClose}>
    <Frame {...frame} icon="movie" className="flex h-screen w-screen flex-col">
      <VideoPreviewBox
        src={src}
        poster={poster}
        height="100%"
        autoPlay
        label={frame.title}
        className="min-h-0 flex-1 rounded-none"
      />
    </Frame>
  </Modal>
)

/**
 * The frame takes 92% of the window up to 1100 px: 920 px in a window of 1000. The image is capped
 * at 78% of the window's height, which leaves room for the title bar.
 */
export const ImageLightbox = ({ src, ...frame }: LightboxProps) => (
  <Modal variant="bare" scrim="rgb(0 0 0 / 0.8)" onClose={frame.onClose}>
    <Frame
      {...frame}
      icon="image"
      className="w-[min(1100px,92vw)] overflow-hidden rounded-xl border border-line bg-surface-1 shadow-dialog"
    >
      <img src={src} alt={frame.title} className="mx-auto max-h-[78vh] max-w-full object-contain" />
    </Frame>
  </Modal>
)
