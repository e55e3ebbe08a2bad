/*
 * Shows the editor's own sounds together with hits from Freesound in one browser. The search hook
 * supplies the hits, the category and the frame; the panel decides from category and search text
 * which of the two lists appear. Without a key for the service, the own sounds remain in full
 * above a notice. Both buttons of a card go through the same import, and just one of them adds a
 * clip.
 */
import { type StockItem, searchFreesound } from '@/making/stock'
import { hasApiKey } from '@/making/world/proxy'
import { useEditor } from '@/ui/editor/state'
import { cx } from '@/ui/shell/kit'
import { Browser, KeyNotice, SiteLink } from '../library/Browser'
import { useKeysKnown } from '../library/useKeys'
import { LOCAL_SFX_CATEGORY, STOCK_AUDIO_CATEGORIES } from './categories'
import { LocalSoundEffectsList, ownSoundsNamed } from './LocalSounds'
import { SOUND_GRID, SoundCard } from './SoundCard'
import { SITES } from './sites'
import { onTimeline, useStockImport } from './useImport'
import { type StockSource, useStockSearch } from './useStockSearch'

const SOUNDS_A_PAGE = 15

/**
 * Stands outside the component, so each render passes the same object to the search hook.
 */
const SOURCE: StockSource = {
  tag: 'StockAudioPanel',
  finds: 'sounds',
  label: 'Sounds',
  categories: STOCK_AUDIO_CATEGORIES,
  favorites: 'stockAudio',
  failed: 'Audio-Suche fehlgeschlagen',
  // Renames the service's sounds to the items that the shared search works with.
  async find(query, page) {
    const { sounds, hasMore } = await searchFreesound(query, page, SOUNDS_A_PAGE)
    return { items: sounds, hasMore }
  },
}

/** The editor's own sounds, and those of a free collection. */
export function StockAudioPanel() {
  const { playhead } = useEditor()
  const keysKnown = useKeysKnown()
  const importing = useStockImport('StockAudioPanel')
  const { search, category, items, stars, frame } = useStockSearch(SOURCE, keysKnown, LOCAL_SFX_CATEGORY)

  // Waits until the keys are known, so the notice doesn't show up for a key that is merely still
  // loading.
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
  // A typed search leaves the purely local view, even in the local category: hits of the service,
  // the footer and further pages then appear too.
  const isLocal = category === LOCAL_SFX_CATEGORY && !search.trim()
  // Three cases: the local category with a blank search gives all own sounds, a search such as
  // 'whoosh' gives those whose names match in whichever category, and a category like 'impact'
  // with a blank search gives none.
  const own = isLocal || search.trim() ? ownSoundsNamed(search) : []
  return (
    <Browser
      {...frame}
      empty={own.length + items.length === 0 && { icon: 'audio', message: 'Keine Sounds gefunden' }}
      hasMore={!isLocal && frame.hasMore}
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
          {items.map((item) => (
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
