import { useEffect, useRef } from 'react'
import type { EffectInstance } from '@/common/project'
import { type ActiveClip, frameIndexAt, mediaFrameRate, seekTarget } from '@/common/timeline'
import { earlierFramesOf } from '@/ui/render/effects'
import { EarlierPictures } from '../frames/earlierPictures'
import { elementTimeOf } from '../media/address'
import { usePreviewScope } from '../panel/previewScope'
import type { Scene } from './scene'
import { clipTimeOf } from './style'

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

  const sinceStart = frameIndexAt(clipTimeOf(clip), scene.fps)
  const count = clip.type === 'video' ? Math.min(earlierFramesOf(effects), sinceStart) : 0
  const rate = mediaFrameRate(clip.mediaItem)
  const timeOf = (framesAgo: number) =>
    seekTarget(Math.max(0, elementTimeOf(clip) - (framesAgo * clip.sourceRate) / scene.fps), rate)

  return {
    count,
    /** Answers whether there are pictures that were not there before. */
    async load(): Promise<boolean> {
      const address = addressOf(clip)
      if (!count || !address) return false
      pictures.current ??= new EarlierPictures()
      const times = Array.from({ length: count }, (_, i) => timeOf(i + 1))
      return pictures.current.load(address, times, longestSide).catch((error: Error) => {
        console.warn('[PreviewPanel] No earlier pictures for', clip.id, error.message)
        for (const instance of effects) if (earlierFramesOf([instance])) undrawnEffects.add(instance.effectId)
        return false
      })
    },
    /** Nothing before the clip's start, and for clips whose picture stands still. */
    at: (framesAgo: number) => (framesAgo <= count ? pictures.current?.at(timeOf(framesAgo)) : undefined),
    hasShown: (framesAgo: number) => framesAgo <= sinceStart,
  }
}
