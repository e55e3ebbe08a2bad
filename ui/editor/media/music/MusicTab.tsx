/*
 * Lists Jamendo tracks by category or search words and brings a chosen one into the project, or
 * straight onto the timeline. Category and text meet in `open`, which either shows the stored
 * favorites or has `usePages` fetch pages through `findMusic`. Without a key a notice stands in
 * place of the list, with the tone generator still within reach. Both actions of a card run the
 * same import; the one for the timeline adds a `place` step that turns the imported medium into
 * edit actions.
 */
import { type StockItem, searchJamendoTracks } from '@/making/stock'
import { hasApiKey } from '@/making/world/proxy'
import type { MediaPanelTabProps } from '@/ui/editor/features'
import { useEditor } from '@/ui/editor/state'
import { Button, Icon, Spinner } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import { Browser, KeyNotice, SiteLink } from '../library/Browser'
import { usePages, useRestedText } from '../library/pages'
import { useStars } from '../library/storedList'
import { useKeysKnown } from '../library/useKeys'
import { SOUND_GRID, SoundCard } from '../stock/SoundCard'
import { SITES } from '../stock/sites'
import { useStockImport } from '../stock/useImport'
import { MUSIC_CATEGORIES } from './categories'
import { musicActions } from './place'

const SEARCH_AFTER_MS = 500
const TRACKS_A_PAGE = 20

interface MusicQuery {
  category: string
  search: string
}

/**
 * An id that is not among the categories yields neither tag nor order instead of failing. Text of
 * blanks alone becomes undefined, so it does not count as a search term.
 */
async function findMusic({ category, search }: MusicQuery, page: number) {
  const { tag = '', order } = MUSIC_CATEGORIES.find(({ id }) => id === category) ?? {}
  const options = { order, search: search.trim() || undefined }
  const { tracks, hasMore } = await searchJamendoTracks(tag, page, TRACKS_A_PAGE, options)
  return { items: tracks, hasMore }
}

function ToneButton() {
  const { setShowToneGenerator } = useEditor()
  return (
    <Button variant="secondary" className="w-full" onClick={() => setShowToneGenerator(true)}>
      <Icon name="audio" size={16} />
      Tongenerator
    </Button>
  )
}

/** Licensed music of a free collection. */
export function MusicTab({ search, onSearch }: MediaPanelTabProps) {
  const { playhead } = useEditor()
  const keysKnown = useKeysKnown()
  const [category, setCategory] = useKept('music category', 'angesagt')
  const stars = useStars('musik', 'music_favorites_cache')
  const importing = useStockImport('Musik')
  const pages = usePages<StockItem, MusicQuery>(findMusic, (_, error) =>
    console.error('[Musik] Error fetching tracks:', error),
  )
  // `hasApiKey` is asked only once the keys are known; until then its answer could not be told
  // from a key that is really missing.
  const isUsable = keysKnown && hasApiKey('jamendo')

  // Favorites come from the stored list only while the text is blank. With words typed, the
  // service is asked instead, and since `favorites` has neither tag nor order, the result is not
  // limited to starred tracks.
  const open = (id: string, text: string) => {
    if (id === 'favorites' && !text.trim()) pages.show(stars.list())
    else pages.search({ category: id, search: text })
  }
  // Stands above the early returns below, because React needs the same hooks in the same order at
  // each render.
  useRestedText(search, SEARCH_AFTER_MS, isUsable, (text) => open(category, text))

  if (!keysKnown)
    return (
      <div className="p-4 text-center text-muted text-xs">
        <Spinner className="h-16!" />
        Lade Konfiguration…
      </div>
    )
  if (!isUsable)
    return (
      <div className="h-full overflow-y-auto p-2">
        <ToneButton />
        <KeyNotice
          icon="audio"
          heading="Jamendo Client ID erforderlich"
          text="Konfiguriere deine Jamendo Client ID in den Einstellungen (Stock-Medien) oder in der .env Datei."
          link="Kostenlose Jamendo Client ID holen"
          href={SITES.jamendoKey}
        />
      </div>
    )
  // The spread comes first, so the preview address set here wins over a `downloadUrl` of the item
  // itself.
  const orderOf = (item: StockItem) => ({
    item: { ...item, downloadUrl: item.preview, type: 'audio' as const },
    more: { name: `${item.title} - ${item.artist}`, thumbnail: item.image },
  })
  return (
    <Browser
      label="Musik"
      search={search}
      onSearch={onSearch}
      tools={<ToneButton />}
      categories={MUSIC_CATEGORIES}
      activeId={category}
      onCategory={(id) => {
        // The id is handed to `open` directly, since `category` still holds the previous one until
        // the next render.
        setCategory(id)
        onSearch('')
        open(id, '')
      }}
      error={pages.error}
      {...pages.course}
      empty={
        pages.items.length === 0 && {
          icon: 'audio',
          message: category === 'favorites' ? 'Keine Favoriten' : 'Keine Musik gefunden',
        }
      }
      footer={
        <>
          Musik von <SiteLink href={SITES.jamendo}>Jamendo</SiteLink>. Lizenziert unter Creative Commons.
          Beachte die jeweiligen Lizenzbedingungen.
        </>
      }
    >
      <ul aria-label="Musikstücke" className={SOUND_GRID}>
        {pages.items.map((item) => (
          <SoundCard
            key={item.id}
            item={item}
            isBusy={importing.isBusy(item.id)}
            {...stars.of(item)}
            onDownload={() => void importing.run(orderOf(item))}
            onTimeline={() => {
              // Read at the click: the import takes a while, and the playhead may have moved on
              // when `place` runs. The film, however, comes in as an argument of `place`, not from
              // this moment.
              const time = playhead.getEditTime()
              void importing.run({
                ...orderOf(item),
                place: (medium, film) => musicActions(film, medium, time),
              })
            }}
          />
        ))}
      </ul>
    </Browser>
  )
}
