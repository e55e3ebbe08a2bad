import { useId, useState } from 'react'
import type { VideoStyle } from '@/common/generation'
import { cx } from '@/ui/shell/kit'
import { StyleScene } from '../drawing/StyleScene'

const stylePreviewFile = (id: string) => `./style-previews/${id}.webp`

/** Styles whose prepared picture isn't there; it is asked for once. */
const missingStylePreviews = new Set<string>()

interface StylePreviewProps {
  style: VideoStyle
  className?: string
}

/** A look as a picture: its colours at once, then the prepared picture, or a drawing where there is none. */
export function StylePreview({ style, className }: StylePreviewProps) {
  const uid = useId()
  const [state, setState] = useState<'probe' | 'ready' | 'missing'>(
    missingStylePreviews.has(style.id) ? 'missing' : 'probe',
  )
  const [ground, accent, main] = style.preview.colors
  return (
    <span
      className={cx('relative block overflow-hidden', className)}
      // Drawings of a whole wall would take longer than its pictures.
      style={{ background: `linear-gradient(${ground}, ${accent} 70%, ${main} 70%)` }}
    >
      {state === 'missing' && <StyleScene style={style} uid={uid} />}
      {state !== 'missing' && (
        <img
          src={stylePreviewFile(style.id)}
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          onLoad={() => setState('ready')}
          onError={() => {
            missingStylePreviews.add(style.id)
            setState('missing')
          }}
          className={cx(
            'absolute inset-0 size-full object-cover transition-opacity duration-150 motion-reduce:transition-none',
            state !== 'ready' && 'opacity-0',
          )}
        />
      )}
    </span>
  )
}
