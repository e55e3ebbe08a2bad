import { useEffect, useRef } from 'react'
import type { EffectInstance } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { type ClipPicture, earlierFramesOf } from '@/ui/render/effects'
import { EarlierPictures } from '../frames/earlierPictures'
import { pictureDelayOf } from '../media/address'
import { usePreviewScope } from '../panel/previewScope'
import { earlierMoments } from './earlierMoments'
import type { Scene } from './scene'

/** The pictures that a clip showed some frames ago, where its effects need them. */
export function useEarlierFrames(
  clip: ActiveClip,
  scene: Scene,
  effects: readonly EffectInstance[],
  longestSide: number,
) {
  const { addressOf, undrawnEffects } = usePreviewScope()
  const pictures = useRef<EarlierPictures | null>(null)
  useEffect(
    () => () => {
      pictures.current?.close()
      pictures.current = null
    },
    [],
  )

  const address = addressOf(clip)
  const { count, isNeeded, ...moments } = earlierMoments(clip, effects, scene.fps)
  const timeOf = (framesAgo: number) => moments.timeOf(framesAgo) + pictureDelayOf(clip, address)
  const isRead = clip.type === 'video' && isNeeded
  const times = () => Array.from({ length: count + 1 }, (_, framesAgo) => timeOf(framesAgo))

  return {
    isRead,
    count,
    /** Answers whether there are pictures that were not there before. */
    async load(): Promise<boolean> {
      if (!isRead || !address) return false
      pictures.current ??= new EarlierPictures()
      return pictures.current.load(address, times(), longestSide).catch((error: Error) => {
        console.warn('[PreviewPanel] No earlier pictures for', clip.id, error.message)
        for (const instance of effects) if (earlierFramesOf([instance])) undrawnEffects.add(instance.effectId)
        return false
      })
    },
    /** While a clip plays, what it shows is what its effects look back at: a second decoder would not keep up. */
    keep(picture: ClipPicture, width: number, height: number) {
      if (!isRead || !address) return
      pictures.current ??= new EarlierPictures()
      pictures.current.keep(address, times(), picture, width, height)
    },
    /** The picture of that frame, or the next one after it that is known. */
    at(framesAgo: number) {
      for (let ago = Math.min(framesAgo, count); ago >= 0; ago--) {
        const picture = pictures.current?.at(timeOf(ago))
        if (picture) return picture
      }
    },
  }
}
