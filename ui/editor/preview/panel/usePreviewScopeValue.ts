import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { toLocalMediaUrl } from '@/common/media'
import type { EditorState } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { useEditor } from '@/ui/editor/state'
import { LAYER_KINDS } from '../layers/kinds'
import { mediaAddress } from '../media/address'
import { offerElements } from './clipPicture'
import { type BlobAddresses, blobAddressOf, newScopeState, type PreviewScope } from './previewScope'

const [NETWORK_ERROR, DECODE_ERROR] = [2, 3]
/** Players that were told once to read their film from its beginning. */
const begunAnew = new WeakSet<HTMLMediaElement>()

/**
 * The shared part of a preview's layers, for as long as the preview lives. One that is shown beside the film's own is
 * asked by nobody else.
 */
export function usePreviewScopeValue(
  exportMode: boolean,
  proxyMode: EditorState['proxyMode'] | undefined,
  resync: (layerKey: string) => void,
  isBeside = false,
): PreviewScope {
  const { dispatch, getState } = useEditor()
  const [state] = useState(newScopeState)
  const [blobs] = useState<BlobAddresses>(() => new Map())
  const resyncNow = useEffectEvent(resync)
  useEffect(
    () => () => {
      for (const address of blobs.values()) URL.revokeObjectURL(address)
      blobs.clear()
    },
    [blobs],
  )

  const isOffered = !exportMode && !isBeside
  useEffect(() => (isOffered ? offerElements(state.elements) : undefined), [isOffered, state])

  return useMemo(() => {
    const addressOf = (clip: ActiveClip) =>
      mediaAddress(clip.mediaItem, clip, {
        exportMode,
        proxyMode,
        blobOf: (media) => blobAddressOf(blobs, media),
      })
    const setError = (clip: ActiveClip, address: string | null) =>
      state.mediaErrors.set((errors) => {
        if ((errors.get(clip.layerKey) ?? null) === address) return errors
        const next = new Map(errors)
        if (address) next.set(clip.layerKey, address)
        else next.delete(clip.layerKey)
        return next
      })

    /** Whoever clears up takes light copies first; the film itself is still there, and gets another one. */
    const leaveCopy = async (assetId: string, path: string) => {
      const answer = await globalThis.desktopApi?.fs.exists(path).catch(() => null)
      if (getState().media.find(({ id }) => id === assetId)?.proxyPath !== path) return
      console.warn('[PreviewPanel] The light copy is gone or broken:', path)
      const proxyStatus = answer?.exists ? 'failed' : 'pending'
      dispatch({ type: 'SET_ASSET_PROXY', payload: { assetId, proxyPath: null, proxyStatus } })
    }

    const onMediaError = (clip: ActiveClip, element: HTMLMediaElement) => {
      const media = clip.mediaItem
      const isBlob = element.src.startsWith('blob:')
      if (isBlob && element.error?.code === NETWORK_ERROR) return
      if (isBlob && media?.file instanceof Blob) {
        console.log('[PreviewPanel] Blob URL stale, regenerating for:', media.name ?? clip.id)
        URL.revokeObjectURL(element.src)
        blobs.delete(media.id)
        const url = blobAddressOf(blobs, media)!
        dispatch({ type: 'UPDATE_MEDIA', payload: { mediaId: media.id, updates: { url } } })
        setError(clip, null)
        element.src = url
        return
      }
      const address = addressOf(clip)
      if (media?.proxyPath && address === toLocalMediaUrl(media.proxyPath))
        return void leaveCopy(media.id, media.proxyPath)
      // Where the end or its index is missing, some places are not found, and the next one is.
      if ((media?.isGrowing || media?.missingFrom) && element.error?.code === DECODE_ERROR)
        return void setTimeout(() => element.isConnected && element.load(), 1000)
      // What broke off may be there again: its disk was away for a moment.
      if (element.error?.code === NETWORK_ERROR && !begunAnew.has(element)) {
        begunAnew.add(element)
        return element.load()
      }
      console.warn('[PreviewPanel] Media load error (no recovery):', {
        clipId: clip.id,
        url: element.src,
        error: element.error?.message || 'Unknown error',
        networkState: element.networkState,
        readyState: element.readyState,
      })
      setError(clip, address)
    }

    return {
      ...state,
      layerKinds: LAYER_KINDS,
      exportMode,
      onMediaError,
      resync: (layerKey) => resyncNow(layerKey),
      addressOf,
    }
  }, [state, blobs, exportMode, proxyMode, dispatch, getState])
}
