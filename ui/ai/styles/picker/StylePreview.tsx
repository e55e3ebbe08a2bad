import { useState } from 'react'
import type { VideoStyle } from '@/common/generation'
import { cx } from '@/ui/shell/kit'

/** A look as a picture, and its colours until that is there. */
export function StylePreview({ style, className }: { style: VideoStyle; className?: string }) {
  const [isReady, setIsReady] = useState(false)
  const [ground, accent, main] = style.preview.colors
  return (
    <span
      className={cx('relative block overflow-hidden', className)}
      style={{ background: `linear-gradient(${ground}, ${accent} 70%, ${main} 70%)` }}
    >
      <img
        src={`./style-previews/${style.id}.webp`}
        alt=""
        loading="lazy"
        decoding="async"
        draggable={false}
        onLoad={() => setIsReady(true)}
        className={cx(
          'absolute inset-0 size-full object-cover transition-opacity duration-150 motion-reduce:transition-none',
          !isReady && 'opacity-0',
        )}
      />
    </span>
  )
}
