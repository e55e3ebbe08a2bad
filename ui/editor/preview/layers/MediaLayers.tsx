import { useCallback, useEffect, useRef, useState } from 'react'
import { loopTimeOf } from '@/common/layout'
import { filePathOf, isPlayedByPages } from '@/common/media'
import { hasLostFile } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useStoreSelector } from '@/ui/editor/state'
import { Icon } from '@/ui/shell/kit'
import { UndrawnClipError } from '../frames/latePictures'
import { playsReversedCopy } from '../media/address'
import { sharpAddress } from '../media/drawing'
import { type PictureElement, usePreviewScope, useRegistered } from '../panel/previewScope'
import { AnimatedPicture } from './AnimatedPicture'
import { EffectedPicture } from './EffectedPicture'
import type { LayerKind, LayerProps } from './types'
import { useLatePicture } from './useLatePicture'
import { VideoPicture } from './VideoPicture'

const VIDEO_FILE = /\.(mp4|webm|mov|avi|mkv|m4v)$/i

/** What a video that pages can't play waits for. */
function awaitedCopy(clip: ActiveClip): string | null {
  const media = clip.mediaItem
  if (!media?.needsProxy || media.proxyPath || hasLostFile(media) || playsReversedCopy(clip)) return null
  if (isPlayedByPages({ ...media, filename: media.path })) return null
  if (media.proxyStatus === 'failed') return 'Für dieses Video konnte keine Vorschau erstellt werden'
  const { status, progress = 0 } = media.ingestStatus ?? {}
  const percent = status === 'generating' && progress > 0 ? ` ${progress} %` : ''
  return `Die Vorschau dieses Videos wird erstellt…${percent}`
}

/** It covers what lies below as the picture would: two notices on each other can't be read. */
const NOTICE =
  'absolute inset-0 flex flex-col items-center justify-center gap-3 bg-surface text-center text-4xl'

function AwaitedCopy({ clip }: Pick<LayerProps, 'clip'>) {
  const status = awaitedCopy(clip)
  if (!status) return null
  return (
    <div role="status" className={NOTICE}>
      <Icon name="hourglass_top" size={96} className="text-muted" />
      <span className="max-w-full truncate px-8">{clip.title}</span>
      <span className="text-muted">{status}</span>
    </div>
  )
}

/** A video, or one picture of it that is held for as long as the clip lasts. */
function VideoLayer(props: LayerProps) {
  const { clip, scene } = props
  const isHeld = clip.type === 'image'
  const { mediaErrors } = usePreviewScope()
  const hasFailed = useStoreSelector(mediaErrors, (errors) => errors.get(clip.layerKey) === props.address)
  // Clips nearby stay drawn: what failed while one was not seen gets another try when it is.
  if (hasFailed) return <FailedVideo key={String(clip.standby)} {...props} />
  const badge = isHeld && (
    <span className="absolute top-4 left-4 flex items-center gap-2 rounded bg-scrim px-3 py-1 text-2xl">
      <Icon name="image" size={28} />
      Freeze @ {clip.clipTime.toFixed(2)}s
    </span>
  )
  return (
    <EffectedPicture {...props} badge={badge}>
      {(className) => (
        <>
          {/* Below it: some windows can play the film after all. */}
          {!scene.exportMode && <AwaitedCopy clip={clip} />}
          <VideoPicture
            clip={clip}
            address={props.address!}
            className={className}
            playing={!isHeld && scene.playing}
            motion={isHeld ? undefined : scene.motion}
          />
        </>
      )}
    </EffectedPicture>
  )
}

interface FailedProps extends Pick<LayerProps, 'clip' | 'address'> {
  icon: string
  message: string
}

const Failed = ({ icon, clip, address, message }: FailedProps) => (
  <div className={NOTICE}>
    <Icon name={icon} size={96} />
    <span>{clip.title}</span>
    <span className="text-error">{message}</span>
    <span className="max-w-200 truncate text-2xl text-muted">{filePathOf(address)}</span>
  </div>
)

const LOOK_EVERY_MS = 2000

/** Films that lay on their disk when they failed, and got another try: the disk may just have come back. */
const triedAgain = new Set<string>()

function FailedVideo({ clip, style, address }: LayerProps) {
  const message = 'Video konnte nicht geladen werden'
  const { exportMode, mediaErrors } = usePreviewScope()
  const { layerKey, mediaItem } = clip
  const film = `${layerKey} ${address} ${mediaItem?.size}`
  useLatePicture(clip.id, () => {
    if (clip.standby) return undefined
    throw new UndrawnClipError(clip.id, `${message}: ${clip.title ?? clip.id}`)
  })
  const isShown = useRef(false)
  const isWatched = !exportMode && !clip.standby
  // The next time that the playhead comes here the disk may be back, or while it stays.
  useEffect(() => {
    isShown.current = true
    const forget = () => mediaErrors.set((all) => new Map([...all].filter(([key]) => key !== layerKey)))
    const look = async () => {
      const answer = await globalThis.desktopApi?.fs.exists(filePathOf(address)).catch(() => null)
      if (!answer || !isShown.current) return
      if (!answer.exists) triedAgain.delete(film)
      else if (!triedAgain.has(film)) {
        triedAgain.add(film)
        forget()
      }
    }
    if (isWatched) void look()
    const timer = isWatched ? setInterval(look, LOOK_EVERY_MS) : undefined
    return () => {
      isShown.current = false
      clearInterval(timer)
      setTimeout(() => isShown.current || forget())
    }
  }, [mediaErrors, layerKey, address, film, isWatched])
  if (exportMode) return null
  return (
    <div className="relative h-full w-full" style={style}>
      {awaitedCopy(clip) ? (
        <AwaitedCopy clip={clip} />
      ) : (
        <Failed icon="movie" clip={clip} address={address} message={message} />
      )}
    </div>
  )
}

/** Kinds of images that may move. */
const ANIMATION_FILE = /\.(gif|webp|a?png|avif)$/i

/** Pictures of other servers could not be read back with effects otherwise. */
const originOf = (address: string) => (address.startsWith('http') ? 'anonymous' : undefined)

/** Says so where a picture can't be loaded, until it can. */
function useFailure(clip: ActiveClip, address: string) {
  const [failed, setFailed] = useState<string>()
  const message = 'Bild konnte nicht geladen werden'
  const badge = failed === address && <Failed icon="image" {...{ clip, address, message }} />
  const heard = { onError: () => setFailed(address), onLoad: () => setFailed(undefined) }
  return [badge, { crossOrigin: originOf(address), ...heard }] as const
}

function AnimatedImageLayer(props: LayerProps) {
  const { clip } = props
  const address = props.address!
  const [badge, loading] = useFailure(clip, address)
  const { elements, isCopy } = usePreviewScope()
  const register = useRegistered<string, PictureElement>(elements.pictures, clip.layerKey)
  return (
    <EffectedPicture {...props} badge={badge}>
      {(className) => (
        <AnimatedPicture
          key={`${address} ${clip.mediaItem?.status}`}
          {...{ ...loading, address }}
          clipId={clip.id}
          alt={clip.title ?? ''}
          time={loopTimeOf(clip)}
          standby={clip.standby}
          className={className}
          register={isCopy ? undefined : register}
        />
      )}
    </EffectedPicture>
  )
}

function ImageLayer(props: LayerProps) {
  const { clip } = props
  const { elements, isCopy } = usePreviewScope()
  const register = useRegistered<string, PictureElement>(elements.pictures, clip.layerKey)
  const found = props.address ?? clip.mediaItem?.thumbnail ?? clip.thumbnail ?? ''
  const address = sharpAddress(found, clip, props.scene)
  const [badge, loading] = useFailure(clip, address)
  /** A second view has an element of its own, which a whole frame waits for as well. */
  const own = useRef<HTMLImageElement>(null)
  useLatePicture(clip.id, async () => {
    if (!clip.standby)
      await own.current?.decode().catch(() => {
        throw new UndrawnClipError(clip.id, `image ${clip.id} did not load`)
      })
    return undefined
  })
  const ref = useCallback(
    (image: HTMLImageElement | null) => {
      own.current = image
      return isCopy ? undefined : register(image)
    },
    [isCopy, register],
  )
  return (
    <EffectedPicture {...props} badge={badge}>
      {(className) => (
        <img
          ref={ref}
          src={address}
          alt={clip.title ?? ''}
          draggable={false}
          // A large one would come to the screen later than everything beside it.
          decoding="sync"
          className={className}
          {...loading}
        />
      )}
    </EffectedPicture>
  )
}

function SolidLayer({ clip, style }: LayerProps) {
  const background = String(clip.props?.solidColor ?? '#ff0000')
  return <div data-clip-id={clip.id} className="absolute inset-0" style={{ ...style, background }} />
}

export const MEDIA_LAYERS = {
  video: {
    applies: (clip, address) =>
      Boolean(address) && (clip.type ? clip.type === 'video' : VIDEO_FILE.test(filePathOf(address))),
    hasOwnEffects: true,
    Layer: VideoLayer,
  },
  freeze: {
    applies: (clip, address) => clip.type === 'image' && Boolean(clip.isFreezeFrame && address),
    hasOwnEffects: true,
    Layer: VideoLayer,
  },
  animation: {
    applies: (clip, address) =>
      clip.type === 'image' && Boolean(address) && ANIMATION_FILE.test(filePathOf(address)),
    hasOwnEffects: true,
    Layer: AnimatedImageLayer,
  },
  image: {
    applies: (clip, address) =>
      clip.type === 'image' && Boolean(address ?? clip.mediaItem?.thumbnail ?? clip.thumbnail),
    hasOwnEffects: true,
    Layer: ImageLayer,
  },
  solid: { applies: (clip) => clip.type === 'solid', Layer: SolidLayer },
} satisfies Record<string, LayerKind>
