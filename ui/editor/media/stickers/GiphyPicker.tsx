/*
 * Lets the user browse GIFs by category, by search words or from stored lists. A category with a
 * term writes it into the search field, so typed words and categories reach `pages.search` the
 * same way, through `useRestedText`. Favorites and last used come from storage and replace the
 * fetched pages. While it is unknown whether there is a key a spinner is shown, and without a key
 * the prompt for one.
 */
import { Spinner } from '@/ui/shell/kit'
import { Browser, SiteLink, useLookup } from '../library/Browser'
import { useRestedText } from '../library/pages'
import { GifTile, STICKER_GRID } from './GifTile'
import { GiphyKeyPrompt } from './GiphyKeyPrompt'
import { useGiphy } from './useGiphy'

const SEARCH_AFTER_MS = 300

/**
 * `term` is what gets searched for. Entries without it are the two stored lists and the `trending`
 * feed.
 */
const GIF_CATEGORIES: readonly { id: string; label: string; term?: string }[] = [
  { id: 'favorites', label: 'Favoriten' },
  { id: 'last-used', label: 'Zuletzt' },
  { id: 'trending', label: 'Trending' },
  { id: 'cat-love', label: 'Liebe', term: 'love' },
  { id: 'cat-funny', label: 'Lustig', term: 'funny' },
  { id: 'cat-reactions', label: 'Reaktionen', term: 'reaction' },
  { id: 'cat-animals', label: 'Tiere', term: 'animals' },
  { id: 'cat-anime', label: 'Anime', term: 'anime' },
  { id: 'cat-sport', label: 'Sport', term: 'sport' },
  { id: 'cat-food', label: 'Essen', term: 'food' },
  { id: 'cat-dance', label: 'Tanz', term: 'dance' },
]

const EMPTY: Readonly<Record<string, { icon: string; message: string }>> = {
  favorites: { icon: 'star', message: 'Noch keine Favoriten' },
  'last-used': { icon: 'history', message: 'Noch keine GIFs verwendet' },
}

/** Moving pictures to lay over the film. */
export function GiphyPicker() {
  const giphy = useGiphy('GiphyPicker', 'gif')
  const { hasKey, saveKey, pages, favorites, lastUsed } = giphy
  const { search, setSearch, category, setCategory, frame } = useLookup('GIFs', 'trending')
  useRestedText(search, SEARCH_AFTER_MS, hasKey === true, (text) => {
    const isOwn = category === 'favorites' || category === 'last-used'
    // A blank field is normal for a stored list. Going on would switch the user over to
    // `trending`.
    if (!text.trim() && isOwn) return
    // Text that equals the term of the active category came from choosing it: `love` under
    // `cat-love` leaves the category alone. Typing `love song` there moves on to `search`, an id
    // that no entry has, and a cleared field leads back to `trending`.
    const isOfCategory = GIF_CATEGORIES.some(({ id, term }) => id === category && term === text)
    if (!isOfCategory) setCategory(text.trim() ? 'search' : 'trending')
    pages.search({ kind: 'gifs', query: text })
  })

  if (hasKey === null) return <Spinner />
  if (!hasKey) return <GiphyKeyPrompt onApiKeySet={saveKey} />
  // Null means that fetched pages are shown. An empty stored list is not null, so it gets its own
  // message from `EMPTY` and not the fetched GIFs.
  const own = category === 'favorites' ? favorites.items : category === 'last-used' ? lastUsed.items : null
  const shown = own ?? pages.items
  return (
    <Browser
      {...frame}
      categories={GIF_CATEGORIES}
      onCategory={(id) => {
        // A changed text starts the search by itself. Choosing `trending` while the field is
        // already blank changes no text, hence the direct call below.
        const term = GIF_CATEGORIES.find((entry) => entry.id === id)?.term ?? ''
        setCategory(id)
        setSearch(term)
        // A category's words stand in the field at once, so there is nothing to wait for.
        if (term === search && id === 'trending') pages.search({ kind: 'gifs', query: '' })
      }}
      error={own ? null : pages.error && 'Fehler beim Laden der GIFs'}
      {...(!own && pages.course)}
      empty={shown.length === 0 && (EMPTY[category] ?? { icon: 'image', message: 'Keine GIFs gefunden' })}
      footer={
        <>
          Powered by <SiteLink href="https://giphy.com">GIPHY</SiteLink>
        </>
      }
    >
      <ul aria-label="GIFs" className={STICKER_GRID}>
        {shown.map((gif) => (
          <GifTile key={gif.id} gif={gif} giphy={giphy} />
        ))}
      </ul>
    </Browser>
  )
}
