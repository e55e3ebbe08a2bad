import { memo } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { playsReversedCopy } from '../media/address'
import { useMediaElement } from '../media/useMediaElement'
import { usePreviewScope } from './previewScope'

function Sound({ clip }: { clip: ActiveClip }) {
  const { elements, addressOf, onMediaError, resync } = usePreviewScope()
  const ref = useMediaElement<HTMLAudioElement>(elements, clip.layerKey)
  const address = addressOf(clip)
  if (!address) return null
  return (
    <audio
      ref={ref}
      src={address}
      crossOrigin={address.startsWith('http') ? 'anonymous' : undefined}
      data-scrub-clip={clip.id}
      preload="auto"
      onLoadedMetadata={() => resync(clip.layerKey)}
      onSeeked={() => resync(clip.layerKey)}
      onError={(event) => onMediaError(clip, event.currentTarget)}
    />
  )
}

/** The unseen elements that play the clips of audio tracks. */
export const Sounds = memo(function Sounds({ clips }: { clips: readonly ActiveClip[] }) {
  return clips
    .filter((clip) => !clip.isToneGenerator)
    .map((clip) => (
      <Sound key={`${clip.layerKey}-${playsReversedCopy(clip) ? 'reversed' : 'normal'}`} clip={clip} />
    ))
})
