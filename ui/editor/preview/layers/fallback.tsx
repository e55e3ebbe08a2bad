import { clipKind } from '@/common/project'
import { Icon } from '@/ui/shell/kit'
import { UndrawnClipError } from '../frames/latePictures'
import { usePreviewScope } from '../panel/previewScope'
import type { LayerProps } from './types'
import { useLatePicture } from './useLatePicture'

/** Stands for a clip without a picture, such as one whose file is missing. Never part of a film. */
export function FallbackCard({ clip, style }: LayerProps) {
  const { exportMode } = usePreviewScope()
  useLatePicture(clip.id, () => {
    // A film lacks nothing when it doesn't show a sound.
    if (clip.type === 'audio' || clip.standby) return undefined
    throw new UndrawnClipError(clip.id, `Kein Bild für ${clip.title ?? clip.id}`)
  })
  if (exportMode) return null
  const icon = clipKind(clip)?.icon ?? 'draft'
  const colour = clip.mediaItem?.color ?? `var(--color-clip-${clip.type}, var(--color-muted))`
  const effects = (clip.effects ?? []).map(({ name, type }) => name ?? type)
  return (
    <div
      className="flex h-full w-full flex-col items-center justify-center gap-4 text-4xl"
      style={{ ...style, background: `color-mix(in srgb, ${colour} 12.5%, transparent)` }}
    >
      <Icon name={icon} size={160} style={{ color: colour }} />
      <span className="max-w-full truncate px-8">{clip.title}</span>
      <span className="text-3xl text-muted">
        {clip.clipTime.toFixed(1)}s / {clip.duration}s
      </span>
      {effects.length > 0 && <span className="text-2xl text-muted">{effects.join(' • ')}</span>}
    </div>
  )
}
