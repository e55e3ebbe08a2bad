import type { ReactNode } from 'react'
import { IconButton } from '../buttons'
import { Modal } from '../dialog/Modal'
import { Icon } from '../icons/Icon'
import { VideoPreviewBox } from './VideoPreviewBox'

interface LightboxHeaderProps {
  icon?: string
  title?: string
  meta?: ReactNode
  actions?: ReactNode
  onClose: () => void
}

const LightboxHeader = ({ icon, title, meta, actions, onClose }: LightboxHeaderProps) => (
  <div className="flex h-12 shrink-0 items-center gap-2.5 px-3">
    {icon && <Icon name={icon} className="text-accent" />}
    <span className="min-w-0 flex-1 truncate text-sm font-semibold" title={title}>
      {title}
    </span>
    {meta && <span className="shrink-0 font-mono text-[11px] text-muted">{meta}</span>}
    {actions}
    <IconButton icon="close" title="Schließen" onClick={onClose} />
  </div>
)

interface LightboxProps extends Omit<LightboxHeaderProps, 'icon'> {
  src: string
}

export const VideoLightbox = ({ src, poster, ...header }: LightboxProps & { poster?: string }) => (
  <Modal variant="bare" scrim="#000" className="-mx-4 shrink-0" onClose={header.onClose}>
    <div
      role="dialog"
      aria-modal="true"
      aria-label={header.title}
      className="flex h-screen w-screen flex-col"
    >
      <LightboxHeader icon="movie" {...header} />
      <VideoPreviewBox
        src={src}
        poster={poster}
        height="100%"
        autoPlay
        label={header.title}
        className="min-h-0 flex-1 rounded-none"
      />
    </div>
  </Modal>
)

export const ImageLightbox = ({ src, ...header }: LightboxProps) => (
  <Modal variant="bare" scrim="rgb(0 0 0 / 0.8)" onClose={header.onClose}>
    <div
      role="dialog"
      aria-modal="true"
      aria-label={header.title}
      className="w-[min(1100px,92vw)] overflow-hidden rounded-xl border border-line bg-surface-1 shadow-dialog"
    >
      <LightboxHeader icon="image" {...header} />
      <img src={src} alt={header.title} className="mx-auto max-h-[78vh] max-w-full object-contain" />
    </div>
  </Modal>
)
