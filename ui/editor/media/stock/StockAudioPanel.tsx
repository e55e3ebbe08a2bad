import { type StockItem, searchFreesound } from '@/making/stock'
import { hasApiKey } from '@/making/world/proxy'
import { useEditor } from '@/ui/editor/state'
import { cx } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { Browser, KeyNotice, SiteLink, useLookup } from '../library/Browser'
import { usePages, useRestedText } from '../library/pages'
import { useStars } from '../library/storedList'
import { useKeysKnown } from '../library/useKeys'
import { LOCAL_SFX_CATEGORY, STOCK_AUDIO_CATEGORIES } from './categories'
import { LocalSoundEffectsList, ownSoundsNamed } from './LocalSounds'
import { SOUND_GRID, SoundCard } from './SoundCard'
import { SITES } from './sites'
import { onTimeline, useStockImport } from './useImport'

const SEARCH_AFTER_MS = 500
const SOUNDS_A_PAGE = 15

const findSounds = async (query: string, page: number) => {
  const { sounds, hasMore } = await searchFreesound(query, page, SOUNDS_A_PAGE)
  return { items: sounds, hasMore }
}

/** The editor's own sounds, and those of a free collection. */
export function StockAudioPanel() {
  const { playhead } = useEditor()
  const keysKnown = useKeysKnown()
  const { search, setSearch, category, setCategory } = useLookup('Sounds', LOCAL_SFX_CATEGORY)
  const stars = useStars('stockAudio')
  const importing = useStockImport('StockAudioPanel')
  const pages = usePages<StockItem, string>(findSounds, (message, error) => {
    console.error('[StockAudioPanel] Error fetching sounds:', error)
    globalToast.error(message || 'Audio-Suche fehlgeschlagen')
  })
  const choose = (id: string) => {
    setCategory(id)
    setSearch('')
    const query = STOCK_AUDIO_CATEGORIES.find((entry) => entry.id === id)?.query
    if (query) pages.search(query)
    else pages.show(id === 'favorites' ? stars.list() : [])
  }
  useRestedText(search, SEARCH_AFTER_MS, keysKnown, (text) =>
    text.trim() ? pages.search(text) : choose(category),
  )

  if (keysKnown && !hasApiKey('freesound'))
    return (
      <div className="h-full overflow-y-auto p-2">
        <LocalSoundEffectsList />
        <KeyNotice
          icon="audio"
          heading="API-Schlüssel erforderlich"
          text="Konfiguriere deinen Freesound API-Schlüssel in den Einstellungen, um Sounds zu durchsuchen."
          link="Kostenlosen Freesound API-Schlüssel holen →"
          href={SITES.freesoundKey}
        />
      </div>
    )

  // The whole file needs a sign-in at the service; the preview is good enough to be used.
  const asFile = (item: StockItem): StockItem => ({ ...item, downloadUrl: item.preview, type: 'audio' })
  const isLocal = category === LOCAL_SFX_CATEGORY && !search.trim()
  const own = isLocal || search.trim() ? ownSoundsNamed(search) : []
  return (
    <Browser
      label="Sounds"
      search={search}
      onSearch={setSearch}
      categories={STOCK_AUDIO_CATEGORIES}
      activeId={category}
      onCategory={choose}
      error={pages.error}
      {...pages.course}
      empty={own.length + pages.items.length === 0 && { icon: 'audio', message: 'Keine Sounds gefunden' }}
      hasMore={!isLocal && pages.course.hasMore}
      footer={
        !isLocal && (
          <>
            Sounds von <SiteLink href={SITES.freesound}>Freesound</SiteLink>. Beachte die Lizenzbedingungen
            für jedes Sample.
          </>
        )
      }
    >
      {own.length > 0 && <LocalSoundEffectsList entries={own} />}
      {!isLocal && (
        <ul aria-label="Gefundene Sounds" className={cx(SOUND_GRID, own.length > 0 && 'mt-2')}>
          {pages.items.map((item) => (
            <SoundCard
              key={item.id}
              item={item}
              isBusy={importing.isBusy(item.id)}
              {...stars.of(item)}
              onDownload={() => void importing.run({ item: asFile(item) })}
              onTimeline={() =>
                void importing.run({ item: asFile(item), place: onTimeline(playhead.getEditTime()) })
              }
            />
          ))}
        </ul>
      )}
    </Browser>
  )
}
