import { useCallback, useEffect, useState } from 'react'
import { findGiphyKey, type Gif, type GifSearch, GiphyKeyError, searchGiphy } from '@/making/stock'
import { useEditor } from '@/ui/editor/state'
import { usePages } from '../library/pages'
import { useStoredList } from '../library/storedList'
import { useKeysKnown } from '../library/useKeys'
import { useStockImport } from '../stock/useImport'
import { gifClip, gifFile, stickerClipActions } from './place'

const idOf = ({ id }: Gif) => id

/** What both tabs with pictures of the service need: its hits, the user's lists, and a way onto the timeline. */
export function useGiphy(tag: string, lists: 'gif' | 'stickerLib') {
  const { playhead } = useEditor()
  const keysKnown = useKeysKnown()
  const [hasKey, setHasKey] = useState<boolean | null>(null)
  const [isRefused, setRefused] = useState(false)
  const favorites = useStoredList<Gif>(`${lists}_favorites`, idOf)
  const lastUsed = useStoredList<Gif>(`${lists}_lastUsed`, idOf)
  const importing = useStockImport(tag)
  const pages = usePages<Gif, GifSearch>(searchGiphy, (_, error) => {
    console.error(`[${tag}] Fetch error:`, error)
    if (error instanceof GiphyKeyError) setRefused(true)
  })

  const lookForKey = useCallback(async () => {
    setRefused(false)
    setHasKey(await findGiphyKey().catch(() => false))
  }, [])
  useEffect(() => {
    if (keysKnown) void lookForKey()
  }, [keysKnown, lookForKey])

  return {
    /** Unknown at first. */
    hasKey: hasKey === null ? null : hasKey && !isRefused,
    lookForKey,
    pages,
    favorites,
    lastUsed,
    importing,
    add(gif: Gif) {
      lastUsed.use(gif)
      const time = playhead.getEditTime()
      void importing.run({
        item: gifFile(gif),
        place: (medium, film) => stickerClipActions(film, gifClip(gif, medium), time),
      })
    },
  }
}
