/*
 * Joins the search for GIFs, the state of the key, the stored lists and the import into one hook.
 * A search refused for its key makes hasKey false, and saving another key can bring it back.
 * Adding a GIF downloads it as a medium first and lays the clip after that.
 */
import { useEffect, useState } from 'react'
import {
  findGiphyKey,
  type Gif,
  type GifSearch,
  GiphyKeyError,
  saveGiphyKey,
  searchGiphy,
} from '@/making/stock'
import { hasKey, keyStatus } from '@/making/world/proxy'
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
  /** Other keys may be right. */
  const [refused, setRefused] = useState<ReturnType<typeof keyStatus.get>>(null)
  const [isTrying, setTrying] = useState(false)
  const favorites = useStoredList<Gif>(`${lists}_favorites`, idOf)
  const lastUsed = useStoredList<Gif>(`${lists}_lastUsed`, idOf)
  const importing = useStockImport(tag)
  const pages = usePages<Gif, GifSearch>(searchGiphy, (_, error) => {
    console.error(`[${tag}] Fetch error:`, error)
    // Remembers the key status that was refused; hasKey stays false until keyStatus holds a
    // different value.
    if (error instanceof GiphyKeyError) setRefused(keyStatus.get())
  })

  useEffect(() => {
    // A failed lookup is swallowed here, as it would otherwise surface as an unhandled rejection.
    if (keysKnown) void findGiphyKey().catch(() => {})
  }, [keysKnown])

  return {
    /** Unknown at first. */
    hasKey: keysKnown ? hasKey('giphy') && !isTrying && refused !== keyStatus.get() : null,
    /** Fails for a key that the service doesn't take. */
    saveKey(key: string) {
      // Counts as having no key while the new one is tried. A failure ends that too and still
      // reaches the caller.
      setTrying(true)
      return saveGiphyKey(key).finally(() => setTrying(false))
    },
    pages,
    favorites,
    lastUsed,
    importing,
    add(gif: Gif) {
      lastUsed.use(gif)
      // Read before the download, because the playhead may move while it runs.
      const time = playhead.getEditTime()
      void importing.run({
        item: gifFile(gif),
        place: (medium, film) => stickerClipActions(film, gifClip(gif, medium), time),
      })
    },
  }
}
