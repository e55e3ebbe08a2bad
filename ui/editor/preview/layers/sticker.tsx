import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { loopTimeOf } from '@/common/layout'
import type { ClipProps } from '@/common/project'
import { emojiSvgUrl } from '@/ui/shell/fonts'
import { AnimatedPicture } from './AnimatedPicture'
import type { LayerKind, LayerProps } from './types'
import { useLatePicture } from './useLatePicture'

const PICTURE = 'h-full w-full object-contain'

/** A missing picture shows as text instead. */
function Emoji({ clipId, emoji }: { clipId: string; emoji: string }) {
  const [failed, setFailed] = useState('')
  const image = useRef<HTMLImageElement>(null)
  useLatePicture(clipId, async () => {
    await image.current?.decode().catch(() => flushSync(() => setFailed(emoji)))
    return undefined
  })
  if (failed === emoji) return <span>{emoji}</span>
  return (
    <img
      ref={image}
      src={emojiSvgUrl(emoji)}
      alt={emoji}
      draggable={false}
      className={PICTURE}
      onError={() => setFailed(emoji)}
    />
  )
}

/** As large as its file, until it gets a size, which its longer side has then. */
function gifSize({ width, height, fontSize }: ClipProps): [width: number, height: number] {
  const [w, h] = [Number(width) || 200, Number(height) || 200]
  const zoom = (Number(fontSize) || Math.max(w, h)) / Math.max(w, h)
  return [w * zoom, h * zoom]
}

/** The clip's style moves, scales and animates the box; its content only has to fill it. */
function StickerLayer({ clip, style }: LayerProps) {
  const { props = {} } = clip
  const size = Number(props.fontSize) || 64
  const time = loopTimeOf(clip)
  // The project's own copy: the film must not wait for a foreign server.
  const gif = props.isGiphy ? String(clip.mediaItem?.url ?? props.url ?? '') : ''
  const address = gif || String(props.stickerSrc ?? '')
  const name = String(props.stickerName ?? clip.title ?? (gif ? 'GIPHY Sticker' : 'Sticker'))
  const [width, height] = gif ? gifSize(props) : [size, size]
  return (
    <div
      data-text-content
      className="flex max-h-full max-w-full items-center justify-center"
      style={{ ...style, width, height, fontSize: size, lineHeight: 1 }}
    >
      {address ? (
        <AnimatedPicture
          key={address}
          clipId={clip.id}
          address={address}
          alt={name}
          time={time}
          className={PICTURE}
        />
      ) : (
        <Emoji clipId={clip.id} emoji={String(props.emoji ?? props.text ?? '⭐')} />
      )}
    </div>
  )
}

export const stickerLayer: LayerKind = { applies: (clip) => clip.type === 'sticker', Layer: StickerLayer }
