/*
 * Shows bundled stickers and moving ones from GIPHY in one grid. The category decides what fills
 * `own` and `moving`: favorites and last used draw on stored lists of both kinds, the other two on
 * one kind each. Search text filters bundled and stored stickers right here, and goes to the
 * service only for the feed. A missing key therefore affects the feed alone, which then shows the
 * prompt in place of its results.
 */
import { useEditor } from '@/ui/editor/state'
import { PlainButton, StarButton } from '@/ui/shell/kit'
import { addInSight } from '../inSight'
import { Browser, useLookup } from '../library/Browser'
import { useRestedText } from '../library/pages'
import { useStoredList } from '../library/storedList'
import { GifTile, STICKER_GRID } from './GifTile'
import { GiphyKeyPrompt } from './GiphyKeyPrompt'
import { ownStickersFor } from './ownStickers'
import { ownStickerClip, stickerClipActions } from './place'
import { useGiphy } from './useGiphy'

const SEARCH_AFTER_MS = 400

const CATEGORIES = [
  { id: 'own', label: 'Mitgeliefert' },
  { id: 'trending', label: 'Animiert' },
  { id: 'favorites', label: 'Favoriten' },
  { id: 'last-used', label: 'Zuletzt' },
]

/** Our own stickers, and moving ones of a service. */
export function StickerLibrary() {
  const editor = useEditor()
  const giphy = useGiphy('StickerLibrary', 'stickerLib')
  const { hasKey, saveKey, pages, favorites, lastUsed } = giphy
  const ownFavorites = useStoredList<string>('ownSticker_favorites', String)
  const ownUsed = useStoredList<string>('ownSticker_lastUsed', String)
  const { search, category, frame } = useLookup('Sticker', 'own')
  const isFeed = category === 'trending'
  // `hasKey` can also be null while that is still open, so the comparison with true holds requests
  // back until a key is there.
  useRestedText(search, SEARCH_AFTER_MS, hasKey === true && isFeed, (query) =>
    pages.search({ kind: 'stickers', query }),
  )

  const wanted = search.trim().toLowerCase()
  const found = ownStickersFor(search)
  // Outside of the two stored categories there is no entry, and the list of ids is empty.
  const keptIds = { favorites: ownFavorites.items, 'last-used': ownUsed.items }[category] ?? []
  // Walks the stored ids and not the found stickers, so the stored order is kept. With `b` and `a`
  // stored and only `a` matching the search, `a` alone remains; an id without a sticker drops out
  // likewise.
  const own = category === 'own' ? found : keptIds.flatMap((kept) => found.filter(({ id }) => id === kept))
  const kept = { favorites: favorites.items, 'last-used': lastUsed.items }[category]
  // Stored GIFs are filtered by title here, whereas the feed has already been searched by the
  // service. An empty stored list stays empty, since `??` moves on only when the category has
  // none.
  const moving =
    kept?.filter(({ title }) => title.toLowerCase().includes(wanted)) ?? (isFeed ? pages.items : [])
  // An answer still pending is no reason to ask for a key; the feed shows as loading instead.
  const needsKey = isFeed && hasKey === false
  return (
    <Browser
      {...frame}
      categories={CATEGORIES}
      error={isFeed && !needsKey ? pages.error : null}
      {...(isFeed && pages.course)}
      loading={isFeed && (pages.course.loading || hasKey === null)}
      empty={
        own.length + moving.length === 0 &&
        !needsKey && { icon: 'sticker', message: 'Keine Sticker gefunden' }
      }
    >
      {needsKey && <GiphyKeyPrompt onApiKeySet={saveKey} />}
      <ul aria-label="Sticker" className={STICKER_GRID}>
        {own.map((sticker) => {
          const { id, name, src } = sticker
          return (
            <li key={id} className="group/tile relative">
              <PlainButton
                draggable
                title={name}
                onClick={({ detail }) => {
                  // The second click of a double click would otherwise add the sticker twice.
                  if (detail > 1) return
                  // Within the list of last used the order is left alone, so that no other tile
                  // slides under the pointer.
                  if (category !== 'last-used') ownUsed.use(id)
                  const time = editor.playhead.getEditTime()
                  addInSight(editor, stickerClipActions(editor.getState(), ownStickerClip(sticker), time))
                }}
                onDragStart={({ dataTransfer }) => {
                  dataTransfer.setData('mediaType', 'sticker')
                  // Drag data carries text, so the sticker travels as JSON, reduced to the three
                  // fields named here.
                  dataTransfer.setData('stickerData', JSON.stringify({ id, name, src }))
                  dataTransfer.effectAllowed = 'copy'
                }}
                className="block aspect-square w-full rounded-lg bg-surface-2 p-2 hover:ring-2 hover:ring-accent/60"
              >
                <img src={src} alt={name} draggable={false} className="size-full object-contain" />
              </PlainButton>
              <StarButton isOn={ownFavorites.has(id)} onToggle={() => ownFavorites.toggle(id)} on="picture" />
            </li>
          )
        })}
        {!needsKey && moving.map((gif) => <GifTile key={gif.id} gif={gif} giphy={giphy} />)}
      </ul>
    </Browser>
  )
}
