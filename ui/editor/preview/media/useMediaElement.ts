import { useCallback } from 'react'
import { cleanupVideoElement } from '@/ui/shell/kit'
import { releaseElementSound } from '../audio'
import { type PreviewElements, registered } from '../panel/previewScope'

/**
 * For the `ref` of a playing element: registers it, and lets go of its sound and file when it is gone. It stays
 * the same function, since React would take the element out of the graph and back on every tick otherwise.
 */
export const useMediaElement = <Element extends HTMLVideoElement | HTMLAudioElement>(
  elements: PreviewElements,
  layerKey: string,
) =>
  useCallback(
    (element: Element | null) => {
      if (!element) return
      // Two of them are there while a clip gets another file, and only the new one plays.
      const replaced = elements.videoElements.get(layerKey)
      replaced?.pause()
      const forget =
        element instanceof HTMLVideoElement
          ? [
              registered(elements.videoElements, layerKey)(element),
              registered(elements.pictures, layerKey)(element),
            ]
          : [registered(elements.audioElements, layerKey)(element)]
      // A file that is missing may have failed before the element stood in the page, when nobody heard of it.
      if (element.error) queueMicrotask(() => element.dispatchEvent(new Event('error')))
      return () => {
        for (const end of forget) end?.()
        if (replaced?.isConnected && !elements.videoElements.has(layerKey)) {
          elements.videoElements.set(layerKey, replaced)
          if (!elements.pictures.has(layerKey)) elements.pictures.set(layerKey, replaced)
        }
        releaseElementSound(element)
        // Development builds take the element out for a moment; only one that stays out lets go of its file.
        setTimeout(() => !element.isConnected && cleanupVideoElement(element))
      }
    },
    [elements, layerKey],
  )
