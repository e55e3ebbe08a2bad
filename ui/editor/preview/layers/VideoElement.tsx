import { useState } from 'react'
import { type ActiveClip, mediaFrameRate } from '@/common/timeline'
import { cx } from '@/ui/shell/kit'
import { UndrawnClipError } from '../frames/latePictures'
import { presentFrame } from '../frames/presented'
import { elementTimeOf, pictureDelayOf } from '../media/address'
import { pictureCame } from '../media/hasPicture'
import { useMediaElement } from '../media/useMediaElement'
import { usePreviewScope } from '../panel/previewScope'
import { isTelevision } from './screenColours'
import { TELEVISION_COLOURS, TelevisionColours } from './TelevisionColours'
import { useLatePicture } from './useLatePicture'

export interface PictureProps {
  clip: ActiveClip
  address: string
  className?: string
}

interface Props extends PictureProps {
  /** Something else shows the clip, and this waits until it is needed again. */
  isCovered?: boolean
  /** Another element plays the clip already; this one only keeps its last picture. */
  isReplaced?: boolean
}

/** A clip's video as the editor plays it, with its sound. The panel keeps it in step. */
export function VideoElement({ clip, address, className, isCovered, isReplaced }: Props) {
  const { elements, onMediaError, resync } = usePreviewScope()
  const { layerKey } = clip
  const [hasRawColours, setRawColours] = useState(false)
  useLatePicture(clip.id, async () => {
    const video = elements.videoElements.get(layerKey)
    if (!video || isCovered || isReplaced || clip.standby) return undefined
    try {
      const pictures = { fps: mediaFrameRate(clip.mediaItem), delay: pictureDelayOf(clip, address) }
      await presentFrame(video, elementTimeOf(clip), pictures)
    } catch (error) {
      throw new UndrawnClipError(clip.id, `video ${clip.id} ${(error as Error).message}`)
    }
    return undefined
  })
  return (
    <>
      <video
        ref={useMediaElement<HTMLVideoElement>(elements, layerKey)}
        src={address}
        crossOrigin={address.startsWith('http') ? 'anonymous' : undefined}
        data-scrub-clip={clip.standby || clip.isComing || isReplaced ? undefined : clip.id}
        playsInline
        preload="auto"
        className={cx(className, isCovered && 'invisible')}
        style={hasRawColours ? { filter: TELEVISION_COLOURS } : undefined}
        onLoadedMetadata={() => resync(layerKey)}
        onLoadedData={({ currentTarget }) => {
          pictureCame(currentTarget)
          setRawColours(globalThis.zerquillShowsRawColours === true && isTelevision(currentTarget))
          resync(layerKey)
        }}
        onSeeked={({ currentTarget }) => {
          pictureCame(currentTarget)
          resync(layerKey)
        }}
        onError={(event) => !isReplaced && onMediaError(clip, event.currentTarget)}
      />
      {hasRawColours && <TelevisionColours />}
    </>
  )
}
