import { useRef } from 'react'
import type { ActiveClip } from '@/common/timeline'

/** Decoding a sound may take so long when playing begins. */
const DECODED_WITHIN_MS = 1500

/**
 * Whether a sound of this moment can only be played by its element, which then has to run. That shows after a while;
 * until then the last playing tells.
 */
export function useElementSounds(
  clips: readonly ActiveClip[],
  playing: boolean,
  isDecoded: (layerKey: string) => boolean,
): boolean {
  const since = useRef<number | null>(null)
  const needing = useRef(new Set<string>())
  if (!playing) {
    since.current = null
    return false
  }
  since.current ??= performance.now()
  const isSettled = performance.now() - since.current > DECODED_WITHIN_MS
  for (const { layerKey, volume, level, mediaItem } of clips) {
    const isSilent = !(volume * level > 0) || mediaItem?.hasAudio === false
    if (isSilent || isDecoded(layerKey)) needing.current.delete(layerKey)
    else if (isSettled) needing.current.add(layerKey)
  }
  return clips.some(({ layerKey }) => needing.current.has(layerKey))
}
