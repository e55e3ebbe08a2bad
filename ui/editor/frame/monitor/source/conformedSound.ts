import { useEffect, useState } from 'react'
import { messageOf } from '@/common/basics'
import { filePathOf, toLocalMediaUrl } from '@/common/media'
import type { MediaItem } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'
import { type EditorContextValue, useEditor } from '@/ui/editor/state'

/** Sound that pages play from a film itself. */
const PLAYED = /^(aac|mp3|opus|vorbis|flac|pcm_\w+)$/

/** Whether pages would show a film without its sound, or leave out a microphone of a recorder. */
async function isMissed({ ffmpeg }: DesktopApi, path: string): Promise<boolean> {
  const facts = await ffmpeg.getMetadata(path)
  if (!facts.success || !facts.audioCodec) return false
  const { audioCodec, audioChannels = 0 } = facts
  return !PLAYED.test(audioCodec) || (!facts.codec && audioCodec.startsWith('pcm_') && audioChannels > 2)
}

/** The path of a copy of a film's sound that pages play; the medium tells how far it is. */
async function conformSound(
  { audioAPI }: DesktopApi,
  { dispatch }: Pick<EditorContextValue, 'dispatch'>,
  mediaId: string,
  path: string,
  folder: string,
): Promise<string | null> {
  const { reason } = await audioAPI.needsConform(path)
  dispatch({ type: 'AUDIO_CONFORM_START', payload: { mediaId, reason: reason ?? '' } })
  const answer = await audioAPI.conform(mediaId, path, folder)
  if (!answer.success) {
    dispatch({ type: 'AUDIO_CONFORM_ERROR', payload: { mediaId, error: answer.error } })
    return null
  }
  const { conformedPath } = answer
  dispatch({ type: 'AUDIO_CONFORM_COMPLETE', payload: { mediaId, conformedPath } })
  return conformedPath
}

interface ConformedSound {
  /** Whether the medium itself can't be heard, or not all of it. */
  isNeeded: boolean
  address: string | null
}

const OWN: ConformedSound = { isNeeded: false, address: null }

/** The sound that belongs to a shown medium, where pages can't play its own. */
export function useConformedSound({ id, type }: MediaItem, address: string | null): ConformedSound {
  const editor = useEditor()
  const [sound, setSound] = useState(OWN)
  const path = type === 'image' ? '' : filePathOf(address)
  useEffect(() => {
    const api = globalThis.desktopApi
    const folder = editor.view.get().currentProjectPath
    if (!api || !path || !folder) return
    let isCurrent = true
    const find = async () => {
      if (!(await isMissed(api, path)) || !isCurrent) return
      setSound({ isNeeded: true, address: null })
      const copy = await conformSound(api, editor, id, path, folder)
      if (isCurrent) setSound({ isNeeded: true, address: toLocalMediaUrl(copy) })
    }
    find().catch((error) => console.warn('[SourceMonitor] No sound:', messageOf(error)))
    return () => {
      isCurrent = false
      setSound(OWN)
    }
  }, [editor, id, path])
  return sound
}
