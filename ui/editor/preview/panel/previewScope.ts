import { createContext, useCallback } from 'react'
import { getOrMake } from '@/common/basics'
import type { MediaItem } from '@/common/project'
import { createStore, type Store } from '@/common/store'
import type { ActiveClip } from '@/common/timeline'
import { useNeeded } from '@/ui/shell/kit'
import { LatePictures } from '../frames/latePictures'
import { ScrubSurfaces } from '../frames/scrubSurface'
import type { LayerKind } from '../layers/types'

/** An element that shows a clip's picture and that others may draw from. */
export type PictureElement = HTMLVideoElement | HTMLCanvasElement | HTMLImageElement

export class PreviewElements {
  readonly videoElements = new Map<string, HTMLVideoElement>()
  readonly audioElements = new Map<string, HTMLAudioElement>()
  /** What shows a clip now, whichever way it is drawn. */
  readonly pictures = new Map<string, PictureElement>()
  /** Clips' pictures with their effects, where they have some. */
  readonly effected = new Map<string, HTMLCanvasElement>()
  readonly layerWrappers = new Map<string, HTMLElement>()
  readonly graphicHandles = new Map<string, { settle(): Promise<void>; invalidate(): void }>()
  readonly scrubSurfaces = new ScrubSurfaces()
  /** Whoever keeps the last frame on the screen while the next one is on its way. */
  readonly waiting = new Set<object>()
  /** A kept picture lies over all layers: late pictures of their elements are not worth drawing. */
  isCovered = false
}

/** For `ref`: keeps an element in a register for as long as it is mounted. */
export const registered =
  <Key, Value>(register: Map<Key, Value>, key: Key) =>
  (element: Value | null) => {
    if (!element) return
    register.set(key, element)
    return () => {
      if (register.get(key) === element) register.delete(key)
    }
  }

export const useRegistered = <Key, Value>(register: Map<Key, Value>, key: Key) =>
  useCallback((element: Value | null) => registered(register, key)(element), [register, key])

/** What the layers of one preview share. It never changes, so that nothing is drawn again for it. */
export interface PreviewScope {
  exportMode: boolean
  /** For second views of clips that are already drawn: they share the players of the first. */
  isCopy?: boolean
  elements: PreviewElements
  /** Who draws which clips; the layer of a composition has its own clips drawn by them. */
  layerKinds: readonly LayerKind[]
  late: LatePictures
  /**
   * Whole frames are taken one after the other: pictures come from the decoder, as in a film, and nothing draws
   * before it is asked.
   */
  frameByFrame: Store<boolean>
  /** The address that could not be loaded, by the use of the clip; with another file it is tried again. */
  mediaErrors: Store<ReadonlyMap<string, string>>
  /** Ids of effects that nobody could draw; a film's result names them. */
  undrawnEffects: Set<string>
  addressOf(clip: ActiveClip): string | null
  onMediaError(clip: ActiveClip, element: HTMLMediaElement): void
  /** An element has a new picture or has ended a seek: put it where its clip is. */
  resync(layerKey: string): void
}

export const newScopeState = () => ({
  elements: new PreviewElements(),
  late: new LatePictures(),
  frameByFrame: createStore(false),
  mediaErrors: createStore<ReadonlyMap<string, string>>(new Map()),
  undrawnEffects: new Set<string>(),
})

export const PreviewScopeContext = createContext<PreviewScope | null>(null)

export const usePreviewScope = () => useNeeded(PreviewScopeContext, 'A layer needs a preview around it')

export type BlobAddresses = Map<string, string>

/** The address of a file that lies only in this page's memory. */
export function blobAddressOf(addresses: BlobAddresses, media: MediaItem): string | null {
  const { file } = media
  if (!(file instanceof Blob)) return null
  return getOrMake(addresses, media.id, () => URL.createObjectURL(file))
}
